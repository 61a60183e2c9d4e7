/*
 * Draws the general settings and carries out what the person does there. form() gathers a State
 * from the kernel, the settings and the login item, and draw() turns it into sections without
 * touching any service. act() goes the opposite way: it finds the thing meant by the key and item
 * that draw() gave the row, so both sides must build these alike. A failure to change the login
 * item is kept in m_loginError, from where the next form() shows it.
 */
#include "ui/settings/GeneralSettingsPane.h"

#include "base/Text.h"
#include "foundation/LocalTime.h"
#include "foundation/UserFacingError.h"
#include "screen/BadgeWatch.h"

#include <set>

namespace orvane {

using Key = L10n::Key;
using Option = Form::Choice::Option;

namespace {

// Identifies an alias by all its parts, both when its row is drawn and when act() looks for it.
// The line breaks keep "ab" and "c" apart from "a" and "bc".
QString rowId(const PeopleBook::Alias& alias) { return alias.said + '\n' + alias.name + '\n' + alias.place; }

// A trash button comes back to act() as stPeople with the row's item. An empty book shows a note
// instead of rows.
Form::Section people(const std::vector<PeopleBook::Alias>& aliases, const Words& words) {
    Form::Section section{.header = words(Key::stPeople), .footer = words(Key::stPeopleFooter)};
    if (aliases.empty()) section.rows = {Words::note(words(Key::stPeopleEmpty))};
    for (const auto& alias : aliases) {
        section.rows.push_back({.item = rowId(alias),
                                .title = words(Key::stPeopleAlias, {alias.said, alias.name}),
                                .detail = alias.place,
                                .buttons = {words.trash(Key::stPeople, Key::axDelete)}});
    }
    // Forgetting all is offered only when there is something to forget. Marking it destructive
    // makes FormModel::press() ignore the second click of a double click.
    if (!aliases.empty()) {
        auto forgetAll = words.button(Key::stPeopleForgetAll);
        forgetAll.destructive = true;
        section.rows.push_back(words.buttons({forgetAll}));
    }
    return section;
}

// The routine's name serves as its id, and act() removes by that name. The steps "a" and "b" are
// shown as "a → b".
Form::Section routines(const std::vector<RoutineBook::Routine>& routines, const Words& words) {
    Form::Section section{.header = words(Key::stRoutines), .footer = words(Key::stRoutinesFooter)};
    if (routines.empty()) section.rows = {Words::note(words(Key::stRoutinesEmpty))};
    for (const auto& routine : routines) {
        section.rows.push_back({.item = routine.name,
                                .title = routine.name,
                                .detail = Text::joined(routine.steps, " → "),
                                .buttons = {words.trash(Key::stRoutines, Key::axDelete)}});
    }
    return section;
}

// The current time comes from the State and not from a clock read here, so the same State is drawn
// the same way.
Form::Section alarms(const GeneralSettingsPane::State& now, const Words& words) {
    Form::Section section{.header = words(Key::stAlarms), .footer = words(Key::stAlarmsFooter)};
    if (now.alarms.empty()) section.rows = {Words::note(words(Key::stAlarmsEmpty))};
    for (const auto& alarm : now.alarms) {
        section.rows.push_back({.item = AlarmClock::idText(alarm),
                                .title = LocalTime::spoken(alarm.at, now.localNow, words.language),
                                .detail = alarm.label,
                                .buttons = {words.trash(Key::stAlarms, Key::axDelete)}});
    }
    return section;
}

Form::Section login(const GeneralSettingsPane::State& now, const Words& words) {
    using Status = LoginItem::Status;
    // Waiting for approval counts as on, since the person has already switched it on; the footer
    // then says what is still missing.
    bool on = now.login == Status::on || now.login == Status::needsApproval;
    Form::Section section{.rows = {words.toggle(Key::stOpenAtLogin, on)}};
    // Approval goes before an earlier error: if both are present, the error text is not shown.
    if (now.login == Status::needsApproval) {
        section.footer = words(Key::stOpenAtLoginApproval);
    } else if (!now.loginError.isEmpty()) {
        section.footer = words(Key::stOpenAtLoginFailed, {now.loginError});
    }
    return section;
}

Form::Section orb(const GeneralSettingsPane::Orb& orb, const Words& words) {
    Form::Section section{.header = words(Key::stAppearanceHeader), .footer = words(Key::stOrbFooter)};
    section.rows.push_back(words.row(Key::stOrb, Form::Choice{rawValue(orb.mode),
                                                              {{"always", words(Key::orbModeAlways)},
                                                               {"autoHide", words(Key::orbModeAutoHide)},
                                                               {"never", words(Key::orbModeNever)}}}));
    // The delay matters only when the orb hides by itself, so the other modes leave this row out.
    if (orb.mode == OrbMode::autoHide) {
        Form::Choice after{.chosen = QString::number(orb.idleSeconds)};
        // The set sorts the stored delay in among the usual ones and drops a duplicate: 20 gives
        // 10, 20, 30, 60, while 45 gives 10, 20, 30, 45, 60. So the chosen value is always among
        // the options.
        for (double seconds : std::set<double>{orb.idleSeconds, 10, 20, 30, 60}) {
            after.options.push_back(
                {QString::number(seconds), words(Key::orbSecondsFormat, {qint64(seconds)})});
        }
        section.rows.push_back(words.row(Key::stOrbHideAfter, after));
    }
    section.rows.push_back({.title = words(Key::stOrbResetPosition),
                            .buttons = {{.key = Key::stOrbResetPosition, .text = words(Key::stReset)}}});
    return section;
}

} // namespace

// Depends on its arguments alone. The ids of the language options are raw values, which act()
// reads back with appLanguage().
Form GeneralSettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form::Choice languages{.chosen = rawValue(language)};
    for (auto one : {AppLanguage::en, AppLanguage::vi})
        languages.options.push_back({rawValue(one), displayName(one)});

    Form form{.sections = {
                  {.rows = {words.row(Key::stLanguage, languages)}, .footer = words(Key::stLanguageFooter)},
                  now.signature.draw(words),
                  people(now.aliases, words),
                  routines(now.routines, words),
                  alarms(now, words),
                  {.rows = {words.toggle(Key::stNotifyBadges, now.tellsOfMessages)},
                   .footer = words(Key::stNotifyBadgesFooter)},
                  login(now, words)}};
    if (now.orb) form.sections.push_back(orb(*now.orb, words));
    return form;
}

GeneralSettingsPane::Orb GeneralSettingsPane::storedOrb(const Settings& settings) {
    return {.mode = storedOrbMode(settings), .idleSeconds = orbIdleSeconds(settings)};
}

GeneralSettingsPane::GeneralSettingsPane(Services services)
    : m_services(std::move(services)), m_kernel(m_services.kernel), m_settings(m_services.settings) {
    // These are the sources form() reads that can be followed here; the clock and the login status
    // are asked anew for each form.
    follow(m_settings);
    follow(*m_services.signature.isUnknown);
    follow(m_kernel.people().aliases());
    follow(m_kernel.routines().routines());
    follow(m_kernel.alarms().alarms());
}

Form GeneralSettingsPane::form() const {
    State now{.signature = Signature::stored(m_services.signature),
              .aliases = m_kernel.people().aliases().get(),
              .routines = m_kernel.routines().routines().get(),
              .alarms = m_kernel.alarms().alarms().get(),
              .localNow = m_services.clock.localNow(),
              .tellsOfMessages = m_settings.boolean(BadgeWatch::setting).value_or(false),
              .login = m_services.loginItem.status(),
              .loginError = m_loginError,
              .orb = {}};
    // Without a listener the orb stays empty and draw() leaves out its section, so its acts, which
    // need the callback, are not offered.
    if (m_services.onOrbChanged) now.orb = storedOrb(m_settings);
    return draw(now, language());
}

// The signature gets each act first and returns true if it was its own. Keys that belong to
// nothing here are ignored.
void GeneralSettingsPane::act(const Act& act) {
    if (Signature::act(act, m_services.signature)) return;
    switch (act.key) {
    case Key::stLanguage:
        // A text that is no known language keeps the present one.
        return m_kernel.languageMode().set(appLanguage(act.text()).value_or(language()));
    case Key::stPeople: {
        // The list is held in a local because chosen points into it. If the alias has gone since
        // the form was drawn, nothing is forgotten.
        const auto aliases = m_kernel.people().aliases().get();
        auto chosen = std::ranges::find(aliases, act.item, rowId);
        if (chosen != aliases.end()) m_kernel.people().forget(*chosen);
        return;
    }
    case Key::stPeopleForgetAll:
        return m_kernel.people().forgetAll();
    case Key::stRoutines:
        return m_kernel.routines().remove(act.item);
    case Key::stAlarms: {
        auto& alarms = m_kernel.alarms();
        // Only the id is filled in, the same idText() that the row carries as its item.
        return alarms.cancel(alarms.matching({.id = act.item, .at = {}, .label = {}}));
    }
    case Key::stNotifyBadges:
        return m_settings.set(BadgeWatch::setting, act.on());
    case Key::stOpenAtLogin:
        return setOpenAtLogin(act.on());
    case Key::stOrb:
        return setOrb(OrbSetting::mode, act.text());
    case Key::stOrbHideAfter:
        // Reads back the number that orb() wrote as the option's id: "45" becomes 45.
        return setOrb(OrbSetting::idleSeconds, act.text().toDouble());
    case Key::stOrbResetPosition:
        // The empty value removes the stored centre instead of writing a new one.
        return setOrb(OrbSetting::centre, {});
    default:
        return;
    }
}

// Success clears an earlier message. An Error is not passed on but kept as text, in the language
// in use when it happened.
void GeneralSettingsPane::setOpenAtLogin(bool on) {
    try {
        m_services.loginItem.set(on);
        m_loginError.clear();
    } catch (const Error&) {
        // The current exception exists only inside the handler, so the message must be made here.
        m_loginError = UserFacingError::message(std::current_exception(), language());
    }
}

// Stores a value, or removes the key if there is none. The callback comes last, so that it finds
// the settings already changed, and it must be set.
void GeneralSettingsPane::setOrb(const QString& key, std::optional<JsonValue> value) {
    if (value) {
        m_settings.set(key, *value);
    } else {
        m_settings.remove(key);
    }
    m_services.onOrbChanged();
}

} // namespace orvane
