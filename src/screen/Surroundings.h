// The texts around a control of another app, as the person reads them: the question that it answers, the row that it belongs to,
// the chosen entries, the total.
//
//     auto subject = Surroundings(control, *look).subject();
#pragma once

#include "screen/ScreenSnapshot.h"

namespace orvane {

class Surroundings {
public:
    using Element = ScreenSnapshot::Element;
    using Elements = std::vector<const Element*>;

    Surroundings(const Element& control, const ScreenSnapshot& look);

    // In which it stands; a dialog may be the window itself.
    const Element* dialog = nullptr;
    const Element* page = nullptr;

    // The dialog has a few controls; the window of an app's settings speaks of everything.
    bool isQuestion() const;
    // The words of the dialog, or what stands right before the control, as pages draw dialogs of their own.
    QString question() const;
    // The answer to it is a text.
    bool asksForWords() const;
    // The other controls in the same line, with no text between.
    Elements beside() const;
    // The lines of the page that name a total.
    std::vector<QString> totals() const;

    // The person approves a press on this: two rows with a "Delete" each give two texts. Empty where the window tells nothing.
    QString subject() const;
    // But for what only the clock changes: "2 minutes ago" becomes "3 minutes ago" while the person reads.
    static bool isSameSubject(const QString& one, const QString& other);

    // It has words of its own; the texts around say what they mean.
    static bool isControl(const ElementFacts& element);
    // "18.40 €", "CHF 312", "₸ 4 990": in any of the world's currencies.
    static QString withoutMoney(QString text);
    static bool namesMoney(const QString& text) { return withoutMoney(text) != text; }

private:
    bool isAlike(const Element& one) const;
    Elements texts(std::span<const Element> elements) const;
    Elements asked() const;
    Elements ownPart(std::span<const Element> elements) const;
    QString chosen() const;
    // The values in the form of a page: "Cans: 2".
    std::vector<QString> filledIn() const;

    const Element& m_control;
    const ScreenSnapshot& m_look;
};

} // namespace orvane
