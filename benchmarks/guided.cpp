// Guided decoding beside the runtime's own grammar: both say which of gemma-4's 262,144 tokens may come next,
// along the same replies.
#include "inference/GuidedSampler.h"
#include "inference/llama/LlamaRuntime.h"
#include "tools/ToolCallGrammar.h"

#include "support/Comparison.h"
#include "support/RuntimeGrammar.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <thread>

using namespace orvane;

// The names share their beginnings, such as read_file_0 and read_page_2, so the grammar has to
// branch inside a name. The number at the end keeps each one unique.
static std::vector<ToolPointer> sixtyTools() {
    std::vector<ToolPointer> tools;
    for (int i = 0; i < 60; ++i) {
        auto tool = std::make_shared<Tool>();
        tool->name =
            QString(i % 2 ? "open" : "read") + "_" + (i % 3 ? "page" : "file") + "_" + QString::number(i);
        tool->parameters = {{"element", JsonSchema::integer()},
                            {"text", JsonSchema::string()},
                            {"part", JsonSchema::choice({"visible", "full"}), false},
                            {"names", JsonSchema::array(JsonSchema::string()), false},
                            {"quietly", JsonSchema::boolean(), false}};
        tools.push_back(tool);
    }
    return tools;
}

template <class Work>
static Duration timeOf(Work work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::steady_clock::now() - start;
}

// Walks both grammars along the same random replies and times each step on both sides. With 6
// replies of up to 40 steps there are at most 240 samples for each.
static void compareMasks(Comparison& bench, RuntimeGrammar& runtime,
                         std::shared_ptr<const Vocabulary> vocabulary, const QString& schema) {
    std::vector<Duration> ours, theirs;
    // A fixed seed gives the same replies in every run, so results can be compared.
    std::mt19937 random(1);
    for (int reply = 0; reply < 6; ++reply) {
        // Compiled anew, so that no mask is remembered from another reply.
        GrammarConstraint constraint(vocabulary, schema);
        runtime.start(schema);
        for (int step = 0; step < 40 && !constraint.isComplete(); ++step) {
            const TokenMask* mask = nullptr;
            ours.push_back(timeOf([&] { mask = &constraint.mask(); }));
            theirs.push_back(timeOf([&] { runtime.judge(); }));
            // Starts with one of the tokens that the mask lists singly. Where a shared set exists,
            // three times out of four it is replaced by a token from that set, so texts go on for
            // a while instead of closing early.
            int token = mask->others[random() % mask->others.size()];
            if (mask->shared && random() % 4) {
                // Draws from the whole vocabulary until a token fits. This is quick as long as the
                // shared set is large.
                do token = int(random() % size_t(vocabulary->size()));
                while (!mask->shared->contains(token));
            }
            // Both sides must take the same token, or the next masks would belong to different
            // replies.
            constraint.accept(token);
            runtime.accept(token);
        }
    }
    // Each side is sorted by itself, so the rows compare percentiles and not the same step on both
    // sides.
    std::ranges::sort(ours);
    std::ranges::sort(theirs);
    // With 240 samples these are the indices 120 and 237. Rounding down keeps the last one inside
    // the list.
    size_t half = ours.size() / 2, last = ours.size() * 99 / 100;
    bench.row("the next mask, median", ours[half], theirs[half], {.atMost = 50us, .ratioAtMost = 1.0 / 500});
    bench.row("the next mask, 99th percentile", ours[last], theirs[last], {.atMost = 1ms});
    std::printf("%52s %.0f times faster\n", "", double(theirs[half].count()) / double(ours[half].count()));
}

// Inside a text nearly every token is allowed, so that all logits count.
static void compareChoices(Comparison& bench, RuntimeGrammar& runtime,
                           std::shared_ptr<const Vocabulary> vocabulary) {
    const QString anyText = R"({"type":"string"})";
    GrammarConstraint inText(vocabulary, anyText);
    runtime.start(anyText);
    // A JSON text can begin only with a quotation mark, so the first allowed token opens it. After
    // that, both grammars stand inside the text.
    int quotationMark = inText.mask().others.front();
    inText.accept(quotationMark);
    runtime.accept(quotationMark);
    std::mt19937 random(1);
    std::normal_distribution<float> model(0, 3);
    // Random values in place of a model's output. They are made once, so that the timed work is
    // the mask and the choice alone.
    std::vector<float> logits(size_t(vocabulary->size()));
    for (auto& logit : logits) logit = model(random);
    bench.row(
        "mask and choice inside a text", [&] { GuidedSampler(inText, 0.7, random()).next(logits, 1000); },
        [&] { std::ranges::max_element(runtime.judge(), {}, &llama_token_data::logit); },
        {.ratioAtMost = 0.1}, 3);
}

// An untrained model writes nonsense, but its replies must still be tool calls.
static int repliesThatAreCalls(int replies, const std::vector<ToolPointer>& tools) {
    const auto schema = ToolCallGrammar::schema(tools, false).value();
    // The threads share these two counters: next hands out the replies, valid collects the good
    // ones.
    std::atomic<int> next = 0, valid = 0;
    // Every thread loads its own model and cache, so nothing but the counters, the schema and the
    // tools is shared, and the last two are only read.
    auto work = [&] {
        auto model =
            LlamaRuntime().load({.weights = TEST_MODELS "/plain.gguf"}, {.capacity = 1024, .threads = 1}, {});
        GrammarConstraint beginning(model->vocabulary(), schema);
        auto prompt = model->prompt({Message::user("Do something.")}).tokens;
        auto cache = model->makeCache();
        // Taking the number and raising the counter are one atomic step, so no reply is done
        // twice. The number is also the seed, which keeps a reply the same whichever thread writes
        // it.
        for (int reply; (reply = next++) < replies;) {
            GuidedSampler sampler(beginning, 1, uint64_t(reply));
            // Drops the reply before, so each one starts from the prompt alone.
            cache->cutTo(0);
            cache->read(prompt, {});
            QByteArray text;
            // The sampler is told how many tokens remain, from 60 down to 1. A reply that is still
            // incomplete after that goes on to the check below as it is.
            for (int left = 60; left > 0 && !sampler.isComplete(); --left) {
                int token = sampler.next(cache->logits(), left);
                text += model->piece(token);
                // The last token need not be read, since no further logits are wanted.
                if (!sampler.isComplete()) cache->read({&token, 1}, {});
            }
            // A text that cannot be parsed becomes an empty value, which matches no tool and is
            // not counted.
            auto call = JsonValue::parse(text).value_or(JsonValue());
            auto tool = std::ranges::find(tools, call["tool"].stringValue(),
                                          [](const ToolPointer& tool) { return std::optional(tool->name); });
            // The validation returns something only when it objects, so a reply counts if its tool
            // exists and its arguments draw no objection.
            if (tool != tools.end() && !(*tool)->argumentSchema().validate(call["arguments"], "")) ++valid;
        }
    };
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i) threads.emplace_back(work);
    // Destroying the threads waits for them, so valid has its final value when it is returned.
    threads.clear();
    return valid;
}

int main() {
    const auto tools = sixtyTools();
    const auto schema = ToolCallGrammar::schema(tools, true).value();
    RuntimeGrammar runtime("gemma-4");
    auto vocabulary = runtime.vocabulary();
    Comparison bench("Guided decoding, 60 tools, 262,144 tokens; the reference is the runtime's grammar");
    compareMasks(bench, runtime, vocabulary, schema);
    bench.row(
        "compiling the schema", [&] { JsonAutomaton automaton(schema); }, [&] { runtime.start(schema); },
        {.atMost = 50ms}, 3);
    compareChoices(bench, runtime, vocabulary);

    // Uses many threads and therefore runs after the timed rows, which it would disturb.
    int valid = repliesThatAreCalls(1000, tools);
    std::printf("of 1,000 replies from random weights, %d are valid calls\n", valid);
    // One invalid reply fails the benchmark, however fast the rows were.
    return valid == 1000 ? bench.exitCode() : 1;
}
