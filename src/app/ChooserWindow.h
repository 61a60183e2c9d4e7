// Asks which of several files or people the person means. Its window stays open as long as a question does. Main thread.
//
//     ChooserWindow people(kernel.personChoice(), std::make_unique<PersonChooserModel>(clock),
//                          {"choosers/PersonChooserView", L10n::Key::choosePersonTitle}, core, engine, island);
#pragma once

#include "request/Choice.h"
#include "shell/OrvaneCore.h"
#include "ui/choosers/ChooserModel.h"
#include "ui/island/IslandModel.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class ChooserWindow {
public:
    struct Look {
        QString view;
        L10n::Key title;
    };

    template <class Candidate, class Model>
    ChooserWindow(Choice<Candidate>& choice, std::unique_ptr<Model> model, Look look, OrvaneCore& core,
                  QQmlEngine& engine, IslandModel& island)
        : m_model(std::move(model)),
          m_look(std::move(look)),
          m_core(core),
          m_engine(engine),
          m_island(island) {
        auto& chooser = static_cast<Model&>(*m_model);
        chooser.onChoose = [&choice](const QUuid& id, const Candidate& chosen) { choice.choose(id, chosen); };
        chooser.onCancel = [&choice](const QUuid& id) { choice.decline(id); };
        choice.present = [this, &chooser](const auto& question) {
            chooser.show(question, m_core.kernel->languageMode().language());
            present();
        };
        choice.dismiss = [this](const QUuid& id) { dismiss(id); };
        // Without this window there is nothing to ask with.
        m_asking = Subscription([&choice] { choice.present = nullptr, choice.dismiss = nullptr; });
    }

private:
    void present();
    void dismiss(const QUuid& question);

    std::unique_ptr<ChooserModel> m_model;
    const Look m_look;
    OrvaneCore& m_core;
    QQmlEngine& m_engine;
    IslandModel& m_island;
    std::unique_ptr<KeyablePanel> m_panel;
    Subscription m_asking, m_question;
};

} // namespace orvane
