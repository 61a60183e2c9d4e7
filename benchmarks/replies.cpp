// A thousand replies of models with random weights, held to the schema of the tools: every one must be a valid call.
//     ./bench replies [COUNT]
#include "inference/Generation.h"
#include "inference/SampleTools.h"
#include "inference/llama/LlamaRuntime.h"

#include "support/Finished.h"

#include <cstdio>

using namespace orvane;

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    int count = argc > 1 ? std::atoi(argv[1]) : 1000, written = 0, faults = 0;
    SampleTools tools;
    SystemClock clock;
    std::map<QString, int> calls;
    for (const char* kind : {"plain", "window", "recurrent"}) {
        LlamaRuntime runtime;
        // So small a model has no work for more threads.
        LoadedModel loaded(
            kind, runtime.load({.weights = QString(TEST_MODELS "/%1.gguf").arg(kind)}, {.threads = 1}, {}));
        for (int i = 0; i < (count + 2) / 3; ++i) {
            auto [events, sink] = makeEventStream<InferenceEvent>();
            GenerateRequest request{
                .messages = {Message::system("Call a tool."), Message::user(QString::number(i))},
                .jsonSchema = tools.schema(),
                .maxTokens = 30 + i % 60,
                // From the likeliest tokens to nearly any.
                .temperature = i % 4 * 0.7,
            };
            auto trace = std::make_shared<Request>(clock);
            auto reason = Generation(loaded, request, {}, trace, sink, {}).run();
            sink.finish();
            QString reply;
            while (auto event = finished(events.next())) reply += event->text;
            ++written;
            auto fault = tools.fault(reply);
            if (!fault && reason != "stop") fault = reason;
            if (fault) {
                ++faults;
                std::printf("%s: %s\n", kind, qPrintable(*fault));
            } else {
                ++calls[ToolCallParser::parse(reply)->name];
            }
        }
    }
    std::printf("%d replies, %d faults\n", written, faults);
    for (const auto& [tool, times] : calls) std::printf("%6d %s\n", times, qPrintable(tool));
    return faults > 0;
}
