// Where the language model stands, in one row with what can be done about it: here and in the setup.
#pragma once

#include "models/ModelStatus.h"
#include "ui/settings/Form.h"

namespace orvane {

struct ModelStateRow {
    ModelStatus::State models;
    // Why it failed, as the person reads it.
    QString failure;

    static ModelStateRow of(const ModelStatus& models, AppLanguage language);
    static QString percentage(double fraction);

    Form::Row draw(const Words& words, bool canDownload) const;
    // Carries out what was pressed in it, `load` included; false when that was something else.
    static bool act(const Act& act, ModelStatus& models, const std::function<void()>& load);
};

} // namespace orvane
