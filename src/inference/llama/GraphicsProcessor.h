// The graphics processor, if it can be trusted with a model. Its driver may compute nonsense, fail, or end the program,
// so a file keeps the result of the first attempt. On the provider's worker.
#pragma once

#include "inference/ModelRuntime.h"

#include <ggml-backend.h>

#include <functional>

namespace orvane {

class GraphicsProcessor {
public:
    // `attempts` is that file. Empty: models run on the main processor alone.
    explicit GraphicsProcessor(QString attempts) : m_attempts(std::move(attempts)) {}

    // The device, if it has room for a model of this size and did not fail before.
    ggml_backend_dev_t deviceFor(qint64 bytes);
    // Call this when the device failed during work. It then stays unused until Orvane starts again.
    void giveUp() { m_isLost = true; }

    using Open = std::function<std::unique_ptr<LanguageModel>(ggml_backend_dev_t)>;
    // Opens the model named `model` on the device. The first time, it must write the same words there as on the main
    // processor; otherwise this throws an Error.
    std::unique_ptr<LanguageModel> open(ggml_backend_dev_t device, const QString& model, const Open& open);

    // Accepts drivers that compute on the main processor. For tests only.
    static inline bool takesSoftware = false;

private:
    QString stateOf(const QString& attempt) const;
    // Notes an attempt before it starts. A note that is left means that the program ended during the attempt. The first
    // time that may have had another cause, so there is a second attempt.
    void noteTrying(const QString& attempt) const;
    void note(const QString& attempt, const QString& state) const;

    const QString m_attempts;
    std::atomic<bool> m_isLost = false;
};

} // namespace orvane
