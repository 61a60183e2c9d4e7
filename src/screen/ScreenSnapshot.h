// One look at the window that the person works in: its elements, numbered in reading order, and the text in which a
// model reads them. It never changes. A number means something only together with the look that gave it.
//
//     auto look = co_await screen.look(scope);
//     if (const auto* element = look->element(12)) co_await element->node.press(scope.stop);
#pragma once

#include "platform/ElementTree.h"
#include "screen/UINode.h"

#include <memory>
#include <span>

namespace orvane {

class ScreenSnapshot {
public:
    struct Element : ElementFacts {
        // Its position in `elements`.
        int index = 0;
        // Absent for the window itself.
        std::optional<int> parent;
        // One past the last element that stands in it.
        int end = 0;
        int depth = 0;
        UINode node;

        // What people and models call it: its label, else what stands in it.
        QString name() const;
        // Takes over what it is now. Which buttons are the window's own only a whole look tells.
        void update(ElementFacts now);
    };

    ScreenSnapshot(QString appName, QString appId, ElementTree tree, Accessibility& port);

    const QString appName;
    const QString appId;
    const QString windowTitle;
    // False when the window held more than one look can read.
    const bool complete;
    // Of a page, as ElementTree has it.
    const int withoutPlace;
    // The window first.
    const std::vector<Element> elements;

    // Nothing for a number that this look did not give.
    const Element* element(int index) const;
    std::optional<int> index(const UINode& node) const;
    // The element itself first; empty for a bad number.
    std::span<const Element> subtree(int index) const;
    // The nearest first, up to the window.
    std::vector<const Element*> ancestors(int index) const;
    bool hasAncestor(int index, Role role) const;
    // One of the entries of a list, a table or a tree.
    bool isListed(int index) const;

    // One of the nearest ancestors can be pressed or typed into.
    bool isInsideControl(const Element& element) const;
    // A small named box without anything of its own to press or read, as pages draw buttons.
    bool isLabelledBox(const Element& element) const;

    // Pressing it may open a menu or a window, which would have the keyboard.
    bool mayOpen(const Element& element) const;

    // The window asks the person to sign in: Orvane reads and types nothing there.
    bool isLoginWall() const;
    bool hasWebContent() const;
    bool looksLikeBrowser() const;
    // A large part of it tells nothing of what it shows: a picture, a drawing, a page that is still loading.
    bool isMostlySilent() const;
    // The host of the web page in which an element stands, in small letters; empty outside a page.
    QString siteOf(int element) const;
    // That of the page which the window shows.
    QString site() const;

    // The part of the screen in which the window shows its page, or the window itself.
    std::optional<QRectF> visibleViewport() const;
    // What the pane around an element shows of it; empty where it was scrolled away.
    QRectF shownPart(const Element& element) const;
    bool isVisibleIn(const std::optional<QRectF>& viewport, const Element& element) const;

    // What the model reads. Everything that another app wrote stands in one line each, so that no app can write
    // lines of this text itself.
    enum class Part { all, visible };
    // `numbers` takes the elements that have one there.
    QString rendered(int mostCharacters = 6000, Part part = Part::visible,
                     std::set<int>* numbers = nullptr) const;

    // Whether a text holds a letter or a digit.
    static bool says(const QString& text);
    // "button", "searchfield": as the model reads it.
    static QString roleName(const ElementFacts& element);
    // On one line, and at most so many characters with "…" after them.
    static QString clip(const QString& text, int mostCharacters);

private:
    struct Lines;
    QString line(const Element& element, const QString& tag) const;
};

// Shared by all who looked.
using SnapshotPointer = std::shared_ptr<const ScreenSnapshot>;

} // namespace orvane
