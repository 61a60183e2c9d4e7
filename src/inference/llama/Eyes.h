// Turns pictures into what a model can read, with the part that came with it for this.
#pragma once

#include <QString>

#include <llama-cpp.h>
#include <mtmd.h>

#include <stop_token>

namespace orvane {

class Eyes {
public:
    // Throws an Error when the file does not fit the model.
    Eyes(const QString& projector, const llama_model* model, int threads, bool onGraphicsProcessor);
    Eyes(const Eyes&) = delete;

    // The picture in pieces, which the model reads one after the other. Throws an Error when the file is no picture.
    mtmd::input_chunks_ptr open(const QString& picture) const;
    // Has the model read a piece, which takes a while. Gives 0 when all went well, and moves `position` on.
    int read(const mtmd_input_chunk* piece, llama_context* context, int sequence, llama_pos& position,
             const std::stop_token& stop);

    // Frees nothing, as the device is gone.
    void leave() { m_context.release(); }

private:
    mtmd::context_ptr m_context;
    // Of the piece that is being read.
    const std::stop_token* m_stop = nullptr;
};

} // namespace orvane
