// The part of Markdown that documents use: headings, bullet points, bold words, and a title in the first line.
#pragma once

#include <QStringList>

#include <vector>

namespace orvane::DocumentMarkup {

struct Run {
    QString text;
    bool isBold = false;
    bool operator==(const Run&) const = default;
};

struct Line {
    enum class Kind { title, heading1, heading2, heading3, bullet, plain };
    Kind kind = Kind::plain;
    // Without the Markdown marks; a bullet point begins with "• ".
    std::vector<Run> runs;
    bool operator==(const Line&) const = default;

    bool isHeading() const { return kind != Kind::bullet && kind != Kind::plain; }
};

// Each line of the text is a paragraph. Empty lines only separate.
std::vector<Line> lines(const QString& text);
// "Total: **42** items"
std::vector<Run> runs(const QString& text);

} // namespace orvane::DocumentMarkup
