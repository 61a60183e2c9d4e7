// Orvane's icon beside the clock, with its menu. Where the desktop has no place for it there is none, and the chat stays
// reachable by its key.
#pragma once

#include "foundation/LanguageMode.h"
#include "safety/AirGap.h"

#include <QMenu>
#include <QSystemTrayIcon>

namespace orvane {

class MenuBarExtraController {
public:
    struct Actions {
        std::function<void()> onOpenChat;
        std::function<void()> onToggleGestures;
        std::function<void()> onQuit;
    };

    MenuBarExtraController(LanguageMode& language, AirGap& airGap, Actions actions);

    // Named in the menu. It works everywhere, without the menu's help.
    void setChatKey(const QKeySequence& key);
    void setGesturesActive(bool active) { m_gestures->setChecked(active); }
    void hide() { m_item.hide(); }

private:
    void write();

    LanguageMode& m_language;
    QMenu m_menu;
    // They live as long as the menu: a click reaches the entry that the person saw.
    QAction* const m_openChat;
    QAction* const m_gestures;
    QAction* const m_sealed;
    QAction* const m_quit;
    QSystemTrayIcon m_item;
    Subscription m_languageChanges, m_networkChanges;
};

} // namespace orvane
