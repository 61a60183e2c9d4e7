// Keeps Orvane from claiming something that no tool did. The facts decide: what the tools did, and whether the task needs a
// deed. The answer is only read for whether it reports one. No single sign in it is enough, because each can be wrong.
#pragma once

#include "foundation/L10n.h"
#include "request/RequestScope.h"
#include "tools/Tool.h"

namespace orvane::HonestyFilter {

// What the tools of one request did.
struct Ledger {
    // Confirmed sends, and those where the button was pressed but nothing confirmed it.
    int verified = 0;
    int unconfirmed = 0;
    std::set<Deed> done;
    // Successful calls, and those of them that changed something. Opening an app or a page does not count as a change.
    int succeeded = 0;
    int changes = 0;
    // The last attempted change failed; the person declined a call.
    bool changeFailed = false;
    bool wasDeclined = false;
    // The last attempt to read something for the answer failed.
    bool readFailed = false;

    void note(const ToolRun& run);
    // For files that the request names, which were read before the work began.
    void noteRead() {
        ++succeeded;
        done.insert(Deed::looking);
    }
};

// An answer reports something that no tool did.
struct Doubt {
    // The true statement to show above the answer, and the names of deeds in it.
    L10n::Key note;
    QString names;

    bool isSend() const { return note == L10n::Key::notSent || note == L10n::Key::sendUnseen; }
};
std::optional<Doubt> doubt(const QString& answer, const RequestScope& scope, AppLanguage language);

// Says why a tool looks odd for the task: it changes something although the person only asked, or changes the volume when
// they want the next song.
std::optional<QString> doubt(const ToolCall& call, const ToolNature& tool, const RequestScope& scope);

// Whether the answer says that something was not or cannot be done. The person then knows.
bool ownsUp(const QString& answer);

// The text that tells the model about the doubt, once.
QString objection(const Doubt& doubt, const RequestScope& scope);
struct Shown {
    // The answer, with the truth above it if needed. That takes two signs: the answer reports a deed, and the request needed a
    // tool. So an honest answer is never altered.
    QString text;
    // The steps are shown open beside it, even "Steps done: 0": a tool tried to change something, a needed tool never ran, or
    // the answer is in doubt. The steps themselves are always true.
    bool showsSteps = false;
};
// The answer as the person sees it.
Shown checked(const QString& answer, const RequestScope& scope, AppLanguage language);

} // namespace orvane::HonestyFilter
