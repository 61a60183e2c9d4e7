// What Orvane must know of a tool beyond its call: which requests show it, what a run counts as, and how people read of it.
// Each tool states this in its definition. No other code lists tools by name.
#pragma once

#include "base/Phrases.h"
#include "foundation/L10n.h"
#include "request/Need.h"
#include "tools/ToolCall.h"

#include <functional>

namespace orvane {

struct ToolNature {
    // ---- Which requests show it to the model

    // True: for every request. Otherwise for requests with one of these needs.
    bool alwaysShown = false;
    std::set<Need> needs;

    // ---- What a run counts as

    // Something is different afterwards, so the same call may be repeated.
    bool changesSomething = true;
    // A step of a plan can ask for it. Looking around does not count.
    bool isAction = true;
    // The answer can rest on what it reads.
    bool readsForAnswer = false;
    // It lists names, not contents.
    bool onlyNames = false;
    // It calculates a figure. Small models calculate badly.
    bool calculates = false;
    // It only serves the model's own work, such as its plan. It does and reads nothing for the person.
    bool isBookkeeping = false;
    // Words of the plan steps that this tool finishes by itself.
    Phrases finishes{};
    // After this many equal calls the model is warned, and the next one stops it.
    int mostRepeats = 3;

    // Its results show outside text, which taints the request.
    bool taints = false;
    // The results are the person's own words, unless outside text can have put them there.
    bool readsOwnWords = false;
    // The results tell of the person, their files or their computer. No web page gets them without a question.
    bool isPrivate = false;

    // ---- What an answer may claim after it

    // The deeds that its success always proves.
    std::set<Deed> proves;
    // It sends in the person's name.
    bool sends = false;

    // ---- What people see of it

    // The title of its step, and what follows it: "Search: weather in Huế".
    std::optional<L10n::Key> title;
    QString (*titleDetail)(const ToolCall&) = nullptr;
    // Replaces `title` where the arguments decide: on or off.
    L10n::Key (*titleByCall)(const ToolCall&) = nullptr;
    // Shown while it works. Absent: "Working…".
    std::optional<L10n::Key> doing;
    // The heading of its approval, in place of the title.
    std::optional<L10n::Key> asks;
    // It gets instructions that are carried out now or later, so the person must be able to read all of them.
    bool carriesOutInstructions = false;
    bool runsCommand = false;
    // It types a text into the window that the person works in.
    bool types = false;
    // Its approval has a window of its own.
    bool hasPreview = false;
    // The outcome, for the line under its step.
    std::optional<QString> (*outcome)(const ToolCall&, const ToolResult&, AppLanguage) = nullptr;
    // The result is a track that now plays, or has numbered web sources.
    bool playsTrack = false;
    bool citesSources = false;
    // How the conversation remembers a run. Absent: by the tool's name.
    QString (*trace)(const ToolCall&, const ToolResult&) = nullptr;

    // For tools that change nothing: `looking` looks around, `reading` reads what an answer can rest on.
    static ToolNature looking() { return {.changesSomething = false, .isAction = false}; }
    static ToolNature reading() { return {.changesSomething = false, .readsForAnswer = true}; }
};

} // namespace orvane
