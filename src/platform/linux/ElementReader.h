// Reads an element of another app's window into ElementFacts.
#pragma once

#include "platform/linux/AtSpi.h"
#include "platform/linux/Toolkit.h"

namespace orvane {

class ElementReader {
public:
    struct Answer {
        // Nothing when the element has gone or is invisible.
        std::optional<ElementFacts> facts;
        std::vector<ElementHandle> children;
        // The element was left out because it has no position.
        bool isNowhere = false;
    };
    using Then = std::function<void(Answer answer)>;

    // The most children to read from an element that creates them on demand. Sheets have billions.
    static constexpr int mostManagedChildren = 300;

    ElementReader(AtSpi::Questions& questions, const Toolkit& toolkit)
        : m_questions(questions), m_toolkit(toolkit) {}

    // The entries of an open menu lack the state "showing".
    bool hasSilentMenu = false;
    // Whether the app knows screen positions; otherwise positions are relative to the window.
    bool knowsPlaces = true;

    // The element's surroundings: a window that is read whole, or none.
    struct Place {
        // Whether it is part of something that can be scrolled. Absent for an element that is read alone: that one is always
        // reported, without its contents.
        std::function<bool()> mayScroll;
        // The element is in a closed menu that is read all the same.
        bool isInMenu = false;
    };
    // Calls `then` during one of the next answers.
    void read(const ElementHandle& element, Place place, Then then);

private:
    struct Reading;

    AtSpi::Questions& m_questions;
    const Toolkit& m_toolkit;
    // The first visible cell of the window's sheet, if there is one.
    std::optional<ElementHandle> m_firstCell;
};

} // namespace orvane
