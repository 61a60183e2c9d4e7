/*
 * Finds the wanted entry among those a drop-down list reports and gets it chosen, starting with
 * the way that disturbs the person least. choose() first presses the entry through accessibility.
 * If the list does not change, it brings the app forward and types the entry's name, or, when the
 * list does not take the focus, opens it and walks there with the arrow keys. No way is believed
 * on its own word: shows() reads the list again, and only the wanted name counts as success. The
 * keys go to whatever has the keyboard, so focus is checked before typing and again before Return.
 */
#include "screen/ListChoice.h"

#include "base/Text.h"
#include "screen/Judge.h"
#include "screen/ScreenChecks.h"

#include <algorithm>

namespace orvane {

using Choice = Accessibility::Choice;

// Evens out outer spaces and runs of spaces before folding, so " Viet  Nam" matches "Viet Nam". Of
// two entries that differ only in this, the searches below take the first.
static bool isSame(const QString& one, const QString& other) {
    return Text::fold(one.simplified()) == Text::fold(other.simplified());
}

// Empty when no entry is marked as chosen, which includes a list that returned no entries.
static QString chosen(const std::vector<Choice>& all) {
    auto found = std::ranges::find_if(all, &Choice::isChosen);
    return found == all.end() ? QString() : ScreenSnapshot::clip(found->name.simplified(), 80);
}

static QString names(const std::vector<Choice>& all) {
    std::vector<QString> names;
    for (const auto& one : all) names.push_back(one.name.simplified());
    return ScreenSnapshot::clip(Text::joined(names, ", "), 1500);
}

// A list with readable entries but none chosen is still described, as reading "".
Task<std::optional<QString>> ListChoice::describe(ScreenSnapshot::Element list) const {
    if (list.role != Role::popUpButton) co_return std::nullopt;
    auto all = co_await m_computer.accessibility.choices(list.node.handle());
    if (all.empty()) co_return std::nullopt;
    co_return "which reads \"" + chosen(all) + "\" and offers: " + names(all);
}

// Reads before it looks at the deadline, so even a limit of 0ms gives one full check. Longer
// limits give the app time to take over a choice, with a new reading after each pause of 50 ms.
Task<bool> ListChoice::shows(UINode list, QString entry, Duration limit) const {
    auto deadline = m_clock.steady() + limit;
    while (true) {
        auto now = co_await m_computer.accessibility.choices(list.handle());
        if (isSame(chosen(now), entry)) co_return true;
        if (m_clock.steady() >= deadline) co_return false;
        co_await m_clock.sleep(50ms);
    }
}

// Reads the element anew, because the state in a snapshot is from before the focus was asked for.
// An element that can no longer be read counts as not focused.
static Task<bool> isFocused(UINode element) {
    auto now = co_await element.read();
    co_return now && now->focused;
}

// Types the name, as people do in long lists. Without the keyboard in the list, another field would get the letters.
Task<bool> ListChoice::typeName(UINode list, QString entry, RequestScope scope) {
    co_await list.focus(scope.stop);
    co_await m_clock.sleep(150ms, scope.stop);
    // An app that has just come forward for the first time takes longer.
    std::function<Task<bool>()> hasKeyboard = [list] { return isFocused(list); };
    bool isReady = co_await ScreenChecks::pollUntil(m_clock, 1s, 50ms, hasKeyboard, scope.stop);
    // Comes after the wait, during which the person may have turned to another app that would then
    // get the letters.
    if (m_screen.pointer.backgroundApp(scope)) co_return false;
    if (!isReady) co_return co_await chooseInOpen(list, entry, scope);
    bool typed = co_await m_computer.input.type(entry, {}, scope.stop);
    if (!typed) co_return false;
    bool isChosen = co_await shows(list, entry, 700ms);
    // Leave the list, or the next key would choose another entry.
    if (isChosen) m_screen.pointer.key(Qt::Key_Tab, scope);
    co_return isChosen;
}

// Wraps a plain answer in a task, because pollUntil takes a function that returns one.
Task<bool> ListChoice::isListOpen() const { co_return m_computer.input.menuHasKeyboard(); }

// Qt 5 gives the keyboard only to an open list.
Task<bool> ListChoice::chooseInOpen(UINode list, QString entry, RequestScope scope) {
    auto all = co_await m_computer.accessibility.choices(list.handle());
    auto wanted = std::ranges::find_if(all, [&](const Choice& one) { return isSame(one.name, entry); });
    auto now = std::ranges::find_if(all, &Choice::isChosen);
    if (wanted == all.end()) co_return false;
    // Counts the arrow presses, positive for down. From entry 1 to entry 4 it is 3, from entry 2
    // to entry 0 it is -2. With nothing chosen, the first Down is taken to land on entry 0, so
    // entry 2 needs 3. An entry that is already chosen gives 0, and only Return follows.
    auto steps = now == all.end() ? wanted - all.begin() + 1 : wanted - now;
    co_await list.press(scope.stop);
    std::function<Task<bool>()> opens = [this] { return isListOpen(); };
    bool isOpen = co_await ScreenChecks::pollUntil(m_clock, 1s, 50ms, opens, scope.stop);
    if (!isOpen) {
        // Not every desktop tells of an open list. A second press closes it.
        co_await list.press(scope.stop);
        co_return false;
    }
    // Moves towards zero from either side: -2, -1, 0. The pause lets the app handle each key
    // before the next.
    for (; steps != 0; steps += steps > 0 ? -1 : 1) {
        m_screen.pointer.key(steps > 0 ? Qt::Key_Down : Qt::Key_Up, scope);
        co_await m_clock.sleep(30ms, scope.stop);
    }
    // Elsewhere, Return could send.
    if (!m_computer.input.menuHasKeyboard()) co_return false;
    m_screen.pointer.key(Qt::Key_Return, scope);
    // The count of steps is no proof, as a list may skip entries that cannot be chosen. The new
    // reading decides.
    co_return co_await shows(list, entry, 700ms);
}

Task<ToolResult> ListChoice::choose(int number, ScreenSnapshot::Element list, QString entry,
                                    RequestScope scope) {
    auto name = "[" + QString::number(number) + "]";
    auto all = co_await m_computer.accessibility.choices(list.node.handle());
    auto meant = std::ranges::find_if(all, [&](const Choice& one) { return isSame(one.name, entry); });
    // An empty list and a wrong name need different advice: the first has to be clicked, while the
    // second can be asked for again with one of the names given here.
    if (meant == all.end()) {
        co_return ToolResult::failed("Not chosen: " + name
                                     + (all.empty() ? " does not tell what it offers. Click it."
                                                    : " offers no such entry, only: " + names(all)));
    }
    // From here on the app's own spelling is used, for judging, typing and comparing alike.
    auto wanted = meant->name.simplified();
    // Some lists act on a choice at once. Judge the app's own words, not the model's.
    if (judge(wanted, Role::menuItem).acts()) {
        co_return ToolResult::failed("Not chosen: " + ScreenSnapshot::quoted(wanted)
                                     + " would send, delete or pay. Tell the person; they choose that "
                                       "themselves.");
    }
    // A list that already reads the entry is a success without any press.
    bool isChosen = co_await shows(list.node, wanted, 0ms);
    if (!isChosen) {
        // The outcome of the press is not asked for, since the reading after it tells more.
        co_await m_computer.accessibility.press(meant->entry, scope.stop);
        isChosen = co_await shows(list.node, wanted, 500ms);
    }
    if (!isChosen) {
        std::function<Task<bool>()> work = [=, this] { return typeName(list.node, wanted, scope); };
        isChosen = co_await m_screen.inFront("choose from a list", {}, work, scope);
    }
    if (!isChosen) {
        // The person went on working, so the list did not have the keyboard.
        constexpr Duration justNow = 3s;
        // Tells a passing obstacle from a lasting one. With the last input 2 s ago the model is
        // asked to try again, with 10 s it learns what the list reads instead.
        if (m_computer.input.sinceLastInput() < justNow) {
            co_return ToolResult::failed("Not chosen: " + name
                                         + " takes an entry only while the person pauses, and they are using "
                                           "the screen. Try again in a moment.");
        }
        auto now = co_await m_computer.accessibility.choices(list.node.handle());
        co_return ToolResult::failed("Not chosen: " + name + " reads \"" + chosen(now)
                                     + "\". Tell the person what could not be chosen.");
    }
    auto result =
        ToolResult::ok("Filled " + name + ": the list now reads " + ScreenSnapshot::quoted(wanted) + ".");
    result.deeds = {Deed::text};
    co_return result;
}

} // namespace orvane
