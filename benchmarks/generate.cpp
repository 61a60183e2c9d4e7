// Compares our generation of a reply with a bare loop over the runtime. The model is small and has random weights, so
// that our own part counts most. Each side has one thread, so that other programs disturb little.
#include "inference/Generation.h"
#include "inference/llama/LlamaRuntime.h"

#include "support/BareLoop.h"
#include "support/Comparison.h"
#include "support/Finished.h"

#include <QCoreApplication>
#include <QFile>

#include <algorithm>
#include <cstdio>
#include <malloc.h>
#include <thread>

using namespace orvane;

// Generates a reply as Orvane does: a worker writes, the main loop reads.
class Ours {
public:
    explicit Ours(const QString& file)
        : loaded("model", LlamaRuntime().load({.weights = file}, {.threads = 1}, {})) {}

    // A piece is one event of the stream. The rows below take the number of pieces as the number
    // of tokens.
    struct Reply {
        QString text;
        int pieces = 0;
        Duration time{0};
    };
    // The worker runs the generation and puts events into the sink, while the calling thread takes
    // them out until the stream ends. The time therefore includes handing each piece from one
    // thread to the other.
    Reply ask(GenerateRequest request, std::stop_token stop = {}) {
        auto start = std::chrono::steady_clock::now();
        auto [events, sink] = makeEventStream<InferenceEvent>();
        auto generation = std::make_shared<Generation>(loaded, std::move(request), Generation::Options(),
                                                       std::make_shared<Request>(m_clock), sink, stop);
        // The function holds its own share of the generation and its own sink, so both last until
        // the worker has finished. Without finish() the loop below would wait forever.
        m_worker.post([generation, sink = sink] {
            generation->run();
            sink.finish();
        });
        Reply reply;
        while (auto event = finished(events.next())) {
            reply.text += event->text;
            ++reply.pieces;
        }
        reply.time = std::chrono::steady_clock::now() - start;
        return reply;
    }

    LoadedModel loaded;

private:
    SystemClock m_clock;
    // Declared last and so destroyed first, before the clock and the model that its work uses.
    Worker m_worker{"model"};
};

// Takes a copy, because nth_element changes the order. Of 15 times it returns the eighth smallest,
// so single disturbed rounds do not count. The list must not be empty.
static Duration median(std::vector<Duration> times) {
    std::nth_element(times.begin(), times.begin() + long(times.size() / 2), times.end());
    return times[times.size() / 2];
}

static Duration timeOf(const std::function<void()>& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::steady_clock::now() - start;
}

// Allows one tool with one free text, so the guided reply consists mostly of text within a small
// fixed frame.
static const QString schema =
    R"({"type":"object","properties":{"tool":{"type":"string","enum":["final_answer"]},)"
    R"("arguments":{"type":"object","properties":{"text":{"type":"string"}},)"
    R"("required":["text"],"additionalProperties":false}},)"
    R"("required":["tool","arguments"],"additionalProperties":false})";

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    Comparison bench("Replies of a small model, beside a bare loop over the runtime");
    // Counts the sentence as seven, its six words and the full stop: words(1000) repeats it 142
    // times. The result is near the number asked for, not exact.
    auto words = [](int count) { return QString("one more word about the weather. ").repeated(count / 7); };

    for (const char* kind : {"plain", "recurrent"}) {
        QString file = QString(TEST_MODELS "/%1.gguf").arg(kind);
        Ours ours(file);
        BareLoop bare(file);

        // Writing. Each round begins with an empty memory on both sides.
        GenerateRequest request{.messages = {Message::user("Tell me about the weather.")},
                                .maxTokens = 100,
                                .prefixSlot = GenerateRequest::PrefixSlot::none};
        // The bare loop gets the tokens of our own prompt, so both sides read exactly the same.
        auto prompt = ours.loaded.model->prompt(request.messages).tokens;
        // The plain pass must come first, since the schema stays in the request once it is set.
        for (bool guided : {false, true}) {
            if (guided) request.jsonSchema = schema;
            std::vector<Duration> ourTimes, bareTimes;
            int tokens = 0;
            for (int round = 0; round < 15; ++round) {
                auto reply = ours.ask(request);
                ourTimes.push_back(reply.time);
                // Our side goes first in each round, because the bare loop then writes just as
                // many tokens as our reply had.
                tokens = reply.pieces;
                // Matches the request's empty prefix slot, and stays outside the timing.
                bare.forget();
                bareTimes.push_back(timeOf([&] {
                    bare.read(prompt);
                    bare.write(tokens);
                }));
            }
            bench.row(QString("%1: %2 tokens%3").arg(kind).arg(tokens).arg(guided ? " held to a schema" : ""),
                      median(ourTimes), median(bareTimes), {.ratioAtMost = guided ? 1.08 : 1.05});
        }
        request.jsonSchema.reset();

        // The next step of a conversation of 4,000 tokens.
        std::vector<Message> conversation{Message::system(words(3000)), Message::user(words(1000))};
        // A whole new request, so the prefix slot returns to its default and the earlier messages
        // can be kept. With one token to write, reading is nearly all the work.
        request = {.messages = conversation, .maxTokens = 1};
        auto before = ours.loaded.model->prompt(conversation).tokens;
        conversation.push_back(Message::assistant("{\"tool\":\"get_weather\"}"));
        conversation.push_back(Message::user(words(200)));
        auto after = ours.loaded.model->prompt(conversation).tokens;
        // The first token of the longer prompt that differs from the shorter one. What comes
        // before it is already read in both comparisons. The longer prompt must have at least as
        // many tokens, as mismatch checks only the end of the first range.
        auto shared = std::mismatch(before.begin(), before.end(), after.begin()).second;
        bare.forget();
        bare.read({after.begin(), shared});
        // Saved once and restored in each round, so the bare loop never pays for the shared part.
        auto state = bare.state();
        std::vector<Duration> ourTimes, bareTimes;
        for (int round = 0; round < 5; ++round) {
            // Keeps the first two messages and asks without timing, which brings our side back to
            // the state before the step. Otherwise later rounds would find the whole conversation
            // already read.
            request.messages.resize(2);
            ours.ask(request);
            request.messages = conversation;
            ourTimes.push_back(ours.ask(request).time);
            bare.restore(state);
            bareTimes.push_back(timeOf([&] {
                bare.read({shared, after.end()});
                bare.write(1);
            }));
        }
        bench.row(QString("%1: the next step, %2 of %3 tokens new")
                      .arg(kind)
                      .arg(after.end() - shared)
                      .arg(after.size()),
                  median(ourTimes), median(bareTimes), {.ratioAtMost = 1.1});
    }

    // A stop in the middle of a reply, beside the time of one token.
    Ours ours(TEST_MODELS "/plain.gguf");
    // The limit is far beyond what 100 ms allow, so the stop arrives while the reply is still
    // being written.
    GenerateRequest endless{.messages = {Message::user("Tell me about the weather.")}, .maxTokens = 100'000};
    std::vector<Duration> stopTimes, tokenTimes;
    for (int round = 0; round < 15; ++round) {
        std::stop_source stop;
        std::chrono::steady_clock::time_point stopped;
        // A second thread is needed because ask() holds this one until the reply ends. It notes
        // the time before it requests the stop, so the measured span includes the request itself.
        std::thread person([&] {
            std::this_thread::sleep_for(100ms);
            stopped = std::chrono::steady_clock::now();
            stop.request_stop();
        });
        auto reply = ours.ask(endless, stop.get_token());
        stopTimes.push_back(std::chrono::steady_clock::now() - stopped);
        // An average over the whole reply, including the reading of the prompt. The lower bound of
        // 1 avoids a division by zero when the stop comes before the first piece.
        tokenTimes.push_back(reply.time / std::max(reply.pieces, 1));
        person.join();
    }
    bench.row("from a stop to the end, beside one token", median(stopTimes), median(tokenTimes),
              {.ratioAtMost = 1});

    // The memory that 200 loads leave behind.
    auto loadAndUnload = [](int times) {
        // Each temporary object is gone at the end of its statement, so no two models are loaded
        // at once.
        for (int i = 0; i < times; ++i)
            Ours(TEST_MODELS "/plain.gguf").ask({.messages = {Message::user("Hi")}, .maxTokens = 1});
        // Memory that the allocator keeps for later does not count.
        malloc_trim(0);
        // The second number is the resident memory in pages. With pages of 4 KiB, 25,600 of them
        // give 100 MiB.
        QFile status("/proc/self/statm");
        return status.open(QFile::ReadOnly) ? status.readAll().split(' ')[1].toLongLong() * 4 / 1024 : 0;
    };
    // The first ten loads bring in what is allocated once and stays, so the second value shows
    // what repeated loading adds. Growth of more than 20 MiB fails the whole benchmark, even if
    // each row keeps its limit.
    auto before = loadAndUnload(10), after = loadAndUnload(200);
    std::printf("memory after 10 loads %lld MiB, after 200 more %lld MiB%s\n", before, after,
                after > before + 20 ? "  MISSED" : "");
    return after > before + 20 ? 1 : bench.exitCode();
}
