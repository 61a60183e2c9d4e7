// Where the language model stands, in one row with what can be done about it: here and in the setup.
#pragma once

#include "models/ModelStatus.h"
#include "ui/settings/Form.h"

namespace orvane {

struct ModelStateRow {
    ModelStatus::State models;
    std::optional<double> secondsLeft;
    // Why it failed, as the person reads it.
    QString failure;

    static ModelStateRow of(const ModelStatus& models, AppLanguage language);
    // "mlx-community/Qwen3.5-4B" is "Qwen3.5-4B".
    static QString name(const QString& modelId);
    static QString percentage(double fraction);

    Form::Row draw(const Words& words, bool canDownload) const;
    // Carries out what was pressed in it, `load` included; false when that was something else.
    static bool act(const Act& act, ModelStatus& models, const std::function<void()>& load);
};

} // namespace orvane
