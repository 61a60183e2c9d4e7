// Describes a request's steps to people: what is being done, what waits for approval, and the outcome. Each tool has its
// own words in its nature; shared ones are here.
#pragma once

#include "foundation/AppLanguage.h"
#include "tools/Tool.h"

#include <QUrl>

namespace orvane::StepTexts {

// A web page behind an answer.
struct Source {
    QString domain;
    std::optional<QUrl> url;
    // As the answer cites it: "[1]", or "[1][3]" for two pages of one site.
    QString numbers;
    bool operator==(const Source&) const = default;
};

// "Search: weather in Huế".
QString title(const ToolCall& call, const ToolNature& tool, AppLanguage language);
// The current step: "Searching the web…".
QString step(const ToolNature& tool, AppLanguage language);
// The approval for writing a file: which file, whether it replaces another, and the text.
QString writing(const QString& path, const QString& text, AppLanguage language);
// The whole text that the person is asked to approve.
QString preview(const ToolCall& call, const ToolNature& tool, AppLanguage language);
// The line under a finished step, if there is something to say.
std::optional<QString> outcome(const ToolRun& run, AppLanguage language);

// ---- Words that several tools share

// An argument, shortened; the site of the argument "url"; the name of the file in "path".
QString query(const ToolCall& call);
QString name(const ToolCall& call);
QString to(const ToolCall& call);
QString site(const ToolCall& call);
QString file(const ToolCall& call);
QString fileName(const QString& path);

// The title after "Now playing:".
std::optional<QString> trackTitle(const QString& output);
// The numbered sources of a web answer, each domain once, four at most:
// "[1] Title — domain <https://address>".
std::vector<Source> sources(const QString& output);
// The app and the window that were read.
std::optional<QString> lookedAt(const QString& output);
// How the conversation remembers a run: "open_app(Notes)". Uses the argument's first line, or else `otherwise`.
QString trace(const ToolCall& call, const char* argument, const char* otherwise);
// "set_alarm(when=7:30, label=Wake up; backup in Reminders)": each label with its argument, then the place.
QString trace(const ToolCall& call, std::initializer_list<std::pair<const char*, const char*>> labelled,
              const char* where);

} // namespace orvane::StepTexts
