// One look at a window: its elements, numbered in reading order, and the text that a model reads. It never changes. A
// number means something only together with the look that gave it.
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
        // One past the last element inside it.
        int end = 0;
        int depth = 0;
        UINode node;

        // The element's label, else its value.
        QString name() const;
        // Takes over the current facts, but keeps what only a look at the whole window can tell.
        void update(ElementFacts now);
    };

    ScreenSnapshot(QString appName, QString appId, ElementTree tree, Accessibility& port);

    const QString appName;
    const QString appId;
    const QString windowTitle;
    // False when the window held more than one look can read.
    const bool complete;
    // See ElementTree.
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
    // Whether the element is in a list, a table or a tree.
    bool isListed(int index) const;

    // Whether one of the nearest ancestors can be pressed or typed into.
    bool isInsideControl(const Element& element) const;
    // Whether it is a small named box with nothing to press or read inside, as pages draw buttons.
    bool isLabelledBox(const Element& element) const;

    // Whether a press may open a menu or a window, which would have the keyboard.
    bool mayOpen(const Element& element) const;

    // Whether the window asks the person to sign in. Orvane reads and types nothing there.
    bool isLoginWall() const;
    bool hasWebContent() const;
    bool looksLikeBrowser() const;
    // Whether a large part of the window cannot be read: a picture, a drawing, a page that is still loading.
    bool isMostlySilent() const;
    // The host of the element's web page, in small letters; empty outside a page.
    QString siteOf(int element) const;
    // The host of the page that the window shows.
    QString site() const;

    // The part of the screen where the window shows its page, or the whole window.
    std::optional<QRectF> visibleViewport() const;
    // The element's visible part in the pane around it; empty if it was scrolled away.
    QRectF shownPart(const Element& element) const;
    bool isVisibleIn(const std::optional<QRectF>& viewport, const Element& element) const;

    // The text for the model. Each text from another app stays on one line, so that no app can write lines of its own here.
    enum class Part { all, visible };
    // `numbers` receives the elements whose numbers are in the text.
    QString rendered(int mostCharacters = 6000, Part part = Part::visible,
                     std::set<int>* numbers = nullptr) const;

    // Whether a text holds a letter or a digit.
    static bool says(const QString& text);
    // "button", "searchfield": as the model reads it.
    static QString roleName(const ElementFacts& element);
    // The model reads no more of a control's label.
    static constexpr int mostOfLabel = 80, mostOfValue = 120;
    // The text on one line, cut to this length, with "…" after it.
    static QString clip(const QString& text, int mostCharacters);
    // The same in quotation marks.
    static QString quoted(const QString& text, int mostCharacters = mostOfLabel);

private:
    struct Lines;
    QRectF besideBars(const Element& pane) const;
    QString line(const Element& element, const QString& tag) const;
};

using SnapshotPointer = std::shared_ptr<const ScreenSnapshot>;

} // namespace orvane
