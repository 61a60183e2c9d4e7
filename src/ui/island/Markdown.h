// The light markup of answers: emphasis, code and links within a line, and plain web addresses. Everything else stays as it
// was written, line breaks and spaces included, and the text cannot bring in HTML.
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

// Uses only tags that every text view knows. Only links that may be opened become links.
QString html(const QString& text);
// For views of whole documents, where list items are indented and code blocks stand apart.
QString page(const std::vector<Run>& runs);

// Whether a link may be opened: only web and mail addresses, nothing that starts a program.
bool opens(const QUrl& url);

} // namespace orvane::Markdown
