#include "inference/GrammarConstraint.h"
#include "support/RuntimeGrammar.h"
#include "tools/ToolCallGrammar.h"

#include <gtest/gtest.h>

#include <random>

namespace orvane {

// Required parameters stand first here: the runtime's grammar would put them there, ours keeps their order.
static QString schema() {
    auto tool = [](const QString& name, std::vector<ToolParameter> parameters) {
        auto tool = std::make_shared<Tool>();
        tool->name = name;
        tool->parameters = std::move(parameters);
        return tool;
    };
    auto item = JsonSchema::object({{"what", JsonSchema::string()}, {"done", JsonSchema::boolean(), false}});
    std::vector<ToolPointer> tools = {
        tool("open_app",
             {{"name", JsonSchema::string()}, {"mode", JsonSchema::choice({"front", "behind"}), false}}),
        tool("open_page", {{"count", JsonSchema::integer()}, {"zoom", JsonSchema::number(), false}}),
        tool("plan", {{"steps", JsonSchema::array(item), false},
                      {"days", JsonSchema::array(JsonSchema::integer()), false}}),
    };
    return ToolCallGrammar::schema(tools, true).value();
}

// Both allow the same tokens at every place of random replies, but for three things in which the runtime's
// grammar is looser: inside a text it lets control tokens through, as the letters of their names, and bytes
// that no UTF-8 has; between empty brackets it allows two runs of blanks, one after the other.
TEST(GrammarConstraint, allowsWhatTheRuntimesGrammarAllows) {
    std::mt19937 random(3);
    for (const char* name : {"gemma-4", "qwen35"}) {
        RuntimeGrammar judge(name);
        auto vocabulary = judge.vocabulary();
        GrammarConstraint beginning(vocabulary, schema());
        for (int reply = 0; reply < 2; ++reply) {
            judge.start(schema());
            auto constraint = beginning;
            QByteArray text;
            for (int step = 0; step < 40 && !constraint.isComplete(); ++step) {
                const auto& mask = constraint.mask();
                TokenSet listed(vocabulary->size());
                for (int token : mask.others) listed.add(token);
                bool inEmptyBrackets = text.trimmed().endsWith('{') || text.trimmed().endsWith('[');
                for (const auto& candidate : judge.judge()) {
                    const auto& piece = vocabulary->piece(candidate.id);
                    bool isWholeText =
                        !piece.isEmpty() && !QString::fromUtf8(piece).contains(QChar::ReplacementCharacter);
                    if (!isWholeText || (inEmptyBrackets && piece.trimmed() != piece)) continue;
                    bool allowed =
                        listed.contains(candidate.id) || (mask.shared && mask.shared->contains(candidate.id));
                    ASSERT_EQ(allowed, !std::isinf(candidate.logit))
                        << name << " after " << text.toStdString() << ": " << piece.toStdString();
                }
                // Mostly on to the next part, as random texts would never end; and few blanks.
                int token;
                do {
                    token = mask.shared && random() % 3 == 0 ? int(random() % size_t(vocabulary->size()))
                                                             : mask.others[random() % mask.others.size()];
                } while (!mask.allows(token) || (vocabulary->blanks().contains(token) && random() % 20));
                constraint.accept(token);
                judge.accept(token);
                text += vocabulary->piece(token);
            }
        }
    }
}

} // namespace orvane
