// Whether a click or a key in another app would send, call, post, delete or pay. What sends happens only
// through the two steps in which the person sees what goes out and approves it.
//
//     auto verdict = SendGuard::click(element.label, element.role);
//     if (verdict.isBlocked()) co_return ToolResult::failed("Blocked: " + verdict.reason + ". …");
#pragma once

#include "base/Phrases.h"
#include "platform/ElementRoles.h"

namespace orvane::SendGuard {

enum class Kind { email, message, call, post };
QString rawValue(Kind kind);
std::optional<Kind> kind(const QString& rawValue);

struct Verdict {
    // What the action would do; absent when it is allowed.
    std::optional<Kind> blocked;
    // A short English reason, to stand after "Blocked: ".
    QString reason;

    bool isBlocked() const { return blocked.has_value(); }
    bool operator==(const Verdict&) const = default;
};

Verdict click(const QString& label, Role role);

// What has the keyboard when a key is pressed.
struct Focus {
    // Absent when nothing readable has it.
    std::optional<Role> role;
    QString label;
    // Of an app: those of a page are as the rest of it.
    bool inToolbar = false;
    // The button beside it searches.
    bool searches = false;
    // The window shows a control that sends or pays.
    bool windowHasSendControl = false;
    // The assistant typed something there for this request.
    bool typedHere = false;
};
Verdict key(const QString& key, const Focus& focus);

// Such controls are pressed only after a confirmation of their own.
bool deletes(const QString& label, Role role);
bool commits(const QString& label, Role role);

// Whether it does any of this: sends, calls, posts, deletes, pays.
inline bool acts(const QString& label, Role role) {
    return click(label, role).isBlocked() || deletes(label, role) || commits(label, role);
}

// Labels of fields in which Return searches or navigates.
extern const Phrases searchWords;
// Labels of fields for cards, accounts, identities and one-time codes.
extern const Phrases guardedFieldWords;

} // namespace orvane::SendGuard
