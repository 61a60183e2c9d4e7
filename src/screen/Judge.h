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
    // Each goes out only after the person has seen it, by propose_send.
    call,
    send,
    post,
    // Nobody can take these back: the person approves each, by confirm_click.
    pay,
    remove,
    // Puts what lies on the clipboard where a line of it runs, or where a site or other programs get it.
    paste,
    // Installs something, or gives others access; shows a password. Only the person does that.
    trust,
    reveal,
};

struct Verdict {
    Effect effect = Effect::nothing;
    // A short English reason, to stand after "Blocked: ".
    QString reason{};

    bool acts() const { return effect != Effect::nothing; }
    bool sends() const { return effect == Effect::call || effect == Effect::send || effect == Effect::post; }
    bool isFinal() const {
        return effect == Effect::pay || effect == Effect::remove || effect == Effect::paste;
    }
};

// By the words on it, or else by its place: "Yes" in a question whether to delete something, "Continue" below a total.
Verdict judge(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);
// By its words alone, for a control that stands in no window: an entry of a closed list.
Verdict judge(const QString& label, Role role);
// A key presses the control that has the keyboard, and Return the default button or the sending of a message.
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
// They only show something, or leave all as it is: "View order", "Cancel", "Save". "No" and "Restore" do not: what they leave
// or bring back is told by the question.
bool onlyShow(const QString& label);

} // namespace PressWords

} // namespace orvane
