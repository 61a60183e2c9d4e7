/*
 * Fills a date or time on a web page by typing digits into its parts, then reports what the parts
 * show. partsFor picks the parts, fill checks that the numbers suit them, and type enters them
 * while the window is in front. Numbers and parts are paired by position, so both lists must keep
 * their order. Call fill only if partsFor found parts for the same text, field and snapshot.
 */
#include "screen/DateWriter.h"

#include "base/Text.h"
#include "platform/ControlNumber.h"
#include "screen/ScreenChecks.h"

#include <QRegularExpression>

namespace orvane {

using Element = ScreenSnapshot::Element;

// Keeps the digits as text, with their zeros: "05/04/2019" gives "05", "04" and "2019".
static std::vector<QString> numbersIn(const QString& text) {
    static const QRegularExpression digits("[0-9]+");
    std::vector<QString> all;
    for (const auto& found : digits.globalMatch(text)) all.push_back(found.captured());
    return all;
}

// An empty part shows as many letters as it takes digits: "mm", "yyyy".
static qsizetype digitsOf(const Element& part) { return part.value.value_or("").size(); }

std::vector<Element> DateWriter::partsFor(const QString& text, const Element& field,
                                          const ScreenSnapshot& look) {
    if (field.role != Role::incrementor || !look.hasAncestor(field.index, Role::webArea)) return {};
    auto count = numbersIn(text).size();
    if (count == 1) return {field};
    auto around = look.ancestors(field.index);
    // The nearest element with several parts decides, even if their number is wrong. Climbing on
    // could mix in the parts of another date. A text without numbers ends up empty, as no such
    // group has zero parts.
    for (size_t i = 0; i < around.size() && i < 3; ++i) {
        std::vector<Element> parts;
        for (const auto& one : look.subtree(around[i]->index)) {
            if (one.role == Role::incrementor) parts.push_back(one);
        }
        if (parts.size() > 1) return parts.size() == count ? parts : std::vector<Element>();
    }
    return {};
}

Task<bool> DateWriter::type(std::vector<Element> parts, SnapshotPointer look, std::vector<QString> numbers,
                            RequestScope scope) {
    for (size_t i = 0; i < parts.size(); ++i) {
        auto part = parts[i];
        co_await part.node.focus(scope.stop);
        std::function<Task<bool>()> hasKeyboard = [=, this] {
            return ScreenChecks::holdsCaret(part, look, m_screen, scope);
        };
        bool isReady = co_await ScreenChecks::pollUntil(m_clock, 1s, 50ms, hasKeyboard, scope.stop);
        // Checked before each part, because digits typed without the caret there would land
        // somewhere else.
        if (!isReady || m_screen.pointer.backgroundApp(scope)) co_return false;
        // With fewer digits, it would wait for more.
        auto digits = numbers[i].rightJustified(digitsOf(part), '0');
        // A "5" for a part that shows "mm" is typed as "05". Longer numbers are not cut.
        bool isTyped = co_await m_computer.input.type(digits, {}, scope.stop);
        if (!isTyped) co_return false;
        co_await m_clock.sleep(100ms, scope.stop);
    }
    co_return true;
}

Task<ToolResult> DateWriter::fill(QString name, Element field, SnapshotPointer look, QString text,
                                  RequestScope scope) {
    auto parts = partsFor(text, field, *look);
    auto numbers = numbersIn(text);
    std::vector<QString> labels, shown;
    // For "2019/05/04" in parts that show "mm", "dd" and "yyyy", the four digits of "2019" meet
    // two letters, so nothing is typed and the labels tell the right order.
    bool fits = true;
    for (size_t i = 0; i < parts.size(); ++i) {
        labels.push_back(parts[i].label());
        // Only a year has four digits.
        fits = fits && (parts.size() == 1 || (numbers[i].size() > 2) == (digitsOf(parts[i]) > 2));
    }
    if (!fits) {
        co_return ToolResult::failed("Not filled: " + name + " belongs to a date that is written as "
                                     + Text::joined(labels, ", ") + ". Give its numbers in this order.");
    }
    std::function<Task<bool>()> work = [=, this] { return type(parts, look, numbers, scope); };
    // The outcome of the typing is not used here; what the parts read afterwards decides.
    co_await m_screen.inFront("fill a date", {}, work, scope);
    bool isRight = true;
    for (size_t i = 0; i < parts.size(); ++i) {
        // Reads each part anew, since the snapshot still has the old values. A part that has gone
        // reads as empty.
        auto now = co_await parts[i].node.read();
        auto value = now ? now->value.value_or("") : QString();
        isRight = isRight && ControlNumber::in(value) == ControlNumber::in(numbers[i]);
        shown.push_back(labels[i] + " " + value);
    }
    auto reads = ScreenSnapshot::quoted(Text::joined(shown, ", "), 120);
    if (!isRight) {
        co_return ToolResult::failed("Not filled as asked: " + name + " reads " + reads
                                     + ". It takes digits only from the keyboard, while the person pauses. "
                                       "Try again in a moment, or tell them.");
    }
    auto result = ToolResult::ok("Filled " + name + ": it now reads " + reads + ".");
    result.deeds = {Deed::text};
    co_return result;
}

} // namespace orvane
