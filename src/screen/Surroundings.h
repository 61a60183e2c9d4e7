// The texts around a control of another app, as the person reads them: the question that it answers, the row that it belongs to,
// the chosen entries, the total.
//
//     auto subject = Surroundings(control, *look).subject();
#pragma once

#include "screen/OrderText.h"

namespace orvane {

class Surroundings {
public:
    using Element = ScreenSnapshot::Element;
    using Elements = std::vector<const Element*>;

    Surroundings(const Element& control, const ScreenSnapshot& look);

    // The dialog and the page around the control. The dialog may be the window itself.
    const Element* dialog = nullptr;
    const Element* page = nullptr;

    // Whether the dialog has only a few controls. An app's settings window speaks of everything.
    bool isQuestion() const;
    // The dialog's texts. On a page, which may draw its own dialogs, the texts right before the control.
    QString question() const;
    // Whether the question wants a text for an answer.
    bool asksForWords() const;
    // The other controls in the same line, with no text between.
    Elements beside() const;
    // The lines of the page that name a total.
    std::vector<QString> totals() const;

    // What a press is about, for the person to approve: two rows with a "Delete" each give two texts. May be empty.
    QString subject() const;
    // The texts of the entry that the control belongs to: "holiday.jpg" beside one of many "⋮". Else empty.
    QString entry() const;
    // The same with all that it leaves out. Nothing of it may change before the press that the person approved.
    QString whole() const;
    // Ignores changes by the clock: "2 minutes ago" becomes "3 minutes ago" while the person reads.
    static bool isSameSubject(const QString& one, const QString& other, Duration between);

    // Whether the element is a control with its own label, which the texts around explain.
    static bool isControl(const ElementFacts& element);
    // Removes amounts in any of the world's currencies: "18.40 €", "CHF 312", "₸ 4 990".
    static QString withoutMoney(QString text);
    static bool namesMoney(const QString& text) { return withoutMoney(text) != text; }

private:
    bool isAlike(const Element& one) const;
    Elements texts(std::span<const Element> elements) const;
    Elements asked() const;
    Elements ownPart(std::span<const Element> elements) const;
    struct Own {
        QString text;
        bool isOneOfMany = false;
    };
    Own own() const;
    QString chosen() const;
    OrderText orderText() const;

    const Element& m_control;
    const ScreenSnapshot& m_look;
};

} // namespace orvane
