#include "app/MenuBarExtraController.h"

#include "foundation/L10n.h"
#include "ui/theme/OrvaneIcon.h"

namespace orvane {

MenuBarExtraController::MenuBarExtraController(LanguageMode& language, Actions actions)
    : m_actions(std::move(actions)),
      m_item(OrvaneIcon::mark()),
      m_languageChanges(language.observe([this](AppLanguage now) { build(now); })) {
    build(language.language());
    // The sealed mode can change elsewhere.
    QObject::connect(&m_menu, &QMenu::aboutToShow, &m_menu,
                     [this, &language] { build(language.language()); });
    m_item.setToolTip("Orvane");
    m_item.setContextMenu(&m_menu);
    QObject::connect(&m_item, &QSystemTrayIcon::activated, &m_item,
                     [this](QSystemTrayIcon::ActivationReason reason) {
                         if (reason == QSystemTrayIcon::Trigger) m_actions.onOpenChat();
                     });
    m_item.show();
}

void MenuBarExtraController::build(AppLanguage language) {
    m_menu.clear();
    m_menu.addAction(L10n::text(L10n::Key::menuOpenChat, language), m_actions.onOpenChat);
    m_menu.addSeparator();
    auto* sealed =
        m_menu.addAction(L10n::text(L10n::Key::menuToggleSealed, language), m_actions.onToggleSealed);
    sealed->setCheckable(true);
    sealed->setChecked(m_actions.isSealed());
    m_menu.addSeparator();
    m_menu.addAction(L10n::text(L10n::Key::menuQuit, language), m_actions.onQuit);
}

} // namespace orvane
