// What a page shows around a button that pays: the goods, the amounts, and all that was filled in and chosen, wherever it stands
// on the page.
//
//     auto order = OrderText(button, *look, page).shortened(600);
#pragma once

#include "screen/ScreenSnapshot.h"

namespace orvane {

class OrderText {
public:
    using Element = ScreenSnapshot::Element;

    OrderText(const Element& control, const ScreenSnapshot& look, const Element& page)
        : m_control(control), m_look(look), m_page(look.subtree(page.index).subspan(1)) {}

    // For a person to read: each section on its own line, of the texts only those nearest to the control.
    QString shortened(qsizetype mostOfTexts) const;
    // Every word around the control. An order that was approved must still read the same.
    QString whole() const;

private:
    struct Part {
        const Element* element;
        QString text;
        bool isFilledIn;
    };

    std::vector<Part> parts() const;
    QString written(const Element& text) const;
    bool isOnlyLabel(const Element& one) const;
    // Whether it is a link in a box of many links and nothing else.
    bool isOfMenu(const Element& link) const;

    const Element& m_control;
    const ScreenSnapshot& m_look;
    std::span<const Element> m_page;
};

} // namespace orvane
