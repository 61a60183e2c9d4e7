#include "app/MenuBarExtraController.h"

#include "ui/theme/OrvaneIcon.h"

namespace orvane {

MenuBarExtraController::MenuBarExtraController(LanguageMode& language, AirGap& airGap, Actions actions)
    : m_language(language),
      m_openChat(add(L10n::Key::menuOpenChat, [actions](bool) { actions.onOpenChat(); })),
      m_item(OrvaneIcon::mark()) {
    add(L10n::Key::menuSettings, [actions](bool) { actions.onOpenSettings(); });
    m_switches = m_menu.addSeparator();
    auto* sealed = add(L10n::Key::menuToggleSealed, [&airGap](bool sealed) {
        airGap.set(sealed ? AirGap::Mode::sealed : AirGap::Mode::open);
    });
    sealed->setCheckable(true);
    sealed->setChecked(airGap.isSealed());
    m_end = m_menu.addSeparator();
    add(L10n::Key::menuQuit, [actions](bool) { actions.onQuit(); });

    m_subscriptions.push_back(language.observe([this](auto&) { write(); }));
    m_subscriptions.push_back(
        airGap.observe([sealed](NetworkState now) { sealed->setChecked(now == NetworkState::sealed); }));
    m_item.setContextMenu(&m_menu);
    QObject::connect(&m_item, &QSystemTrayIcon::activated, &m_item,
                     [actions](QSystemTrayIcon::ActivationReason reason) {
                         if (reason == QSystemTrayIcon::Trigger) actions.onOpenChat();
                     });
    m_item.show();
}

QAction* MenuBarExtraController::add(L10n::Key title, std::function<void(bool)> act, QAction* before) {
    auto* entry = new QAction(L10n::text(title, m_language.language()), &m_menu);
    QObject::connect(entry, &QAction::triggered, &m_menu, std::move(act));
    m_menu.insertAction(before, entry);
    m_entries.push_back({entry, title});
    return entry;
}

void MenuBarExtraController::addEntry(L10n::Key title, Below place, std::function<void()> act) {
    auto pressed = [act = std::move(act)](bool) { act(); };
    add(title, pressed, place == Below::openings ? m_switches : m_end);
}

void MenuBarExtraController::addSwitch(L10n::Key title, const Observable<bool>& state,
                                       std::function<void(bool)> set) {
    auto* entry = add(title, std::move(set), m_end);
    entry->setCheckable(true);
    entry->setChecked(state.get());
    // A click sets its own mark, also where nothing has changed.
    QObject::connect(entry, &QAction::triggered, &m_menu,
                     [entry, &state] { entry->setChecked(state.get()); });
    m_subscriptions.push_back(state.observe([entry](bool on) { entry->setChecked(on); }));
}

void MenuBarExtraController::write() {
    for (auto [entry, title] : m_entries) entry->setText(L10n::text(title, m_language.language()));
}

void MenuBarExtraController::setChatKey(const QKeySequence& key) {
    m_openChat->setShortcut(key);
    auto name = key.toString(QKeySequence::NativeText);
    m_item.setToolTip(name.isEmpty() ? "Orvane" : "Orvane (" + name + ")");
}

} // namespace orvane
