// Where a model keeps what it has read, and the threads with which it reads. Each cache is one sequence of tokens in
// it. Made with a model's first cache and gone with the last, as it is large.
#pragma once

#include "inference/llama/GraphicsProcessor.h"

#include <llama-cpp.h>

namespace orvane {

// On the device of the model is no room for what it reads.
class NoRoom : public Error {
public:
    explicit NoRoom(const Error& why) : Error(why) {}
};

struct SharedMemory {
    static constexpr int maxCaches = 4;
    // Tokens that are read at once. More make long prompts no faster, and cost memory.
    static constexpr int batchSize = 512;

    // Where the model lies.
    struct Device {
        explicit Device(std::shared_ptr<GraphicsProcessor> graphics) : graphics(std::move(graphics)) {}
        // Nothing for the processor.
        const std::shared_ptr<GraphicsProcessor> graphics;
        // It failed, and all that lies there is gone.
        std::atomic<bool> isLost = false;
        // It works, but the model must go elsewhere.
        bool isFull = false;
    };

    // Throws NoRoom when there is too little memory.
    SharedMemory(llama_model* model, ModelRuntime::Options options, std::shared_ptr<Device> device);
    SharedMemory(const SharedMemory&) = delete;
    ~SharedMemory();

    // In which form states are written.
    static QByteArray stateKind();

    // Has the model read something, and gives the runtime's result: 0 when all went well. A stop ends it in the middle.
    template <class Read>
    int read(const std::stop_token& stopped, Read read) {
        stop = &stopped;
        int result = call([&] { return read(context.get()); });
        stop = nullptr;
        return result;
    }
    // For everything that may have to wait for the device, which fails by throwing whatever its driver throws.
    template <class Work>
    auto call(Work work) const {
        try {
            return work();
        } catch (const std::exception& error) {
            throwLost(error);
        }
    }
    llama_memory_t sequences() const { return llama_get_memory(context.get()); }

    // As of LanguageModel. Nothing before there was a guess, or where others do the work.
    std::optional<double> costOfGuess() const;
    // A token that was read alone, or several of which each was judged.
    void noteTime(int tokens, Duration time);

    [[noreturn]] void throwLost(const std::exception& error) const;

    const std::shared_ptr<Device> device;
    // They stay, in place of new ones for each token.
    std::unique_ptr<ggml_threadpool, void (*)(ggml_threadpool*)> threads;
    llama_context_ptr context;
    // For the tokens of one reading.
    llama_batch batch{};
    // Which sequences belong to a cache.
    bool taken[maxCaches] = {};
    // Of what the model does now.
    const std::stop_token* stop = nullptr;

private:
    // The quickest so far: other programs only make it longer.
    struct {
        int tokens = 0;
        Duration time{0};
    } m_alone, m_guessed;
};

} // namespace orvane
