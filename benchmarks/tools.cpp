// Measures the tools' part in each step of the agent loop: listing them for the model, and reading the call in its reply.
#include "tools/ReplyCleaner.h"
#include "tools/ToolCallGrammar.h"
#include "tools/ToolCallParser.h"
#include "tools/ToolRegistry.h"

#include "support/Comparison.h"
#include "support/SampleTools.h"

#include <QJsonDocument>

using namespace orvane;

// Takes a reply the whole way: thinking removed, then the call parsed, and the search for a
// cut-off answer only if there is no call. The partial answer is looked for in either case. The
// results are dropped, as only the time matters.
static void read(const QString& reply) {
    auto cleaned = ReplyCleaner::withoutThinking(reply);
    if (!ToolCallParser::parse(cleaned)) ToolCallParser::cutOffAnswer(cleaned);
    ToolCallParser::partialAnswer(cleaned);
}

// Replies of 2,000 characters, each malformed in a way that is common among models.
static void readReplies(Comparison& bench) {
    const QString sentence = "Lan asks whether the \\\"blue\\\" room is free at nine o'clock; it is. ";
    // A sentence has 67 characters, so 1,900 hold 28 of them and 24 characters more. The cut falls
    // behind an escaped quotation mark and not inside the escape, which keeps the well-formed
    // reply valid.
    const QString body = sentence.repeated(40).first(1900);
    const QString opening = R"({"tool":"final_answer","arguments":{"text":")";
    const QString wellFormed = opening + body + "\"}}";
    auto json = wellFormed.toUtf8();
    // Parses the well-formed reply in every row, because QJsonDocument would give up early on a
    // malformed one and be no measure.
    auto reference = [&] { QJsonDocument::fromJson(json); };

    struct Reply {
        const char* name;
        QString text;
    };
    // The variants are made from copies, since replace() changes its string in place. The last one
    // lacks the closing mark and braces.
    for (const auto& [name, text] : std::vector<Reply>{
             {"well formed", wellFormed},
             {"behind a section of thinking",
              "<think>" + body.first(900) + "</think>" + opening + body.first(900) + "\"}}"},
             {"in prose and a code fence", "Here it is:\n```json\n" + wellFormed + "\n```"},
             {"raw line breaks in its text", QString(wellFormed).replace("; ", ";\n\t")},
             {"quotation marks not escaped", QString(wellFormed).replace("\\\"", "\"")},
             {"cut off in its text", opening + body},
         }) {
        bench.row("reply, " + QString(name), [&] { read(text); }, reference, {.atMost = 100us});
    }
}

static void listAndValidate(Comparison& bench) {
    SystemClock clock;
    auto scope = RequestScope::background(clock);
    ToolRegistry registry(clock);
    addSampleTools(registry);
    // The last of the 60 tools, with arguments as a careless model writes them: "[3]" for an
    // integer and "Full" for the choice "full". That is why coerced() runs before validate()
    // below.
    ToolCall call{"tool_number_59", {{"element", "[3]"}, {"part", "Full"}, {"text", "Hello"}}};
    // Used as the reference for all four rows: little more than a walk over the tools. The first
    // row alone has a goal; the others just print their figures.
    auto names = [&] { registry.names(); };
    bench.row("60 tools: list, mend and validate a call",
              [&] {
                  registry.tools(SecurityTier::dangerous, {}, scope);
                  registry.validate(registry.coerced(call));
              },
              names, {.atMost = 50us});
    bench.row(
        "60 tools: the section of the prompt",
        [&] { registry.promptSection(SecurityTier::dangerous, {}, scope); }, names);
    bench.row(
        "60 tools: schemas for the model",
        [&] { registry.functionSchemas(SecurityTier::dangerous, {}, scope); }, names);
    bench.row(
        "60 tools: the grammar of a step",
        [&] { ToolCallGrammar::schema(registry.tools(SecurityTier::dangerous, {}, scope), true); }, names);
}

// Replies that take a careless parser quadratic time. Our figure is the time for 64 KB out of 1 MB, the reference that
// for 64 KB alone: both are equal if the time grows with the length.
static void readHostileReplies(Comparison& bench) {
    // A reply is the opening followed by the repeated piece, up to the wanted size.
    struct Hostile {
        const char* name;
        const char* opening;
        const char* repeated;
    };
    for (auto [name, opening, repeated] : std::vector<Hostile>{
             {"open braces", "", "{"},
             {"openings of arguments", R"({"tool":"a")", R"("args":{"a":")"},
             {"names of tools", "", R"("tool":)"},
             {"quotation marks", R"({"tool":"final_answer","arguments":{"text":")", "\""},
             {"ends of a call", R"({"tool":"final_answer","arguments":{"text":")", "\"} "},
             {"ends of several calls", R"({"tool":"final_answer","arguments":{"text":"a"b)", "\"}} and "},
             {"blanks after quotation marks", R"("tool":"a","args":{"a":")", "\"          "},
             {"escapes", R"({"tool":"final_answer","arguments":{"text":")", "\\ud83d"},
             {"sections of thinking", "", "<think></think>"},
             {"many arguments", R"({"tool":"a","arguments":{"a":1)", R"(,"b":2)"},
             {"accents", R"({"tool":"final_answer","arguments":{"text":")", "e\u0323\u0302"},
         }) {
        // The size counts characters of a QString, and the opening comes on top. For 64 KB, "{" is
        // repeated 65,536 times, and the seven characters of "tool": with its marks 9,362 times.
        auto timeOf = [&](qsizetype size) {
            auto piece = QString(repeated);
            auto reply = opening + piece.repeated(size / piece.size());
            // The best of 15 rounds and not the median, since disturbances can only make a round
            // longer.
            auto best = Duration::max();
            for (int round = 0; round < 15; ++round) {
                auto start = std::chrono::steady_clock::now();
                read(reply);
                best = std::min<Duration>(best, std::chrono::steady_clock::now() - start);
            }
            return best;
        };
        auto small = timeOf(64 << 10);
        // 1 MB is 16 times 64 KB. In linear time a sixteenth of it equals the small figure, a
        // ratio near 1. In quadratic time the long reply takes 256 times as long, which leaves a
        // ratio of 16, far above the limit of 2.5.
        bench.row("hostile, 64 KB of 1 MB: " + QString(name), timeOf(1 << 20) / 16, small,
                  {.ratioAtMost = 2.5});
    }
}

int main() {
    Comparison bench("Tools (references: QJsonDocument; the names alone; 64 KB by itself)");
    readReplies(bench);
    listAndValidate(bench);
    readHostileReplies(bench);
    return bench.exitCode();
}
