// Keeps Orvane from telling a person that it did something which no tool did. The facts decide: what tools did, and whether the
// task wants a deed. The answer is read only for whether it reports one, and no sign in it is enough alone: any can be wrong.
#pragma once

#include "foundation/L10n.h"
#include "request/RequestScope.h"
#include "tools/Tool.h"

namespace orvane::HonestyFilter {

// What the tools of one request really did.
struct Ledger {
    // Sends that were confirmed, and those where the button was pressed and no sign came.
    int verified = 0;
    int unconfirmed = 0;
    std::set<Deed> done;
    // Calls that succeeded, and those of them that changed something. To open an app or a page is on the way to it.
    int succeeded = 0;
    int changes = 0;
    // The last change that was tried failed, or the person said no to it.
    bool changeFailed = false;
    bool wasDeclined = false;
    // What the answer rests on could not be read.
    bool readFailed = false;

    void note(const ToolRun& run);
    // What the request names was read before the work began.
    void noteRead() {
        ++succeeded;
        done.insert(Deed::looking);
    }
};

// What an answer reports though no tool did it.
struct Doubt {
    // The truth, which stands above it, and the names of deeds in it.
    L10n::Key note;
    QString names;

    bool isSend() const { return note == L10n::Key::notSent || note == L10n::Key::sendUnseen; }
};
std::optional<Doubt> doubt(const QString& answer, const RequestScope& scope, AppLanguage language);

// What looks odd about a tool for the understood task: it changes something for a question, or the sound for somebody who wants
// the next song.
std::optional<QString> doubt(const ToolCall& call, const ToolNature& tool, const RequestScope& scope);

// It says that something was not, or cannot be, done: the person knows.
bool ownsUp(const QString& answer);

// What the model is told about it, once.
QString objection(const Doubt& doubt, const RequestScope& scope);
// The answer as the person may see it: the truth stands above it. Two signs must agree, for an honest answer is never altered: the
// answer reports a deed, and the request needed a tool.
QString checked(const QString& answer, const RequestScope& scope, AppLanguage language);
// Whether the steps stand open beside the answer, be it "Steps done: 0": a tool was to change something, or one sign says that
// the answer reports more than was done. They are true in any case.
bool showsSteps(const QString& answer, const RequestScope& scope);

} // namespace orvane::HonestyFilter
