// What Orvane must know of a tool beyond how it is called: for which requests the model is shown it, what a run of it
// counts as, and how people read of it. Each tool says it where it is defined, and nothing else lists tools by name.
#pragma once

#include "base/Phrases.h"
#include "foundation/L10n.h"
#include "request/Need.h"
#include "tools/ToolCall.h"

#include <functional>

namespace orvane {

struct ToolNature {
    // ---- When the model is shown it

    // For every request; else for those that need one of these.
    bool alwaysShown = false;
    std::set<Need> needs;

    // ---- What a run counts as

    // Something is different afterwards: the same call may then be made again.
    bool changesSomething = true;
    // It can be what a step of a plan asks for; looking around is not.
    bool isAction = true;
    // It reads something that the answer can rest on.
    bool readsForAnswer = false;
    // It tells what is there, and not what that holds.
    bool onlyNames = false;
    // It works out a figure, which a small model had better not do by itself.
    bool calculates = false;
    // It serves the model's own work alone, such as its plan: nothing is done or known by it.
    bool isBookkeeping = false;
    // The steps of a plan that it does by itself, by the words that they hold.
    Phrases finishes{};
    // A model that makes the same call so many times is told, and stopped at the next.
    int mostRepeats = 3;

    // Its results show what others wrote. The request is tainted from then on.
    bool taints = false;
    // They are the person's own words, where no outside text can have put them there.
    bool readsOwnWords = false;
    // They tell of the person, their files or their computer: no web page is given any of it unasked.
    bool isPrivate = false;

    // ---- What an answer may claim after it

    // What its success always proves.
    std::set<Deed> proves;
    // It sends in the person's name.
    bool sends = false;

    // ---- How people read of it

    // The title of its step, and what follows it: "Search: weather in Huế".
    std::optional<L10n::Key> title;
    QString (*titleDetail)(const ToolCall&) = nullptr;
    // In its place, where the arguments decide: on or off.
    L10n::Key (*titleByCall)(const ToolCall&) = nullptr;
    // While it works; absent: "Working…".
    std::optional<L10n::Key> doing;
    // What stands above its approval, in place of the title.
    std::optional<L10n::Key> asks;
    // It is given instructions that are carried out, now or later: the person must be able to read all of them.
    bool carriesOutInstructions = false;
    // A command line.
    bool runsCommand = false;
    // A text is typed into the window that the person works in.
    bool types = false;
    // Its approval is given in a window of its own.
    bool hasPreview = false;
    // What came of it, for the line under its step.
    std::optional<QString> (*outcome)(const ToolCall&, const ToolResult&, AppLanguage) = nullptr;
    // The result is a track that plays now, or has numbered web sources.
    bool playsTrack = false;
    bool citesSources = false;
    // How the conversation remembers a run; absent: by its name.
    QString (*trace)(const ToolCall&, const ToolResult&) = nullptr;

    // For tools that change nothing: those that look around, and those that read what an answer can rest on.
    static ToolNature looking() { return {.changesSomething = false, .isAction = false}; }
    static ToolNature reading() { return {.changesSomething = false, .readsForAnswer = true}; }
};

} // namespace orvane
