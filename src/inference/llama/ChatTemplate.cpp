#include "inference/llama/ChatTemplate.h"

#include <jinja/parser.h>
#include <jinja/runtime.h>

namespace orvane {

struct ChatTemplate::Program {
    std::string source;
    jinja::program code;
};

// Stands where the picture goes while the template is at work.
static const std::string picture = "<__picture__>";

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

ChatTemplate::~ChatTemplate() = default;

std::vector<ChatTemplate::Part> ChatTemplate::write(const std::vector<Message>& messages,
                                                    bool withPicture) const {
    using namespace jinja;
    static const char* const roles[] = {"system", "user", "assistant", "tool"};
    try {
        auto conversation = mk_val<value_array>();
        for (const Message& message : messages) {
            jinja::string content;
            if (withPicture && &message == &messages.back()) content.parts.push_back({false, picture});
            content.parts.push_back({true, message.content.toStdString()});
            auto entry = mk_val<value_object>();
            entry->insert("role", mk_val<value_string>(roles[int(message.role)]));
            entry->insert("content", mk_val<value_string>(content));
            conversation->push_back(entry);
        }
        context variables(m_program->source);
        variables.set_val("messages", conversation);
        variables.set_val("bos_token", mk_val<value_string>(m_beginOfText));
        variables.set_val("eos_token", mk_val<value_string>(m_endOfText));
        variables.set_val("enable_thinking", mk_val<value_bool>(false));
        variables.set_val("add_generation_prompt", mk_val<value_bool>(true));

        auto written = runtime::gather_string_parts(runtime(variables).execute(m_program->code));
        std::vector<Part> parts;
        auto add = [&](std::string text, bool isPlain) {
            if (!text.empty()) parts.push_back({std::move(text), isPlain});
        };
        for (const auto& [isPlain, text] : written->val_str.parts) {
            size_t place = isPlain ? text.npos : text.find(picture);
            add(text.substr(0, place), isPlain);
            if (place == text.npos) continue;
            parts.push_back({.isPicture = true});
            add(text.substr(place + picture.size()), isPlain);
        }
        return parts;
    } catch (const std::exception& error) {
        throw failure(error);
    }
}

} // namespace orvane
