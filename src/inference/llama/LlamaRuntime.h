// The model runtime that llama.cpp provides. Only this folder includes its headers.
#pragma once

#include "inference/ModelRuntime.h"

namespace orvane {

class GraphicsProcessor;

class LlamaRuntime : public ModelRuntime {
public:
    // `graphicsAttempts`: the file that keeps whether the graphics processor can be trusted. Empty: it is not used.
    explicit LlamaRuntime(const QString& graphicsAttempts = {});
    // An Error with the runtime's own words when the files are no model that it can run.
    std::unique_ptr<LanguageModel> load(const ModelFiles& files, Options options,
                                        const std::stop_token& stop) override;

private:
    std::shared_ptr<GraphicsProcessor> m_graphics;
};

} // namespace orvane
