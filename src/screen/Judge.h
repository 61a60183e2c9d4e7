// Says what a press on a control of another app does, and why. Clicks, keys, lists and sliders all ask here about the control
// that will really act.
//
//     auto verdict = judge(control, *look);
//     if (verdict.sends()) co_return ToolResult::failed("Blocked: " + verdict.reason + ". …");
#pragma once

#include "base/Phrases.h"
#include "screen/ScreenSnapshot.h"

namespace orvane {

enum class Effect {
    nothing,
    // These go through propose_send: the person sees what goes out first.
    call,
    send,
    post,
    // These cannot be undone and go through confirm_click: the person approves each.
    pay,
    remove,
    // Shows something to others in the person's name.
    share,
    // Pastes the clipboard where a line of it may run, or where a site or another program gets it.
    paste,
    // Installs something or gives others access; shows a password. Only the person does that.
    trust,
    reveal,
};

struct Verdict {
    Effect effect = Effect::nothing;
    // A short English reason, to follow "Blocked: ".
    QString reason{};

    bool acts() const { return effect != Effect::nothing; }
    bool sends() const { return effect == Effect::call || effect == Effect::send || effect == Effect::post; }
    bool isFinal() const { return effect >= Effect::pay && effect <= Effect::paste; }
};

// Judges by the words on the control, else by its place: "Yes" in a question about deleting, "Continue" below a total.
Verdict judge(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);
// Whether it is among an app's own menus and tools: there it works on a document, and sends nothing to a page.
bool isTool(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);
// Whether a text in the field is only looked for.
bool searches(const ScreenSnapshot::Element& field, const ScreenSnapshot& look);
// Judges by the words alone, for a control outside any window, such as an entry of a closed list.
Verdict judge(const QString& label, Role role);
// Any key presses the focused control. Return may also press the default button, or send a message.
// `wasWritten`: the assistant wrote into the focused field for this request.
Verdict judgeKey(const QString& key, const ScreenSnapshot::Element* focused, const ScreenSnapshot& look,
                 bool wasWritten);

namespace PressWords {

// Labels of fields in which Return searches or navigates.
extern const Phrases search;
// Labels of fields for cards, accounts, identities and one-time codes.
extern const Phrases guardedFields;
// "Total", "Tổng cộng".
extern const Phrases totals;
// Whole labels that say yes to whatever is asked.
extern const Phrases agreeing;
// The way out of a question: "Cancel", "Not now", "Keep it", "✕".
bool leaveAsItIs(const QString& label);
// Whether the label only shows something, or leaves all as it is: "View order", "Cancel", "Save". Not "No" and "Restore",
// whose effect depends on the question.
bool onlyShow(const QString& label);

} // namespace PressWords

} // namespace orvane
