// The language model that an operating system itself may come with. This desktop has none.
#pragma once

#include "base/Task.h"

namespace orvane {

class SystemLanguageModel {
public:
    struct Options {
        double temperature = 0;
        int maximumResponseTokens = 0;
    };

    virtual ~SystemLanguageModel() = default;

    // Nothing when the model can be asked; else why not, in the system's words.
    virtual std::optional<QString> unavailable() const = 0;
    virtual Task<QString> respond(QString instructions, QString prompt, Options options,
                                  std::stop_token stop) = 0;
};

class NoSystemLanguageModel : public SystemLanguageModel {
public:
    std::optional<QString> unavailable() const override { return "not supported on this system"; }
    Task<QString> respond(QString, QString, Options, std::stop_token) override {
        throw Error("not supported on this system");
        co_return {};
    }
};

} // namespace orvane
