#include "inference/llama/Eyes.h"

#include "inference/llama/RuntimeLog.h"
#include "inference/llama/SharedMemory.h"

#include <QFile>

#include <mtmd-helper.h>

namespace orvane {

Eyes::Eyes(const QString& projector, const llama_model* model, int threads, bool onGraphicsProcessor) {
    auto params = mtmd_context_params_default();
    params.n_threads = threads;
    params.use_gpu = onGraphicsProcessor;
    params.print_timings = false;
    params.warmup = false;
    // The runtime calls this twice for each step: whether to report when the step is done, and then whether to go on.
    params.cb_eval = [](ggml_tensor* step, bool isAhead, void* eyes) {
        if (isAhead) return step->op == GGML_OP_MUL_MAT;
        return !static_cast<Eyes*>(eyes)->m_stop->stop_requested();
    };
    params.cb_eval_user_data = this;
    // Some models see a picture only as a whole, so it must fit into one batch. For the others, more would take minutes
    // on a computer without a graphics processor.
    params.image_max_tokens = SharedMemory::batchSize;
    m_context.reset(mtmd_init_from_file(QFile::encodeName(projector).constData(), model, params));
    if (!m_context) throw RuntimeLog::failure("The model's part for pictures could not be loaded.");
}

mtmd::input_chunks_ptr Eyes::open(const QString& picture) const {
    auto options = mtmd_helper_init_opt_default();
    auto file = QFile::encodeName(picture);
    mtmd::bitmap_ptr bitmap(
        mtmd_helper_bitmap_init_from_file(m_context.get(), file.constData(), false, options).bitmap);
    if (!bitmap) throw RuntimeLog::failure("The file is no picture that the model can read.");

    mtmd_input_part whole{nullptr, bitmap.get()};
    const mtmd_input_part* parts[] = {&whole};
    mtmd::input_chunks_ptr pieces(mtmd_input_chunks_init());
    if (mtmd_tokenize_from_parts(m_context.get(), pieces.get(), parts, 1, false) != 0)
        throw RuntimeLog::failure("The picture could not be prepared for the model.");
    return pieces;
}

int Eyes::read(const mtmd_input_chunk* piece, llama_context* context, int sequence, llama_pos& position,
               const std::stop_token& stop) {
    m_stop = &stop;
    int result = mtmd_helper_eval_chunk_single(m_context.get(), context, piece, position, sequence,
                                               SharedMemory::batchSize, false, &position);
    m_stop = nullptr;
    return result;
}

} // namespace orvane
