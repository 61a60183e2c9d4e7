// Writes a thousand replies with models of random weights, held to the schema of the tools. Every reply must be a valid
// call, and the same text whether the model guesses ahead or not.
//     ./bench replies [COUNT]
#include "inference/Generation.h"
#include "inference/SampleTools.h"
#include "inference/llama/LlamaRuntime.h"

#include "support/Finished.h"
#include "support/KnownReplies.h"

#include <cmath>
#include <cstdio>

using namespace orvane;

static QString write(LoadedModel& loaded, GenerateRequest request, Generation::Options options,
                     QString* reason = nullptr) {
    static SystemClock clock;
    auto [events, sink] = makeEventStream<InferenceEvent>();
    auto ended =
        Generation(loaded, std::move(request), options, std::make_shared<Request>(clock), sink, {}).run();
    if (reason) *reason = ended;
    sink.finish();
    QString reply;
    while (auto event = finished(events.next())) {
        if (event->kind == InferenceEvent::Kind::restart) reply += "|";
        reply += event->text;
    }
    return reply;
}

// 0 for equal states of a model, about 1 for unrelated ones.
static double difference(const std::vector<float>& a, const std::vector<float>& b) {
    double apart = 0, size = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        apart += std::pow(a[i] - b[i], 2);
        size += std::pow(a[i], 2);
    }
    return std::sqrt(apart / size);
}

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    int count = argc > 1 ? std::atoi(argv[1]) : 1000, written = 0, faults = 0, different = 0;
    SampleTools tools;
    std::map<QString, int> calls;
    for (const char* kind : {"plain", "window", "recurrent"}) {
        LlamaRuntime runtime;
        // So small a model has no work for more threads.
        ModelFiles files{.weights = QString(TEST_MODELS "/%1.gguf").arg(kind)};
        LoadedModel loaded(kind, runtime.load(files, {.threads = 1}, {}));
        // Like a trained model, this one is sure of its reply, which the random model made up.
        KnownReplies known(runtime, 1);
        // Makes guesses pay, which they hardly do with so small a model.
        known.costOfGuess = 0.2;
        LoadedModel sure(kind, known.load(files, {}, {}));
        for (int i = 0; i < (count + 2) / 3; ++i) {
            GenerateRequest request{
                .messages = {Message::system("Call a tool."), Message::user(QString::number(i))},
                .jsonSchema = tools.schema(),
                .maxTokens = 30 + i % 60,
                // From the likeliest tokens to nearly any.
                .temperature = i % 4 * 0.7,
            };
            QString reason;
            auto reply = write(loaded, request, {}, &reason);
            ++written;
            auto fault = tools.fault(reply);
            // A reply that was cut off must be a whole call, too.
            if (!fault && reason != "stop" && reason != "length") fault = reason;
            if (fault) {
                ++faults;
                std::printf("%s: %s\n", kind, qPrintable(*fault));
            } else {
                ++calls[ToolCallParser::parse(reply)->name];
                auto call = JsonValue::parse(reply.toUtf8()).value();
                auto usual = QString::fromUtf8(call.toJson());
                // As models lay it out: on one line, and with line breaks.
                if (i % 3 == 1) usual.replace(R"(,"arguments":{)", R"(, "arguments": {)");
                if (i % 3 == 2) usual.replace(R"(,"arguments":{)", ",\n  \"arguments\": {");
                request.maxTokens = 2000;
                known.replies = {usual, usual};
                auto alone = write(sure, request, {.guess = false});
                auto place = known.own;
                auto ahead = write(sure, request, {.guess = true});
                // White space may differ: the model is not asked for it where nothing else is left to write.
                if (JsonValue::parse(alone.toUtf8()) != call || ahead != alone
                    || difference(place, known.own) > 0.1) {
                    ++different;
                    std::printf("%s %.3f: %s\n  %s\n  %s\n", kind, difference(place, known.own),
                                qPrintable(usual), qPrintable(alone), qPrintable(ahead));
                }
            }
        }
    }
    std::printf("%d replies, %d faults, %d written differently ahead\n", written, faults, different);
    for (const auto& [tool, times] : calls) std::printf("%6d %s\n", times, qPrintable(tool));
    return faults + different > 0;
}
