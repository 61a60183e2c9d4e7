// The memory for all that a model has read, and the threads with which it reads. Each cache is one sequence of tokens
// in it. It is large, so it is created with the model's first cache and freed with the last.
#pragma once

#include "inference/llama/GraphicsProcessor.h"

#include <llama-cpp.h>

namespace orvane {

// The model's device has no room for what the model reads.
class NoRoom : public Error {
public:
    explicit NoRoom(const Error& why) : Error(why) {}
};

struct SharedMemory {
    static constexpr int maxCaches = 4;
    // Tokens that are read at once. More make long prompts no faster, and cost memory.
    static constexpr int batchSize = 512;

    // The device that holds the model.
    struct Device {
        explicit Device(std::shared_ptr<GraphicsProcessor> graphics) : graphics(std::move(graphics)) {}
        // Null for the main processor.
        const std::shared_ptr<GraphicsProcessor> graphics;
        // The device failed and lost everything on it.
        std::atomic<bool> isLost = false;
        // The device works but has too little room for the model.
        bool isFull = false;
    };

    // Throws NoRoom when there is too little memory.
    SharedMemory(llama_model* model, ModelRuntime::Options options, std::shared_ptr<Device> device);
    SharedMemory(const SharedMemory&) = delete;
    ~SharedMemory();

    // Identifies the format of saved states.
    static QByteArray stateKind();

    // Has the model read something and returns the runtime's result: 0 on success. A stop ends it in the middle.
    template <class Read>
    int read(const std::stop_token& stopped, Read read) {
        stop = &stopped;
        int result = call([&] { return read(context.get()); });
        stop = nullptr;
        return result;
    }
    // Wraps everything that may wait for the device: a device that fails throws whatever its driver throws.
    template <class Work>
    auto call(Work work) const {
        try {
            return work();
        } catch (const std::exception& error) {
            throwLost(error);
        }
    }
    llama_memory_t sequences() const { return llama_get_memory(context.get()); }

    // As in LanguageModel. Nothing before the first guess, or on a graphics processor.
    std::optional<double> costOfGuess() const;
    // Notes the time for one token alone, or for a token together with a guess.
    void noteTime(int tokens, Duration time);

    [[noreturn]] void throwLost(const std::exception& error) const;

    const std::shared_ptr<Device> device;
    // Kept, so that the runtime does not start new threads for each token.
    std::unique_ptr<ggml_threadpool, void (*)(ggml_threadpool*)> threads;
    llama_context_ptr context;
    // For the tokens of one reading.
    llama_batch batch{};
    // The sequences that belong to a cache.
    bool taken[maxCaches] = {};
    // The stop for the model's current work.
    const std::stop_token* stop = nullptr;

private:
    // The fastest so far: other programs can only slow it down.
    struct {
        int tokens = 0;
        Duration time{0};
    } m_alone, m_guessed;
};

} // namespace orvane
