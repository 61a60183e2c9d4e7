/*
 * Builds the tray menu once, with its entries hidden, and gives them their actions afterwards. The
 * constructor offers the entries it has actions for; the others appear when a caller passes an
 * action to offer or offerSwitch, which both go through enable. Check marks follow the observed
 * state, and write sets the titles again when the language changes.
 */
#include "app/MenuBarExtraController.h"

#include "ui/settings/KeyNames.h"
#include "ui/theme/OrvaneIcon.h"

namespace orvane {

using Key = L10n::Key;

// The entries in their order, with a separator between the groups.
static const std::vector<std::vector<Key>> groups = {
    {Key::menuOpenChat, Key::menuSettings, Key::menuShowOrb, Key::menuSleepOrb},
    {Key::menuToggleMicMute, Key::menuToggleSealed, Key::menuTogglePhantom, Key::menuCameraPreview,
     Key::menuHandWindow},
    {Key::menuQuit}};

MenuBarExtraController::MenuBarExtraController(LanguageMode& language, AirGap& airGap, Actions actions)
    : m_language(language), m_item(OrvaneIcon::mark()) {
    for (const auto& group : groups) {
        // No entry exists yet at the first group, so a separator comes only before the later ones.
        if (!m_entries.empty()) m_menu.addSeparator();
        for (Key title : group) {
            m_entries[title] = m_menu.addAction("");
            m_entries[title]->setVisible(false);
        }
    }
    write();
    offer(Key::menuOpenChat, actions.onOpenChat);
    offer(Key::menuSettings, actions.onOpenSettings);
    // The menu only shows this key. OrvaneApp handles it in every window.
    m_entries[Key::menuSettings]->setShortcut(Qt::CTRL | Qt::Key_Comma);
    auto* sealed = enable(Key::menuToggleSealed, [&airGap](bool sealed) {
        airGap.set(sealed ? AirGap::Mode::sealed : AirGap::Mode::open);
    });
    sealed->setCheckable(true);
    sealed->setChecked(airGap.isSealed());
    offer(Key::menuQuit, actions.onQuit);

    m_subscriptions.push_back(language.observe([this](auto&) { write(); }));
    m_subscriptions.push_back(
        airGap.observe([sealed](NetworkState now) { sealed->setChecked(now == NetworkState::sealed); }));
    m_item.setContextMenu(&m_menu);
    // The handler copies actions, because the parameter is gone when the first click comes.
    QObject::connect(&m_item, &QSystemTrayIcon::activated, &m_item,
                     [actions](QSystemTrayIcon::ActivationReason reason) {
                         if (reason == QSystemTrayIcon::Trigger) actions.onOpenChat();
                     });
    m_item.show();
}

QAction* MenuBarExtraController::enable(Key title, std::function<void(bool)> act) {
    // A title that is missing from groups makes at throw. A second call for the same title adds
    // another action and keeps the first.
    auto* entry = m_entries.at(title);
    QObject::connect(entry, &QAction::triggered, &m_menu, std::move(act));
    entry->setVisible(true);
    return entry;
}

void MenuBarExtraController::offer(Key title, std::function<void()> act) {
    enable(title, [act = std::move(act)](bool) { act(); });
}

// Qt toggles the mark before it emits triggered, then runs the handlers in the order of their
// connection: set acts first, and the second handler reads the state that resulted. The handlers
// hold state by reference, so it must outlive the menu.
void MenuBarExtraController::offerSwitch(Key title, const Observable<bool>& state,
                                         std::function<void(bool)> set) {
    auto* entry = enable(title, std::move(set));
    entry->setCheckable(true);
    entry->setChecked(state.get());
    // A click toggles the check mark even if the state stays the same.
    QObject::connect(entry, &QAction::triggered, &m_menu,
                     [entry, &state] { entry->setChecked(state.get()); });
    m_subscriptions.push_back(state.observe([entry](bool on) { entry->setChecked(on); }));
}

void MenuBarExtraController::write() {
    // Hidden entries get their titles too, so enable only has to show them.
    for (auto [title, entry] : m_entries) entry->setText(L10n::text(title, m_language.language()));
}

void MenuBarExtraController::setChatKey(const std::optional<QKeyCombination>& key) {
    m_entries.at(Key::menuOpenChat)->setShortcut(key ? QKeySequence(*key) : QKeySequence());
    m_item.setToolTip(key ? "Orvane (" + KeyNames::of(key) + ")" : "Orvane");
}

} // namespace orvane
