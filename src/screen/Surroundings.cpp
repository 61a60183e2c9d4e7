/*
 * Collects the words on screen that explain a control, so that a person can judge what pressing it
 * would do. The constructor finds the dialog and the page around the control, and the methods then
 * read stretches of the snapshot, where an element is followed by all that it contains, up to its
 * `end`. Nearly all of them take their words through `texts` and `joined`, which drop controls and
 * repeats. `subject` puts the result together, `whole` adds the full order of a payment, and
 * `isSameSubject` compares two such results taken at different times. The object keeps references,
 * so the control and the snapshot must outlive it.
 */
#include "screen/Surroundings.h"

#include "base/Text.h"
#include "platform/ControlNumber.h"
#include "screen/Judge.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>

namespace orvane {

using Element = Surroundings::Element;
using Elements = Surroundings::Elements;

// Without the Unicode properties, `\w` and `\b` know only ASCII letters. In "5 đĩa" the "đ" would
// then end a word and pass for the currency.
static constexpr auto options =
    QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption;

static bool isField(const Element& one) {
    return ElementRoles::editable.contains(one.role) || ControlNumber::isHeldBy(one.role);
}

Surroundings::Surroundings(const Element& control, const ScreenSnapshot& look)
    : m_control(control), m_look(look) {
    // The walk goes outwards. The first dialog met is kept, so it is the nearest one, while the
    // page is overwritten each time. Both stay null if there is none.
    for (const auto* one : look.ancestors(control.index)) {
        if (!dialog && (one->role == Role::dialog || one->subrole == Subrole::dialog)) dialog = one;
        // The outermost: a payment often has a frame of its own, which is a page in the page.
        if (one->role == Role::webArea) page = one;
    }
}

bool Surroundings::isControl(const ElementFacts& element) {
    // Links and text fields aren't among them, so their names count as texts that may explain a
    // control.
    static const std::set<Role> controls{Role::button,   Role::menuButton,  Role::menuItem, Role::popUpButton,
                                         Role::checkBox, Role::radioButton, Role::tab};
    return controls.contains(element.role);
}

// The control is alike to itself, so a count of look-alikes must exceed 1 to mean that there is
// another.
bool Surroundings::isAlike(const Element& one) const {
    return one.role == m_control.role && one.label() == m_control.label();
}

// The texts in reading order, without those of controls.
Elements Surroundings::texts(std::span<const Element> elements) const {
    Elements written;
    for (size_t i = 0; i < elements.size();) {
        const auto& one = elements[i];
        // The control itself is left out even if its role isn't in `isControl`, such as a link:
        // its own label doesn't explain it.
        bool isOfControl = isControl(one) || isAlike(one);
        if (!isOfControl && !one.isSecure() && ScreenSnapshot::says(one.name())) written.push_back(&one);
        // Jumps over a control with all that it contains, or the words inside a button would
        // appear as text. Any other element is passed by one step, so that its children are
        // visited too.
        i += isOfControl ? size_t(one.end - one.index) : 1;
    }
    return written;
}

// Joins the texts without repeating any: a row often has the name of an element in it.
static QString joined(const Elements& elements) {
    constexpr int longest = 600;
    std::vector<QString> all;
    for (const auto* one : elements) {
        auto text = one->name().simplified();
        // Works in one direction only: after "holiday.jpg 2 MB" the text "holiday.jpg" is dropped,
        // but in the other order both stay.
        if (std::ranges::none_of(all, [&](const QString& known) { return known.contains(text); }))
            all.push_back(text);
    }
    return ScreenSnapshot::clip(Text::joined(all, " · "), longest);
}

bool Surroundings::isQuestion() const {
    constexpr int mostControls = 8;
    return dialog && std::ranges::count_if(m_look.subtree(dialog->index), isControl) <= mostControls;
}

// A dialog with too many controls is passed over, and the page is read instead if there is one.
// Without either, the result is empty.
Elements Surroundings::asked() const {
    if (isQuestion()) return texts(m_look.subtree(dialog->index));
    if (!page) return {};
    auto before = texts(m_look.subtree(page->index).first(size_t(m_control.index - page->index)));
    std::erase_if(before, [](const Element* one) {
        return one->role == Role::link || one->role == Role::searchField
               || Text::isLongerThan(one->name(), 200);
    });
    constexpr size_t mostTexts = 4;
    // Keeps the texts nearest to the control: of seven, the first three go.
    if (before.size() > mostTexts) before.erase(before.begin(), before.end() - mostTexts);
    return before;
}

QString Surroundings::question() const { return joined(asked()); }

bool Surroundings::asksForWords() const {
    auto before = asked();
    const auto* around = dialog ? dialog : page;
    // On a page, the field must stand between the first text of the question and the control. With
    // texts from element 40 on and the control at 50, a field at 44 counts, but not one at 12 or
    // 55. In a dialog any place will do, even behind the button.
    int first = dialog || before.empty() ? 0 : before.front()->index;
    return around && std::ranges::any_of(m_look.subtree(around->index), [&](const Element& one) {
               return isField(one) && one.role != Role::searchField && one.index > first
                      && (dialog || one.index < m_control.index);
           });
}

Elements Surroundings::beside() const {
    Elements row;
    auto goesOn = [&](const Element& one) {
        // Asked first, because the words inside a neighbouring button would otherwise end the
        // line.
        if (m_look.isInsideControl(one)) return true;
        bool parts = ElementRoles::text.contains(one.role) || isField(one) || one.role == Role::link;
        if (parts && ScreenSnapshot::says(one.name())) return false;
        // Tick boxes and the window's own buttons are passed over without ending the line, and so
        // are boxes and pictures.
        if (isControl(one) && one.role != Role::checkBox && one.subrole != Subrole::windowButton)
            row.push_back(&one);
        return true;
    };
    const auto* around = dialog ? dialog : page ? page : m_look.element(0);
    // Starts right outside the control on each side and stays within the dialog, the page or the
    // window. The left side is read backwards, so with A, B, the control and D the result is B, A,
    // D.
    for (int i = m_control.index - 1; i > around->index && goesOn(m_look.elements[size_t(i)]);) --i;
    for (int i = m_control.end; i < around->end && goesOn(m_look.elements[size_t(i)]);) ++i;
    return row;
}

std::vector<QString> Surroundings::totals() const {
    // "Total: $53.20", or the amount right behind.
    auto isTotal = [](const QString& text) {
        return !Text::isLongerThan(text, 120) && PressWords::totals.isIn(text) && namesMoney(text);
    };
    std::vector<QString> lines;
    auto inside = page ? m_look.subtree(page->index) : std::span<const Element>();
    for (size_t i = 0; i < inside.size(); ++i) {
        auto text = inside[i].name().simplified();
        // An element that isn't a total by itself is tried once more with the next one: "Total:"
        // and "$53.20" become "Total: $53.20".
        if (!isTotal(text) && i + 1 < inside.size()) text += " " + inside[i + 1].name().simplified();
        if (isTotal(text) && !std::ranges::count(lines, text)) lines.push_back(text);
    }
    return lines;
}

// ---- What it is done to

// The texts that belong to the control in a list without row elements: those level with it, and nearer to it than to a
// look-alike. Else the texts between the previous look-alike and the control.
Elements Surroundings::ownPart(std::span<const Element> elements) const {
    auto isLevel = [&](const Element* text) {
        if (!text->frame || !m_control.frame) return false;
        auto away = [&](const Element& one) {
            // The largest distance keeps other elements from being the nearest. Only look-alikes
            // compete.
            if (!isAlike(one) || !one.frame) return std::numeric_limits<double>::max();
            auto way = one.frame->center() - text->frame->center();
            return std::hypot(way.x(), way.y());
        };
        // The height alone can't decide in a grid. With two look-alikes side by side at 100 and
        // 300, a text at 60 is level with both, and the distances of 40 and 240 give it to the
        // first.
        auto middle = m_control.frame->center().y();
        return middle >= text->frame->top() && middle <= text->frame->bottom()
               && std::ranges::min_element(elements, {}, away)->index == m_control.index;
    };
    auto written = texts(elements), level = written;
    std::erase_if(level, [&](const Element* one) { return !isLevel(one); });
    // Without frames no text is level with anything, and the order of the elements has to decide.
    if (!level.empty()) return level;
    int before = -1;
    // Ends with the last look-alike before the control. With look-alikes at 4 and 9 and the
    // control at 9, the texts from 5 to 8 stay. The first of them has none before it and keeps all
    // texts from the start.
    for (const auto& one : elements) {
        if (one.index < m_control.index && isAlike(one)) before = one.index;
    }
    std::erase_if(written,
                  [&](const Element* one) { return one->index < before || one->index > m_control.index; });
    return written;
}

QString Surroundings::chosen() const {
    auto around = [&](const Element& one) {
        return one.parent ? m_look.elements[size_t(*one.parent)].parent : std::nullopt;
    };
    // Mails and photos are often plain boxes, each with a tick box. A setting's tick box stands alone in its box.
    auto isOfEntry = [&](const Element& tick) {
        // `around` is the parent of the parent. Two ticks with the same one but different parents
        // stand in neighbouring boxes, which makes each box an entry. Two ticks in one box share
        // their parent and don't count.
        return m_look.isListed(tick.index)
               || (around(tick)
                   && std::ranges::any_of(m_look.subtree(*around(tick)), [&](const Element& one) {
                          return one.role == Role::checkBox && one.parent != tick.parent
                                 && around(one) == around(tick);
                      }));
    };
    std::vector<QString> all;
    for (const auto& one : m_look.elements) {
        bool isTicked = one.role == Role::checkBox && one.value == "1" && isOfEntry(one);
        // Some pages report the focused element as selected.
        bool isEntry = one.selected && !isControl(one) && one.role != Role::link;
        if (!isEntry && !isTicked) continue;
        // A tick box has no words beside it in its own subtree, so its parent is read. A selected
        // entry holds its words itself.
        auto text = joined(texts(m_look.subtree(isTicked ? one.parent.value_or(one.index) : one.index)));
        // A photo may have no other name.
        if (text.isEmpty()) text = one.label().simplified();
        if (!text.isEmpty() && !std::ranges::count(all, text)) all.push_back(text);
    }
    return ScreenSnapshot::clip(Text::joined(all, " · "), 600);
}

// The texts around the control, up to a look-alike or a large part of the window.
Surroundings::Own Surroundings::own() const {
    static const std::set<Role> large{Role::window,  Role::webArea,    Role::toolbar,    Role::menu,
                                      Role::menuBar, Role::splitGroup, Role::scrollArea, Role::tabGroup};
    // The innermost part with any text wins. A row of its own with "holiday.jpg" and one button
    // gives that name and `isOneOfMany` stays false, even if other rows have the same button. It
    // becomes true only where the control and a look-alike share the first part that says
    // something.
    for (const auto* around : m_look.ancestors(m_control.index)) {
        auto inside = m_look.subtree(around->index);
        bool isOneOfMany =
            std::ranges::count_if(inside, [&](const Element& one) { return isAlike(one); }) > 1;
        // Comes before the check for large parts, so that entries lying directly in a page are
        // still told apart. The text of a whole page or window is not taken.
        if (isOneOfMany) return {joined(ownPart(inside)), true};
        if (large.contains(around->role)) break;
        if (auto text = joined(texts(inside)); !text.isEmpty()) return {text};
    }
    return {};
}

QString Surroundings::entry() const {
    if (m_control.role == Role::row || m_control.role == Role::cell) return m_control.label().simplified();
    // A control that is unique and not in a list has no entry, although there may be text around
    // it.
    auto alike = std::ranges::count_if(m_look.elements, [&](const Element& one) { return isAlike(one); });
    return alike > 1 || m_look.isListed(m_control.index) ? own().text : QString();
}

QString Surroundings::subject() const {
    auto does = judge(m_control, m_look).effect;
    bool isOrder = does == Effect::pay || does == Effect::share;
    // A dialog normally says all that is needed. An order goes on, since its dialog may lack the
    // items or the total.
    auto asked = dialog && !isOrder ? joined(texts(m_look.subtree(dialog->index))) : QString();
    if (!asked.isEmpty()) return asked;
    auto [text, isOneOfMany] = own();
    std::vector<QString> all{text};
    if (isOrder) {
        auto lines = totals();
        // Each row of a list is an order of its own. But a long order has the same button at both ends.
        bool isOfRow = isOneOfMany && lines.empty();
        constexpr qsizetype most = 600, mostOfShared = 200;
        auto order = orderText().shortened(isOfRow ? 0 : does == Effect::pay ? most : mostOfShared);
        // The total may stand far from the button.
        std::erase_if(lines,
                      [said = QString(order).remove(" ·")](auto& line) { return said.contains(line); });
        // The row that is bought comes first. What else stands there may be part of the order.
        if (!isOneOfMany && !m_look.isListed(m_control.index)) all.clear();
        all.push_back(order);
        std::ranges::copy(lines, std::back_inserter(all));
        std::erase(all, QString());
        return Text::joined(all, "\n");
    }
    // A "Delete" in a toolbar gets no text from `own`, which stops at the toolbar. The chosen
    // entries then say what it acts on, and if there are none, the question does.
    if (!isOneOfMany && !m_look.isListed(m_control.index)) all.push_back(chosen());
    std::erase(all, QString());
    return all.empty() ? question() : Text::joined(all, " · ");
}

OrderText Surroundings::orderText() const {
    // The widest part that can belong to the order: the page, else the dialog, else the whole
    // window.
    return {m_control, m_look, page ? *page : dialog ? *dialog : m_look.elements.front()};
}

QString Surroundings::whole() const {
    // `subject` shortens the order, so a change further down would go unnoticed in it. The full
    // text is added for payments only.
    bool isPaid = judge(m_control, m_look).effect == Effect::pay;
    return subject() + (isPaid ? "\n" + orderText().whole() : QString());
}

bool Surroundings::isSameSubject(const QString& one, const QString& other, Duration between) {
    static const QRegularExpression times(
        R"(\b\d+\s*(?:s|secs?|seconds?|m|mins?|minutes?|h|hours?|giây|phút|giờ)\s+(?:ago|trước)\b)", options),
        clock(R"(\b(?:(\d+):)?(\d+):(\d\d)\b)");
    auto before = QString(one).remove(times), after = QString(other).remove(times);
    // Compares copies, because the clock times are still needed below.
    if (QString(before).remove(clock) != QString(after).remove(clock)) return false;
    auto read = [](const QRegularExpressionMatch& time) {
        // The hours are missing from "9:41" and count as 0, which gives 581 seconds. "1:02:03"
        // gives 3723.
        return 3600 * time.captured(1).toInt() + 60 * time.captured(2).toInt() + time.captured(3).toInt();
    };
    // "Your seats are held for 9:41" runs, but no faster than time.
    auto now = clock.globalMatch(after);
    for (auto then = clock.globalMatch(before); then.hasNext();) {
        if (!now.hasNext()) return false;
        // A time may stand still or run in either direction. After 10 seconds, "9:41" may have
        // become "9:31", but "9:11" ran for 30 and makes it another subject. Two seconds are
        // allowed for rounding and delay.
        auto ran = std::abs(read(then.next()) - read(now.next()));
        if (ran != 0 && std::abs(ran - seconds(between)) > 2) return false;
    }
    // A time that was added at the end also makes a difference.
    return !now.hasNext();
}

// ---- Money

QString Surroundings::withoutMoney(QString text) {
    // All ways to write a currency, except single letters: "R" and "K" have many other meanings.
    static const QString currencies = [] {
        QStringList names{"\\p{Sc}", "đ", "vnđ", "đồng", "euros?", "dollars?", "usdt", "btc", "eth"};
        for (const auto& locale :
             QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyTerritory)) {
            for (auto format : {QLocale::CurrencySymbol, QLocale::CurrencyIsoCode}) {
                auto name = locale.currencySymbol(format).trimmed();
                // Names such as "kr." hold signs with a meaning in a pattern, so they are escaped.
                // Currency signs of one character are covered by `\p{Sc}`.
                if (name.size() > 1) names.append(QRegularExpression::escape(name));
            }
        }
        names.removeDuplicates();
        return "(?:" + names.join('|') + ")";
    }();
    // "14.99 a month", "150 every month"
    static const QString often = R"(\s?(?:a|per|each|every|/|mỗi)\s?(?:month|year|week|seat|tháng|năm)\b)";
    // The looks to either side keep a currency from being part of a word, so that "Beth 5" doesn't
    // hold "eth 5". One digit in front of a currency is enough for a match, and a price by the
    // month or year needs no currency.
    static const QRegularExpression amount("(?:(?<!\\w)" + currencies + "\\s?\\d[\\d.,]*|\\d\\s?" + currencies
                                               + "(?!\\w))(?:" + often + ")?|\\d" + often
                                               + "|\\d (?:monthly|yearly)\\b",
                                           options);
    // Each form of an amount needs a digit, so a text without one is spared the search through
    // this very long pattern.
    bool hasNumber = std::ranges::any_of(text, [](QChar one) { return one.isDigit(); });
    return hasNumber ? text.remove(amount) : text;
}

} // namespace orvane
