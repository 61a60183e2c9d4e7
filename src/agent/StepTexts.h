// A request's steps in words for people: what is being done, what waits for approval, what came of it. Read
// off the tool calls and their results.
#pragma once

#include "foundation/AppLanguage.h"
#include "tools/Tool.h"

#include <QUrl>

namespace orvane::StepTexts {

// A web page behind an answer.
struct Source {
    QString domain;
    std::optional<QUrl> url;
    bool operator==(const Source&) const = default;
};

// "Search: weather in Huế".
QString title(const ToolCall& call, AppLanguage language);
// What the assistant does now: "Searching the web…".
QString step(const QString& tool, AppLanguage language);
// Whether the tool is given instructions that are carried out, now or later.
bool isCarriedOut(const QString& tool);
// What the person is asked to approve; instructions whole.
QString preview(const ToolCall& call);
// The line under a finished step, where there is something to say.
std::optional<QString> outcome(const ToolCall& call, const ToolResult& result, AppLanguage language);

// The title after "Now playing:".
std::optional<QString> trackTitle(const QString& output);
// The numbered sources of a web answer, each domain once, four at most:
// "[1] Title — domain <https://address>".
std::vector<Source> sources(const QString& output);
// The app and window that a reading of the screen was about.
std::optional<QString> lookedAt(const QString& output);

} // namespace orvane::StepTexts
