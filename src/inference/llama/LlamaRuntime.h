// The model runtime that llama.cpp provides. This folder alone includes its headers.
#pragma once

#include "inference/ModelRuntime.h"

namespace orvane {

class LlamaRuntime : public ModelRuntime {
public:
    LlamaRuntime();
    // An Error with the runtime's own words when the files are no model that it can run.
    std::unique_ptr<LanguageModel> load(const ModelFiles& files, Options options,
                                        const std::stop_token& stop) override;
};

} // namespace orvane
