// Reads what an element of another app's window is, in our words.
#pragma once

#include "platform/linux/AtSpi.h"
#include "platform/linux/Toolkit.h"

namespace orvane {

class ElementReader {
public:
    struct Answer {
        // Nothing for one that has gone, or that nobody can see.
        std::optional<ElementFacts> facts;
        std::vector<ElementHandle> children;
        // It was left out for want of a place.
        bool isNowhere = false;
    };
    using Then = std::function<void(Answer answer)>;

    // Of an element that makes them only when they are asked for. Sheets have billions.
    static constexpr int mostManagedChildren = 300;

    ElementReader(AtSpi::Questions& questions, const Toolkit& toolkit)
        : m_questions(questions), m_toolkit(toolkit) {}

    // The entries of an open menu do not say that they are showing.
    bool hasSilentMenu = false;
    // Else places are told as they are in the window.
    bool knowsPlaces = true;

    // Where the element stands: inside a window that is read whole, or anywhere.
    struct Place {
        // Whether it is part of something that can be scrolled. Absent for an element that is read alone: then it is
        // told of in any case, without what stands in it.
        std::function<bool()> mayScroll;
        // In a closed menu that is read all the same.
        bool isInMenu = false;
    };
    // Calls `then` from one of the next answers.
    void read(const ElementHandle& element, Place place, Then then);

private:
    struct Reading;

    AtSpi::Questions& m_questions;
    const Toolkit& m_toolkit;
    // That can be seen of a sheet, where the window has one.
    std::optional<ElementHandle> m_firstCell;
};

} // namespace orvane
