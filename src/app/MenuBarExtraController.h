// Orvane's icon beside the clock, with its menu. Where the desktop has no place for it there is none, and the chat stays
// reachable by its key.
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

    // Named in the menu. It works everywhere, without the menu's help.
    void setChatKey(const std::optional<QKeyCombination>& key);
    // One of the menu's entries can do something from now on; until then it is not shown.
    void offer(L10n::Key title, std::function<void()> act);
    // An entry with a check mark, which follows the state however that changes.
    void offerSwitch(L10n::Key title, const Observable<bool>& state, std::function<void(bool)> set);
    void hide() { m_item.hide(); }

private:
    // It lives as long as the menu: a click reaches the entry that the person saw.
    QAction* enable(L10n::Key title, std::function<void(bool)> act);
    void write();

    LanguageMode& m_language;
    QMenu m_menu;
    std::map<L10n::Key, QAction*> m_entries;
    QSystemTrayIcon m_item;
    std::vector<Subscription> m_subscriptions;
};

} // namespace orvane
