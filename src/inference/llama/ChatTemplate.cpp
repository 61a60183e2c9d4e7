/*
 * Runs a model's Jinja template over a conversation and cuts the result into parts that tell the
 * template's own text from the words of messages. The constructor parses the template once, and
 * each write runs it again. The first run sees numbered marks instead of words, which are put back
 * afterwards by message number. If that run fails, a second one gets the real words and leaves it
 * to the Jinja runtime to track which output came from them.
 */
#include "inference/llama/ChatTemplate.h"

#include <jinja/parser.h>
#include <jinja/runtime.h>

namespace orvane {

// The source is kept beside the parsed code because each run's context is made from it.
struct ChatTemplate::Program {
    std::string source;
    jinja::program code;
};

// While the template runs, marks stand for the words of the messages and for the picture, so that nothing in a message
// can pass for the template's own text.
static const std::string markStart = "<__", markEnd = "__>", picture = "picture";

static std::string mark(const std::string& what) { return markStart + what + markEnd; }

// The public write relies on this type: it catches Error to try again without marks.
static Error failure(const std::exception& error) {
    return Error("chat template", 0,
                 "The model's chat template failed: " + QString::fromUtf8(error.what()).trimmed());
}

ChatTemplate::ChatTemplate(const std::string& source, std::string beginOfText, std::string endOfText)
    : m_beginOfText(std::move(beginOfText)), m_endOfText(std::move(endOfText)) {
    try {
        jinja::lexer lexer;
        auto tokens = lexer.tokenize(source);
        m_program.reset(new Program{tokens.source, jinja::parse_from_tokens(tokens)});
    } catch (const std::exception& error) {
        throw failure(error);
    }
}

// Stands here because deleting m_program needs the complete Program, which the header only
// declares.
ChatTemplate::~ChatTemplate() = default;

std::vector<ChatTemplate::Part> ChatTemplate::write(const std::vector<Message>& messages,
                                                    bool withPicture) const {
    try {
        return write(messages, withPicture, true);
    } catch (const Error&) {
        // Some templates need to read the words themselves.
        return write(messages, withPicture, false);
    }
}

std::vector<ChatTemplate::Part> ChatTemplate::write(const std::vector<Message>& messages, bool withPicture,
                                                    bool withMarks) const {
    using namespace jinja;
    // Indexed by the number of a message's role, so the order must match that enumeration.
    static const char* const roles[] = {"system", "user", "assistant", "tool"};
    try {
        auto conversation = mk_val<value_array>();
        for (size_t i = 0; i < messages.size(); ++i) {
            std::string content;
            if (withPicture && i + 1 == messages.size()) content = mark(picture);
            // An empty message gets no mark: templates leave it out.
            if (!messages[i].content.trimmed().isEmpty()) content += mark(std::to_string(i));
            auto entry = mk_val<value_object>();
            entry->insert("role", mk_val<value_string>(roles[int(messages[i].role)]));
            jinja::string words;
            // The flag is set for real words and clear for marks. The runtime carries it through
            // to the output, where it becomes isPlain.
            words.parts.push_back({!withMarks, withMarks ? content : messages[i].content.toStdString()});
            entry->insert("content", mk_val<value_string>(words));
            conversation->push_back(entry);
        }
        context variables(m_program->source);
        variables.set_val("messages", conversation);
        variables.set_val("bos_token", mk_val<value_string>(m_beginOfText));
        variables.set_val("eos_token", mk_val<value_string>(m_endOfText));
        variables.set_val("enable_thinking", mk_val<value_bool>(false));
        // Makes the template end with the opening of the assistant's turn, so that the model
        // continues with its reply.
        variables.set_val("add_generation_prompt", mk_val<value_bool>(true));

        auto value = runtime::gather_string_parts(runtime(variables).execute(m_program->code));
        std::vector<Part> parts;
        if (!withMarks) {
            for (const auto& [isPlain, text] : value->val_str.parts) {
                if (!text.empty()) parts.push_back({.text = text, .isPlain = isPlain});
            }
            return parts;
        }
        auto written = value->val_str.str();
        for (size_t at = 0; at < written.size();) {
            // After the last mark start is npos, which is greater than at, so the remaining text
            // is still added before the loop ends.
            size_t start = written.find(markStart, at), end = written.find(markEnd, start);
            if (start > at) parts.push_back({.text = written.substr(at, start - at)});
            if (start == written.npos) break;
            start += markStart.size();
            auto what = written.substr(start, end - start);
            if (what == picture) {
                parts.push_back({.isPicture = true});
            } else {
                // The number in the mark is the message's index, so the template may reorder,
                // repeat or leave out messages. If it changed the mark's inside to something that
                // is no number, stoul throws, and that leads to the run without marks.
                const auto& message = messages[std::stoul(what)];
                // The words go in trimmed here, while the run without marks hands them to the
                // template with their outer white space.
                parts.push_back({.text = message.content.trimmed().toStdString(), .isPlain = true});
            }
            at = end + markEnd.size();
        }
        return parts;
    } catch (const std::exception& error) {
        throw failure(error);
    }
}

} // namespace orvane
