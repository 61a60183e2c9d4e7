// Reads, presses and writes elements in the windows of other apps without bringing the app to the front. Elements vanish at
// any time, so every answer may be "nothing" or "no". Each question takes a fraction of a second at most, however busy the
// app is. Main thread.
//
//     for (const auto& window : co_await accessibility.windows(app.pid)) {
//         auto tree = co_await accessibility.tree(window, {}, scope.stop);
//         for (const auto& element : tree.elements) print(element.role, element.label());
//     }
//
// SystemPermission::accessibility tells whether it works at all.
#pragma once

#include "base/Clock.h"
#include "platform/ElementTree.h"

namespace orvane {

class Accessibility {
public:
    virtual ~Accessibility() = default;

    // Asks all apps to describe their windows from now on. Call it early: some apps only do so when they start afterwards. A
    // second call costs nothing.
    virtual void switchOn() = 0;

    // The windows and dialogs of an app, its active one first. Empty for an app that describes none.
    virtual Task<std::vector<ElementHandle>> windows(int pid) = 0;
    // Which one of the Windows (its id) an app's window is: several while that is unclear, the likeliest first. Nothing once it
    // has closed. Certain while it has the keyboard, because the app tells which window does.
    virtual Task<std::vector<quint64>> windowIds(ElementHandle window) = 0;
    // The app's element with the keyboard focus, or that would get it with the app in front; the window itself if no element
    // has it.
    virtual Task<std::optional<ElementHandle>> focused(int pid) = 0;
    // The address of the web page that the window shows.
    virtual Task<std::optional<QUrl>> page(ElementHandle window) = 0;

    // An element and everything inside it, without invisible parts such as closed menus. Parts that are scrolled out of view
    // are included.
    virtual Task<ElementTree> tree(ElementHandle root, ElementTree::Limits limits, std::stop_token stop) = 0;

    // The current facts; nothing once the element has gone.
    virtual Task<std::optional<ElementFacts>> read(ElementHandle element) = 0;
    virtual Task<std::optional<ElementHandle>> parent(ElementHandle element) = 0;

    // The entries of a closed list; empty when the element is no list or does not tell.
    struct Choice {
        QString name;
        ElementHandle entry;
        bool isChosen = false;
    };
    virtual Task<std::vector<Choice>> choices(ElementHandle list) = 0;

    // Each returns whether the app accepted the action, which does not prove that anything changed: look again. Nothing is
    // done after a stop.
    //
    // Also true when the app did not answer in time: a press that opens a dialog is often answered only when the dialog
    // closes, and must not be repeated.
    virtual Task<bool> press(ElementHandle element, std::stop_token stop) = 0;
    // Gives the element the keyboard focus, as far as the app allows it in the background.
    virtual Task<bool> focus(ElementHandle element, std::stop_token stop) = 0;
    // Replaces the whole text of a field.
    virtual Task<bool> setText(ElementHandle field, QString text, std::stop_token stop) = 0;
    // Replaces the selection in a field, or inserts at the caret.
    virtual Task<bool> insertText(ElementHandle field, QString text, std::stop_token stop) = 0;
};

} // namespace orvane
