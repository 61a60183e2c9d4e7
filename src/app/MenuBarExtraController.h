// Orvane's icon beside the clock, with its menu. Where the desktop has no place for it there is none, and the chat stays
// reachable by its key.
#pragma once

#include "foundation/LanguageMode.h"

#include <QMenu>
#include <QSystemTrayIcon>

namespace orvane {

class MenuBarExtraController {
public:
    struct Actions {
        std::function<void()> onOpenChat;
        std::function<bool()> isSealed;
        std::function<void()> onToggleSealed;
        std::function<void()> onQuit;
    };

    MenuBarExtraController(LanguageMode& language, Actions actions);

    void hide() { m_item.hide(); }

private:
    void build(AppLanguage language);

    Actions m_actions;
    QMenu m_menu;
    QSystemTrayIcon m_item;
    Subscription m_languageChanges;
};

} // namespace orvane
