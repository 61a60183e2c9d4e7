// Asks the person which of several files or people they mean, in a window that stands while a question does. Main thread.
//
//     ChooserWindow people(kernel.personChoice(), std::make_unique<PersonChooserModel>(clock),
//                          "choosers/PersonChooserView", core, engine);
#pragma once

#include "request/Choice.h"
#include "shell/OrvaneCore.h"
#include "ui/choosers/ChooserModel.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class ChooserWindow {
public:
    template <class Candidate, class Model>
    ChooserWindow(Choice<Candidate>& choice, std::unique_ptr<Model> model, QString view, OrvaneCore& core,
                  QQmlEngine& engine)
        : m_model(std::move(model)), m_view(std::move(view)), m_core(core), m_engine(engine) {
        auto& chooser = static_cast<Model&>(*m_model);
        chooser.onChoose = [&choice](const QUuid& id, const Candidate& chosen) { choice.choose(id, chosen); };
        chooser.onCancel = [&choice](const QUuid& id) { choice.decline(id); };
        choice.present = [this, &chooser](const auto& question) {
            chooser.show(question, m_core.kernel->languageMode().language());
            present();
        };
        choice.dismiss = [this](const QUuid& id) { dismiss(id); };
        // Without a window there is nobody to ask.
        m_asking = Subscription([&choice] { choice.present = nullptr, choice.dismiss = nullptr; });
    }

private:
    void present();
    void dismiss(const QUuid& question);

    std::unique_ptr<ChooserModel> m_model;
    const QString m_view;
    OrvaneCore& m_core;
    QQmlEngine& m_engine;
    std::unique_ptr<KeyablePanel> m_panel;
    Subscription m_asking;
};

} // namespace orvane
