// Asks which person was meant.
//
//     chooser.onChoose = [&](auto& id, auto& candidate) { choice.choose(id, candidate); };
//     chooser.show(question, AppLanguage::vi);
#pragma once

#include "people/PersonChoice.h"
#include "ui/choosers/ChooserModel.h"

namespace orvane {

class PersonChooserModel : public ChooserModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

public:
    explicit PersonChooserModel(Clock& clock) : ChooserModel(clock) {}

    std::function<void(const QUuid& question, const PersonCandidate& candidate)> onChoose;

    // Each candidate has a "name", its "initials", and a "detail" if the conversation with that person is open.
    void show(const PersonChoice::Question& question, AppLanguage language);
};

} // namespace orvane
