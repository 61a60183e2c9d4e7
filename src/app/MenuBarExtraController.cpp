#include "app/MenuBarExtraController.h"

#include "foundation/L10n.h"
#include "ui/theme/OrvaneIcon.h"

namespace orvane {

MenuBarExtraController::MenuBarExtraController(LanguageMode& language, AirGap& airGap, Actions actions)
    : m_language(language),
      m_openChat(m_menu.addAction(QString())),
      m_gestures(m_menu.addAction(QString())),
      m_sealed((m_menu.addSeparator(), m_menu.addAction(QString()))),
      m_quit((m_menu.addSeparator(), m_menu.addAction(QString()))),
      m_item(OrvaneIcon::mark()),
      m_languageChanges(language.observe([this](auto&) { write(); })),
      m_networkChanges(
          airGap.observe([this](NetworkState now) { m_sealed->setChecked(now == NetworkState::sealed); })) {
    write();
    m_sealed->setCheckable(true);
    m_sealed->setChecked(airGap.isSealed());
    QObject::connect(m_openChat, &QAction::triggered, &m_menu, [actions] { actions.onOpenChat(); });
    m_gestures->setCheckable(true);
    QObject::connect(m_gestures, &QAction::triggered, &m_menu, [actions] { actions.onToggleGestures(); });
    QObject::connect(m_sealed, &QAction::triggered, &m_menu, [&airGap](bool sealed) {
        airGap.set(sealed ? AirGap::Mode::sealed : AirGap::Mode::open);
    });
    QObject::connect(m_quit, &QAction::triggered, &m_menu, [actions] { actions.onQuit(); });
    m_item.setContextMenu(&m_menu);
    QObject::connect(&m_item, &QSystemTrayIcon::activated, &m_item,
                     [actions](QSystemTrayIcon::ActivationReason reason) {
                         if (reason == QSystemTrayIcon::Trigger) actions.onOpenChat();
                     });
    m_item.show();
}

void MenuBarExtraController::write() {
    auto text = [this](L10n::Key key) { return L10n::text(key, m_language.language()); };
    m_openChat->setText(text(L10n::Key::menuOpenChat));
    m_gestures->setText(text(L10n::Key::menuTogglePhantom));
    m_sealed->setText(text(L10n::Key::menuToggleSealed));
    m_quit->setText(text(L10n::Key::menuQuit));
}

void MenuBarExtraController::setChatKey(const QKeySequence& key) {
    m_openChat->setShortcut(key);
    auto name = key.toString(QKeySequence::NativeText);
    m_item.setToolTip(name.isEmpty() ? "Orvane" : "Orvane (" + name + ")");
}

} // namespace orvane
