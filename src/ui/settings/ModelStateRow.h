// The state of the language model and its buttons, in one row for the settings and the setup.
#pragma once

#include "models/ModelStatus.h"
#include "ui/settings/Form.h"

namespace orvane {

struct ModelStateRow {
    ModelStatus::State models;
    // Why the model failed, in words for the person.
    QString failure;

    static ModelStateRow of(const ModelStatus& models, AppLanguage language);
    static QString percentage(double fraction);

    Form::Row draw(const Words& words, bool canDownload) const;
    // Carries out a press in the row, `load` included. False if the act belongs elsewhere.
    static bool act(const Act& act, ModelStatus& models, const std::function<void()>& load);
};

} // namespace orvane
