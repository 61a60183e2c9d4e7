// The graphics processor, where there is one that can be trusted with a model. Its drivers are other people's, and may
// write nonsense, fail, or end the program: what came of the first attempt is kept in a file. On the provider's worker.
#pragma once

#include "inference/ModelRuntime.h"

#include <ggml-backend.h>

#include <functional>

namespace orvane {

class GraphicsProcessor {
public:
    // `attempts` is that file; empty: models run on the processor alone.
    explicit GraphicsProcessor(QString attempts) : m_attempts(std::move(attempts)) {}

    // The device, when it has room for a model of so many bytes and did not fail before.
    ggml_backend_dev_t deviceFor(qint64 bytes);
    // It failed while it worked. Until Orvane starts again, it is not asked any more.
    void giveUp() { m_isLost = true; }

    using Open = std::function<std::unique_ptr<LanguageModel>(ggml_backend_dev_t)>;
    // A model on the device. `model` names it: the first time, it must write the same words there as on the processor.
    // Throws an Error when it does not.
    std::unique_ptr<LanguageModel> open(ggml_backend_dev_t device, const QString& model, const Open& open);

    // Drivers that compute on the processor pass for a device. Only tests want that.
    static inline bool takesSoftware = false;

private:
    QString stateOf(const QString& attempt) const;
    // A mark that is left means that the program ended in the middle. Once that may have had another reason than the
    // driver, so there is a second attempt.
    void noteTrying(const QString& attempt) const;
    void note(const QString& attempt, const QString& state) const;

    const QString m_attempts;
    std::atomic<bool> m_isLost = false;
};

} // namespace orvane
