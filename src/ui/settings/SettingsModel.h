// The settings as their window shows them: the list of panes, and the form of the current one.
#pragma once

#include "ui/settings/PaneForm.h"
#include "ui/settings/Reports.h"
#include "ui/settings/SettingsPane.h"
#include "ui/settings/SettingsServices.h"

namespace orvane {

class SettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("")
    // Each has "title", "glyph" and "tint".
    Q_PROPERTY(QVariantList panes READ panes NOTIFY changed)
    Q_PROPERTY(int current READ current NOTIFY changed)
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(QString version READ version CONSTANT)
    Q_PROPERTY(orvane::FormModel* form READ form CONSTANT)
    // Why the person's last action failed.
    Q_PROPERTY(QString failure READ failure NOTIFY changed)

public:
    SettingsModel(SettingsServices services, SettingsPane pane);

    // The panes whose services exist.
    static std::vector<SettingsPane> available(const SettingsServices& services);

    void show(SettingsPane pane);
    SettingsPane pane() const { return m_pane; }
    Q_INVOKABLE void select(int index) { show(m_available.at(size_t(index))); }
    void act(const Act& act) { m_shown.act(act); }

    QVariantList panes() const { return list(m_available, language()); }
    static QVariantList list(const std::vector<SettingsPane>& panes, AppLanguage language);
    int current() const;
    QString title() const { return orvane::title(m_pane, language()); }
    QString version() const;
    FormModel* form() { return &m_shown.form(); }
    const QString& failure() const { return m_shown.failure(); }

Q_SIGNALS:
    void changed();

private:
    std::unique_ptr<Pane> make(SettingsPane pane) const;
    Reports::Services reports() const;
    AppLanguage language() const { return m_services.core.kernel->languageMode().language(); }

    SettingsServices m_services;
    std::vector<SettingsPane> m_available;
    SettingsPane m_pane;
    PaneForm m_shown;
};

} // namespace orvane
