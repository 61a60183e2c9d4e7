// Orvane's icon in the system tray, with its menu. On a desktop without a tray, the chat still opens by its key.
#pragma once

#include "foundation/L10n.h"
#include "foundation/LanguageMode.h"
#include "safety/AirGap.h"

#include <QMenu>
#include <QSystemTrayIcon>

#include <map>

namespace orvane {

class MenuBarExtraController {
public:
    struct Actions {
        std::function<void()> onOpenChat;
        std::function<void()> onOpenSettings;
        std::function<void()> onQuit;
    };

    MenuBarExtraController(LanguageMode& language, AirGap& airGap, Actions actions);

    // The menu only shows this key, which works everywhere.
    void setChatKey(const std::optional<QKeyCombination>& key);
    // Gives a menu entry its action. Entries without one stay hidden.
    void offer(L10n::Key title, std::function<void()> act);
    // An entry with a check mark that follows the state.
    void offerSwitch(L10n::Key title, const Observable<bool>& state, std::function<void(bool)> set);
    void hide() { m_item.hide(); }

private:
    // Entries live as long as the menu, so that a click reaches the one that the person saw.
    QAction* enable(L10n::Key title, std::function<void(bool)> act);
    void write();

    LanguageMode& m_language;
    QMenu m_menu;
    std::map<L10n::Key, QAction*> m_entries;
    QSystemTrayIcon m_item;
    std::vector<Subscription> m_subscriptions;
};

} // namespace orvane
