// One pane with its form: the form follows the pane, and what the person does goes back to the pane. Main thread.
#pragma once

#include "foundation/LanguageMode.h"
#include "ui/settings/FormModel.h"
#include "ui/settings/Pane.h"

#include <memory>

namespace orvane {

class PaneForm {
public:
    explicit PaneForm(const LanguageMode& language);

    void show(std::unique_ptr<Pane> pane);
    // Ends the pane. Its last form stays, for a view that is closing.
    void end();
    void act(const Act& act);

    FormModel& form() { return m_form; }
    // Why the person's last action failed.
    const QString& failure() const { return m_failure; }
    // The form and the failure may have changed.
    std::function<void()> onRefreshed;

private:
    void refresh();
    // Refreshes once, however much changes in this turn of the event loop.
    void refreshSoon();

    const LanguageMode& m_language;
    FormModel m_form;
    QString m_failure;
    bool m_isRefreshing = false;
    std::unique_ptr<Pane> m_pane;
    Subscription m_changes, m_languageChanges;
};

} // namespace orvane
