// What stands in the windows of other apps, element by element: read, pressed and written without bringing the
// app to the front. Elements vanish at any time, so every answer may be "nothing" or "no"; none takes longer
// than a fraction of a second for each question, however busy the app is. Main thread.
//
//     for (const auto& window : co_await accessibility.windows(app.pid)) {
//         auto tree = co_await accessibility.tree(window, {}, scope.stop);
//         for (const auto& element : tree.elements) print(element.role, element.label());
//     }
//
// Whether it works at all is a question for Permissions: SystemPermission::accessibility.
#pragma once

#include "base/Clock.h"
#include "platform/ElementTree.h"

namespace orvane {

class Accessibility {
public:
    virtual ~Accessibility() = default;

    // Asks all apps to describe their windows from now on. Some only do so when they are started afterwards:
    // call it early. Costs nothing when it was done.
    virtual void switchOn() = 0;

    // The windows and dialogs of an app, the one that it works in first. Empty for an app that tells nothing.
    virtual Task<std::vector<ElementHandle>> windows(int pid) = 0;
    // The element of the app that has the keyboard, or would have it with the app in front; the window itself
    // when nothing in it has.
    virtual Task<std::optional<ElementHandle>> focused(int pid) = 0;
    // The address of the web page that the window shows.
    virtual Task<std::optional<QUrl>> page(ElementHandle window) = 0;

    // An element and all that stands in it. What nobody can see, such as closed menus, is left out; what only
    // needs scrolling is there.
    virtual Task<ElementTree> tree(ElementHandle root, ElementTree::Limits limits, std::stop_token stop) = 0;

    // As it is now; nothing once it has gone.
    virtual Task<std::optional<ElementFacts>> read(ElementHandle element) = 0;
    virtual Task<std::optional<ElementHandle>> parent(ElementHandle element) = 0;

    // What a closed list offers to choose from; empty for what is none, or does not tell.
    struct Choice {
        QString name;
        ElementHandle entry;
        bool isChosen = false;
    };
    virtual Task<std::vector<Choice>> choices(ElementHandle list) = 0;

    // Each says whether the app took it, which does not prove that anything changed: look again. Nothing is
    // done once `stop` has come.
    //
    // Also true when the app did not answer in time: a press that opens a dialog is often answered when that is
    // closed, and must not be repeated.
    virtual Task<bool> press(ElementHandle element, std::stop_token stop) = 0;
    // Puts the keyboard there, as far as the app allows it in the background.
    virtual Task<bool> focus(ElementHandle element, std::stop_token stop) = 0;
    // Replaces the whole text of a field.
    virtual Task<bool> setText(ElementHandle field, QString text, std::stop_token stop) = 0;
    // Replaces what is selected in a field, or puts the text where the caret stands.
    virtual Task<bool> insertText(ElementHandle field, QString text, std::stop_token stop) = 0;
};

} // namespace orvane
