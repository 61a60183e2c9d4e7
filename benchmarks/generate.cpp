// Our whole road of a reply beside a bare loop over the runtime, with a small model of random weights. The smaller
// the model, the more our part counts.
#include "inference/Generation.h"
#include "inference/llama/LlamaRuntime.h"

#include "support/Await.h"
#include "support/Comparison.h"

#include <QFile>

#include <llama-cpp.h>

#include <algorithm>
#include <cstdio>

using namespace orvane;

// What anybody would write: read the prompt, take the likeliest token, read it, and so on.
class BareLoop {
public:
    explicit BareLoop(const QString& file)
        : m_model(llama_model_load_from_file(file.toUtf8(), llama_model_default_params())) {
        auto params = llama_context_default_params();
        params.n_ctx = 16384;
        params.n_batch = params.n_ubatch = 512;
        params.n_threads = params.n_threads_batch = int(std::thread::hardware_concurrency());
        m_context.reset(llama_init_from_model(m_model.get(), params));

        auto processor = ggml_backend_dev_by_type(GGML_BACKEND_DEVICE_TYPE_CPU);
        auto newPool = decltype(&ggml_threadpool_new)(ggml_backend_reg_get_proc_address(
            ggml_backend_dev_backend_reg(processor), "ggml_threadpool_new"));
        auto pool = ggml_threadpool_params_default(int(params.n_threads));
        pool.poll = 1;
        auto threads = newPool(&pool);
        llama_attach_threadpool(m_context.get(), threads, threads);
    }

    void read(std::vector<int> tokens) {
        for (size_t from = 0; from < tokens.size(); from += 512) {
            auto count = std::min<size_t>(512, tokens.size() - from);
            llama_decode(m_context.get(), llama_batch_get_one(tokens.data() + from, int(count)));
        }
    }
    void write(int count) {
        int size = llama_vocab_n_tokens(llama_model_get_vocab(m_model.get()));
        for (int i = 0; i < count; ++i) {
            const float* logits = llama_get_logits_ith(m_context.get(), -1);
            int token = int(std::max_element(logits, logits + size) - logits);
            llama_decode(m_context.get(), llama_batch_get_one(&token, 1));
        }
    }
    void forget() { llama_memory_clear(llama_get_memory(m_context.get()), false); }

    std::vector<uint8_t> state() {
        std::vector<uint8_t> state(llama_state_seq_get_size(m_context.get(), 0));
        llama_state_seq_get_data(m_context.get(), state.data(), state.size(), 0);
        return state;
    }
    void restore(const std::vector<uint8_t>& state) {
        forget();
        llama_state_seq_set_data(m_context.get(), state.data(), state.size(), 0);
    }

private:
    llama_model_ptr m_model;
    llama_context_ptr m_context;
};

// The road of a reply, but for the model's choice: a worker writes, the main loop reads.
class Ours {
public:
    explicit Ours(const QString& file) : loaded("model", LlamaRuntime().load({.weights = file}, {}, {})) {}

    struct Reply {
        QString text;
        int pieces = 0;
        Duration time{0};
    };
    Reply ask(GenerateRequest request, std::stop_token stop = {}) {
        auto start = std::chrono::steady_clock::now();
        auto [events, sink] = makeEventStream<InferenceEvent>();
        auto generation = std::make_shared<Generation>(loaded, std::move(request), Generation::Options(),
                                                       std::make_shared<Request>(m_clock), sink, stop);
        m_worker.post([generation, sink = sink] {
            generation->run();
            sink.finish();
        });
        Reply reply;
        while (auto event = await(events.next())) {
            reply.text += event->text;
            ++reply.pieces;
        }
        reply.time = std::chrono::steady_clock::now() - start;
        return reply;
    }

    LoadedModel loaded;

private:
    SystemClock m_clock;
    Worker m_worker{"model"};
};

static Duration median(std::vector<Duration> times) {
    std::nth_element(times.begin(), times.begin() + long(times.size() / 2), times.end());
    return times[times.size() / 2];
}

static Duration timeOf(const std::function<void()>& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::steady_clock::now() - start;
}

static const QString schema =
    R"({"type":"object","properties":{"tool":{"type":"string","enum":["final_answer"]},)"
    R"("arguments":{"type":"object","properties":{"text":{"type":"string"}},)"
    R"("required":["text"],"additionalProperties":false}},)"
    R"("required":["tool","arguments"],"additionalProperties":false})";

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    Comparison bench("Replies of a small model, beside a bare loop over the runtime");
    auto words = [](int count) { return QString("one more word about the weather. ").repeated(count / 7); };

    for (const char* kind : {"plain", "recurrent"}) {
        QString file = QString(TEST_MODELS "/%1.gguf").arg(kind);
        Ours ours(file);
        BareLoop bare(file);

        // Writing. Each round begins with an empty memory on both sides.
        GenerateRequest request{.messages = {Message::user("Tell me about the weather.")}, .maxTokens = 100};
        auto prompt = ours.loaded.model->prompt(request.messages).tokens;
        for (bool guided : {false, true}) {
            if (guided) request.jsonSchema = schema;
            std::vector<Duration> ourTimes, bareTimes;
            int tokens = 0;
            for (int round = 0; round < 7; ++round) {
                ours.loaded.prefix.clear();
                ours.loaded.prefix.emptyCache();
                ourTimes.push_back(ours.ask(request).time);
                tokens = 100;
                bare.forget();
                bareTimes.push_back(timeOf([&] {
                    bare.read(prompt);
                    bare.write(tokens);
                }));
            }
            bench.row(QString(kind) + (guided ? ": 100 tokens held to a schema" : ": 100 tokens"),
                      median(ourTimes), median(bareTimes), {.ratioAtMost = guided ? 1.08 : 1.05});
        }
        request.jsonSchema.reset();

        // The next step of a conversation of 4,000 tokens.
        std::vector<Message> conversation{Message::system(words(3000)), Message::user(words(1000))};
        request = {.messages = conversation, .maxTokens = 1};
        auto before = ours.loaded.model->prompt(conversation).tokens;
        conversation.push_back(Message::assistant("{\"tool\":\"get_weather\"}"));
        conversation.push_back(Message::user(words(200)));
        auto after = ours.loaded.model->prompt(conversation).tokens;
        auto shared = std::mismatch(before.begin(), before.end(), after.begin()).second;
        bare.forget();
        bare.read({after.begin(), shared});
        auto state = bare.state();
        std::vector<Duration> ourTimes, bareTimes;
        for (int round = 0; round < 5; ++round) {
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
    return bench.exitCode();
}
