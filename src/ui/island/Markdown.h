// The light markup of answers: emphasis, code and links within a line, and web addresses by themselves. Everything else stays as it was
// written, line breaks and blanks included, and nothing of the text can become markup of its own.
#pragma once

#include <QString>
#include <QUrl>

#include <vector>

namespace orvane::Markdown {

struct Run {
    QString text;
    bool strong = false;
    bool emphasis = false;
    bool struck = false;
    bool code = false;
    QString link;
    bool operator==(const Run&) const = default;
};

// Markers without a partner stay in the text, so a half-written answer reads well too.
std::vector<Run> attributed(const QString& text);
// The text without its markup, for other apps and for screen readers. Links say where they lead.
QString plain(const QString& text);

// In the few tags that every view of text knows. Only links that people can open are links.
QString html(const QString& text);
// For views of whole documents: there a long list item wraps below its own words, and lines of code stand apart.
QString page(const std::vector<Run>& runs);

// Whether a link in somebody's text may be opened: web pages and letters, nothing that starts anything.
bool opens(const QUrl& url);

} // namespace orvane::Markdown
