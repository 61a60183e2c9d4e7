// What the words on a control say that it does, in both languages: "Order now" pays, and "Order history" does not.
// Words are judged with their neighbours, for nearly each of them also stands on controls that only show something.
#pragma once

#include <QString>

#include <vector>

namespace orvane::ControlWords {

enum class Effect { call, send, post, remove, pay };

struct Found {
    Effect effect;
    // The wording, as the list has it.
    QString wording;
    // It is the first thing that the label, or a part of it after an "and", says: "Yes, delete".
    bool isFirst = false;
    // The label begins with it.
    bool begins = false;
    // The label says nothing else.
    bool isWhole = false;
    // On anything but a button it names a place: "Trash".
    bool isButtonOnly = false;
};

// In the order of the label; empty for most.
std::vector<Found> in(const QString& label);

// The label begins with words that only show something, or leave all as it is: "View order", "Cancel", "Save". "No" and
// "Restore" do not: what they leave or bring back is told by the question.
bool isHarmless(const QString& label);

// "💳", "➤": nobody can know what it does.
bool isPictureOnly(const QString& label);

// "Continue anyway", "Vẫn gửi": does what the window warned of.
bool insists(const QString& label);

// The way out of a question: "Cancel", "Not now", "Keep it", "✕".
bool leavesAsItIs(const QString& label);

} // namespace orvane::ControlWords
