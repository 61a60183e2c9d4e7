// The everyday choices, and what Orvane keeps about people, routines and alarms.
#pragma once

#include "kernel/OrvaneKernel.h"
#include "platform/LoginItem.h"
#include "ui/orb/OrbMode.h"
#include "ui/settings/Pane.h"
#include "ui/settings/Signature.h"

namespace orvane {

// The pane splits drawing from reading: draw() works on a plain State, and form() fills that State
// from the services.
class GeneralSettingsPane : public Pane {
public:
    // The initial values hold for an Orb made without settings; storedOrb() sets both fields.
    struct Orb {
        OrbMode mode = OrbMode::autoHide;
        double idleSeconds = 20;
        bool operator==(const Orb&) const = default;
    };
    // Everything draw() shows apart from the language. An empty orb leaves its section out, and
    // loginError is empty unless the last attempt failed.
    struct State {
        Signature signature;
        std::vector<PeopleBook::Alias> aliases;
        std::vector<RoutineBook::Routine> routines;
        std::vector<AlarmClock::Alarm> alarms;
        QDateTime localNow;
        bool tellsOfMessages = false;
        LoginItem::Status login = LoginItem::Status::off;
        QString loginError;
        std::optional<Orb> orb;
    };
    static Form draw(const State& now, AppLanguage language);
    static Orb storedOrb(const Settings& settings);

    // The references are not owned, so what they refer to must outlive the pane.
    struct Services {
        OrvaneKernel& kernel;
        Settings& settings;
        const Clock& clock;
        LoginItem& loginItem;
        Signature::Services signature;
        // The settings of the orb have changed. Without this function they are not shown.
        std::function<void()> onOrbChanged;
    };
    explicit GeneralSettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    void setOpenAtLogin(bool on);
    void setOrb(const QString& key, std::optional<JsonValue> value);
    AppLanguage language() const { return m_kernel.languageMode().language(); }

    // Declared before the two references below, which are bound through it: members are
    // initialised in the order of declaration.
    const Services m_services;
    OrvaneKernel& m_kernel;
    Settings& m_settings;
    QString m_loginError;
};

} // namespace orvane
