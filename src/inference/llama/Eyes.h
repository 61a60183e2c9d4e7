// Turns pictures into what a model can read, using the model's own part for pictures.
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
    // Has the model read a piece, which takes a while. Returns 0 on success and advances `position`.
    int read(const mtmd_input_chunk* piece, llama_context* context, int sequence, llama_pos& position,
             const std::stop_token& stop);

    // Gives up the memory without freeing it, as the device is gone.
    void leave() { m_context.release(); }

private:
    mtmd::context_ptr m_context;
    // The stop for the piece that is being read.
    const std::stop_token* m_stop = nullptr;
};

} // namespace orvane
