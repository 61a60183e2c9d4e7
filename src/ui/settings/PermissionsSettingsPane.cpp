/*
 * Shows which permissions Orvane has and lets the person grant the others. One list holds the
 * system permissions, access to the browser's tabs and the keychain, and act() tells them apart by
 * the key of the pressed button. The system permissions and the vault report their own changes.
 * The browser is instead looked up again every three seconds by lookAgain(), whose answers arrive
 * through await(). draw() works from a State alone.
 */
#include "ui/settings/PermissionsSettingsPane.h"

namespace orvane {

using Key = L10n::Key;
using Tone = Form::Tone;

namespace {

struct Look {
    const char* icon;
    Key title;
    Key why;
    // How the person can get a permission that the desktop lacks.
    Key remedy;
};

// Gives each permission its icon and texts. Some share a remedy, such as screen recording and
// input monitoring; a permission without a case of its own gets the calendar texts.
Look look(SystemPermission permission) {
    switch (permission) {
    case SystemPermission::accessibility:
        return {"accessibility", Key::stPermAccessibility, Key::stPermAccessibilityWhy,
                Key::stPermAccessibilityRemedy};
    case SystemPermission::microphone:
        return {"mic.fill", Key::stPermMicrophone, Key::stPermMicrophoneWhy, Key::stPermMicrophoneRemedy};
    case SystemPermission::camera:
        return {"video.fill", Key::stPermCamera, Key::stPermCameraWhy, Key::stPermCameraRemedy};
    case SystemPermission::screenRecording:
        return {"rectangle.dashed.badge.record", Key::stPermScreen, Key::stPermScreenWhy,
                Key::stPermDisplayRemedy};
    case SystemPermission::inputMonitoring:
        return {"keyboard.fill", Key::stPermInput, Key::stPermInputWhy, Key::stPermDisplayRemedy};
    case SystemPermission::contacts:
        return {"person.crop.circle.fill", Key::stPermContacts, Key::stPermContactsWhy,
                Key::stPermRecordsRemedy};
    case SystemPermission::reminders:
        return {"checklist", Key::stPermReminders, Key::stPermRemindersWhy, Key::stPermRecordsRemedy};
    default:
        return {"calendar", Key::stPermCalendars, Key::stPermCalendarsWhy, Key::stPermRecordsRemedy};
    }
}

Form::Row automation(const PermissionsSettingsPane::State& now, const Words& words) {
    using Access = BrowserTabs::Access;
    Form::Row row{.icon = "gearshape.2.fill",
                  .title = words(Key::stPermAutomation, {now.browser}),
                  .badge = words(Key::stOptional),
                  .detail = words(Key::stPermAutomationWhy)};
    // Granted access, or access that begins with the next start, leaves nothing to press. After a
    // refusal the button stays next to the status, so the person can ask again.
    if (now.tabs == Access::granted) {
        row.statuses = {{words(Key::stGranted), Tone::good}};
    } else if (now.tabs == Access::fromNextStart) {
        row.statuses = {{words(Key::tabsFromNextStart), Tone::attention}};
    } else {
        if (now.tabs == Access::denied) row.statuses = {{words(Key::stepFailed), Tone::attention}};
        row.buttons = {{.key = Key::stPermAutomation, .text = words(Key::stAllow), .prominent = true}};
    }
    return row;
}

Form::Row keychain(const SecretVault::Status& vault, const Words& words) {
    using State = SecretVault::State;
    Form::Row row{.icon = "key.fill", .title = words(Key::stKeychain), .detail = words(Key::stKeychainWhy)};
    auto allow = words.button(Key::stAllow), useLocal = words.button(Key::stKeychainUseLocal);
    // Only an open vault that uses the keychain counts as granted; an open local file is marked
    // for attention. While permission is needed both ways are offered, with the keychain first.
    // After a failure only the local file remains, and its button becomes the prominent one.
    switch (vault.state) {
    case State::closed:
        row.statuses = {{words(Key::stLogChecking)}};
        break;
    case State::open:
        row.statuses = {vault.backend == SecretVault::StorageBackend::keychain
                            ? Form::Status{words(Key::stGranted), Tone::good}
                            : Form::Status{words(Key::stKeychainLocalActive), Tone::attention}};
        break;
    case State::needsPermission:
        allow.prominent = true;
        row.buttons = {allow, useLocal};
        break;
    case State::failed:
        useLocal.prominent = true;
        row.statuses = {{words(Key::stPermMissing), Tone::bad}};
        row.buttons = {useLocal};
        break;
    }
    return row;
}

} // namespace

Form::Row permissionRow(SystemPermission permission, Permissions::Status status, const Words& words) {
    auto [icon, title, why, remedy] = look(permission);
    bool required = isRequired(permission);
    // The raw value in `item` is what permission() reads back to learn which row was pressed.
    Form::Row row{.item = rawValue(permission),
                  .icon = icon,
                  .title = words(title),
                  .badge = words(required ? Key::stRequired : Key::stOptional),
                  .strongBadge = required,
                  .detail = words(why)};
    if (status == Permissions::Status::granted) {
        row.statuses = {{words(Key::stGranted), Tone::good}};
    } else if (status == Permissions::Status::notDetermined) {
        // The rows of all system permissions share this key, although the button says "allow".
        // stAllow itself would reach the vault's branch in PermissionsSettingsPane::act().
        row.buttons = {{.key = Key::stPermissionsFooter, .text = words(Key::stAllow), .prominent = true}};
    } else {
        // The remedy replaces the reason, because the person now needs to know how to get the
        // permission. Only a missing required one is shown as bad.
        row.statuses = {{words(Key::stPermMissing), required ? Tone::bad : Tone::attention}};
        row.detail = words(remedy);
    }
    return row;
}

std::optional<SystemPermission> permission(const Act& act) {
    // Any other key gives nullopt, which lets act() go on to its other branches.
    return act.key == Key::stPermissionsFooter ? systemPermission(act.item) : std::nullopt;
}

Form PermissionsSettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form::Section section{.footer = words(Key::stPermissionsFooter)};
    for (auto [permission, status] : now.permissions)
        section.rows.push_back(permissionRow(permission, status, words));
    // An empty browser name leaves the row out, as there would be nothing to ask about.
    if (!now.browser.isEmpty()) section.rows.push_back(automation(now, words));
    section.rows.push_back(keychain(now.vault, words));
    return {.sections = {section}};
}

// Takes the vault and not the pane, so moving the secrets can finish after the pane is deleted.
static Task<> useLocalFile(SecretVault& vault) { co_await vault.useLocalFileVaultFallback(); }

PermissionsSettingsPane::PermissionsSettingsPane(Services services)
    : m_services(std::move(services)), m_permissions(m_services.computer, m_services.clock) {
    // Without spoken requests there is nothing more to follow; the permissions then work from the
    // platform and the clock alone.
    if (m_services.requests) m_permissions.follow(*m_services.requests);
    follow(m_services.vault);
    follow(m_permissions.statuses());
    // Makes the first lookup and starts the timer that repeats it.
    lookAgain();
}

void PermissionsSettingsPane::findBrowser() {
    // The address serves only to ask which applications open web pages; the first in the list is
    // taken as the person's browser.
    auto browsers = m_services.computer.apps.appsFor(QUrl("https://example.org"));
    m_browser.reset();
    if (browsers.empty()) return;
    App browser{.name = browsers.front().name, .id = browsers.front().id};
    // A running application with the same id replaces the entry built from name and id, so the
    // tabs are asked of the running one.
    for (const auto& app : m_services.computer.apps.running()) {
        if (app.id == browser.id) browser = app;
    }
    // A browser whose tabs cannot be reached leaves m_browser empty, and with it the row
    // disappears.
    if (m_services.computer.browserTabs.knows(browser)) m_browser = browser;
}

Task<> PermissionsSettingsPane::await(Task<BrowserTabs::Access> answer, std::stop_token life) {
    auto access = co_await answer;
    // The answer may take as long as the person does, and the pane may be gone by then. The token
    // is checked before m_tabs is written.
    if (life.stop_requested()) co_return;
    m_tabs = access;
    changed.send();
}

void PermissionsSettingsPane::lookAgain() {
    findBrowser();
    auto& tabs = m_services.computer.browserTabs;
    if (m_browser) spawn(await(tabs.access(*m_browser), life()), "Asking for the browser's tabs");
    // Each call arms the next one, so the pane notices a browser that was started or changed
    // meanwhile.
    m_timer = m_services.clock.after(3s, [this] { lookAgain(); });
}

Form PermissionsSettingsPane::form() const {
    return draw({.permissions = m_permissions.statuses().get(),
                 .browser = m_browser ? m_browser->name : QString(),
                 .tabs = m_tabs,
                 .vault = m_services.vault.status()},
                m_services.language.language());
}

void PermissionsSettingsPane::act(const Act& act) {
    // The order of the branches does not decide anything between permissions and vault, since
    // their keys differ. The browser is checked again because a lookup may have dropped it after
    // the row was drawn.
    if (auto wanted = permission(act)) {
        m_permissions.ask(*wanted);
    } else if (act.key == Key::stPermAutomation && m_browser) {
        auto& tabs = m_services.computer.browserTabs;
        spawn(await(tabs.request(*m_browser), life()), "Asking for the browser's tabs");
    } else if (act.key == Key::stAllow) {
        // The callback is optional; without it the press does nothing.
        if (m_services.onAllowVault) m_services.onAllowVault();
    } else if (act.key == Key::stKeychainUseLocal) {
        spawn(useLocalFile(m_services.vault), "Moving the secrets");
    }
}

} // namespace orvane
