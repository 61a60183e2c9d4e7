// Turns pictures into what a model can read, with the part that came with it for this.
#pragma once

#include <QString>

#include <llama-cpp.h>
#include <mtmd.h>

namespace orvane {

class Eyes {
public:
    // Throws an Error when the file does not fit the model.
    Eyes(const QString& projector, const llama_model* model, int threads);

    // The picture in pieces, which the model reads one after the other. Throws an Error when the file is no picture.
    mtmd::input_chunks_ptr open(const QString& picture) const;
    mtmd_context* context() const { return m_context.get(); }

private:
    mtmd::context_ptr m_context;
};

} // namespace orvane
