#include "tools/ReplyCleaner.h"

namespace orvane::ReplyCleaner {

namespace {

struct Markers {
    QString opening, closing;
};
const Markers allMarkers[] = {
    {"<|channel>", "<channel|>"}, {"<think>", "</think>"}, {"<thought>", "</thought>"}};

// One pass from left to right: what is left before and after a section may form a new opening marker, which
// counts.
QString withoutSections(const QString& text, const Markers& markers) {
    if (!text.contains(markers.opening)) return text;
    QString left;
    left.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        left += text[i];
        if (text[i] != '>' || !left.endsWith(markers.opening)) continue;
        left.chop(markers.opening.size());
        auto closing = text.indexOf(markers.closing, i + 1);
        if (closing < 0) break;
        i = closing + markers.closing.size() - 1;
    }
    return left;
}

} // namespace

QString withoutThinking(const QString& reply) {
    auto text = reply;
    for (const auto& markers : allMarkers) {
        text = withoutSections(text, markers);
        // The section may have been opened by the prompt.
        auto closing = text.indexOf(markers.closing);
        if (closing >= 0) text.remove(0, closing + markers.closing.size());
    }
    return text.trimmed();
}

bool isInsideThinking(const QString& reply) {
    for (const auto& markers : allMarkers) {
        auto opening = reply.lastIndexOf(markers.opening);
        if (opening >= 0 && reply.indexOf(markers.closing, opening) < 0) return true;
    }
    return false;
}

} // namespace orvane::ReplyCleaner
