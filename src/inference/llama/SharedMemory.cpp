/*
 * Creates the context, token batch and thread pool that the caches of one model share, and turns a
 * failing device into one kind of error. The constructor starts the threads first, then creates
 * the context and attaches them to it. Callers report reading times through noteTime(), from which
 * costOfGuess() derives what a guessed token costs. Once throwLost() has marked a graphics device
 * as lost, the destructor no longer frees the context.
 */
#include "inference/llama/SharedMemory.h"

#include "inference/llama/RuntimeLog.h"

namespace orvane {

// The library for this processor was chosen at run time, so nothing links to it.
template <class Function>
static Function processorFunction(const char* name) {
    auto processor = ggml_backend_dev_by_type(GGML_BACKEND_DEVICE_TYPE_CPU);
    return Function(ggml_backend_reg_get_proc_address(ggml_backend_dev_backend_reg(processor), name));
}

static ggml_threadpool* startThreads(int count) {
    auto params = ggml_threadpool_params_default(count);
    // Threads stay awake just long enough for the next token to be chosen.
    params.poll = 1;
    return processorFunction<decltype(&ggml_threadpool_new)>("ggml_threadpool_new")(&params);
}

// The format of a cache's state depends on these.
static llama_context_params cacheParams() {
    auto params = llama_context_default_params();
    params.kv_unified = true;
    params.swa_full = false;
    return params;
}

QByteArray SharedMemory::stateKind() {
    auto params = cacheParams();
    std::string kind = ggml_type_name(params.type_k);
    kind += std::string(" ") + ggml_type_name(params.type_v) + " flash attention ";
    kind += llama_flash_attn_type_name(params.flash_attn_type);
    return QByteArray::fromStdString(kind + (params.kv_unified ? " unified" : " apart"));
}

SharedMemory::SharedMemory(llama_model* model, ModelRuntime::Options options, std::shared_ptr<Device> device)
    : device(std::move(device)),
      threads(startThreads(options.threads),
              processorFunction<decltype(&ggml_threadpool_free)>("ggml_threadpool_free")) {
    auto params = cacheParams();
    params.n_ctx = uint32_t(options.capacity);
    params.n_batch = params.n_ubatch = batchSize;
    params.n_seq_max = maxCaches;
    params.n_outputs_max = params.n_outputs_max_per_seq = ModelCache::longestGuess + 1;
    params.n_threads = params.n_threads_batch = options.threads;
    // The runtime gets the address of the member `stop`, not its value, so read() can set another
    // token for each call without touching the context. Null means that nothing can stop the work.
    params.abort_callback = [](void* stop) {
        auto current = *static_cast<const std::stop_token**>(stop);
        return current && current->stop_requested();
    };
    params.abort_callback_data = &stop;
    context.reset(llama_init_from_model(model, params));
    if (!context)
        throw NoRoom(RuntimeLog::failure("Out of memory: there is no room for what the model reads."));
    llama_attach_threadpool(context.get(), threads.get(), threads.get());
    batch = llama_batch_init(batchSize, 0, 1);
}

SharedMemory::~SharedMemory() {
    llama_batch_free(batch);
    // Freeing it would throw again and end the program.
    if (device->isLost) context.release();
}

void SharedMemory::noteTime(int tokens, Duration time) {
    // A graphics processor is still reading, so the time says nothing.
    if (device->graphics) return;
    auto& quickest = tokens == 1 ? m_alone : m_guessed;
    // Compares the time per token without dividing: 5 tokens in 30 ms replace 3 in 24 ms, because
    // 30 * 3 = 90 is less than 24 * 5 = 120.
    if (quickest.tokens == 0 || time * quickest.tokens < quickest.time * tokens) quickest = {tokens, time};
}

std::optional<double> SharedMemory::costOfGuess() const {
    if (m_alone.tokens == 0 || m_guessed.tokens == 0) return {};
    // With 20 ms for one token and 28 ms for five, each of the four guessed tokens adds 2 ms, so
    // the cost is 0.1. noteTime() keeps single tokens in m_alone, so the divisor is not zero.
    double more = seconds(m_guessed.time - m_alone.time) / (m_guessed.tokens - 1);
    return std::max(more / seconds(m_alone.time), 0.0);
}

void SharedMemory::throwLost(const std::exception& error) const {
    if (device->graphics) {
        device->isLost = true;
        device->graphics->giveUp();
    }
    throw Error("model runtime", 0, "The model broke off: " + QString::fromUtf8(error.what()));
}

} // namespace orvane
