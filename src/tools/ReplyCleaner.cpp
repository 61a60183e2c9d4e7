#include "tools/ReplyCleaner.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::ReplyCleaner {

namespace {

struct Markers {
    QString opening, closing;
};
const Markers allMarkers[] = {
    {"<|channel>", "<channel|>"}, {"<think>", "</think>"}, {"<thought>", "</thought>"}};

// One pass from left to right. The text before and after a removed section may form a new opening marker, which counts.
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

// The length of the call at the start of a reply, as far as it has come. Inside the texts of a call, a marker is an
// ordinary word.
qsizetype callLength(const QString& reply) {
    int depth = 0;
    bool isInText = false;
    for (qsizetype i = 0; i < reply.size(); ++i) {
        auto letter = reply[i];
        if (isInText) {
            if (letter == '\\') ++i;
            isInText = letter != '"';
            continue;
        }
        isInText = letter == '"';
        if (letter == '{') ++depth;
        if (letter == '}') --depth;
        if (letter == '<' || depth <= 0) return letter == '}' ? i + 1 : 0;
    }
    return reply.size();
}

bool endsThinking(const QString& text) {
    return std::ranges::any_of(allMarkers, [&](auto& markers) { return text.contains(markers.closing); });
}

} // namespace

QString withoutThinking(const QString& reply) {
    auto text = reply.trimmed();
    if (auto length = callLength(text); length > 0 && !endsThinking(text.sliced(length)))
        return (text.first(length) + withoutThinking(text.sliced(length))).trimmed();
    for (const auto& markers : allMarkers) {
        text = withoutSections(text, markers);
        // The prompt may have opened the section.
        auto closing = text.indexOf(markers.closing);
        if (closing >= 0) text.remove(0, closing + markers.closing.size());
    }
    return text.trimmed();
}

std::optional<qsizetype> beforeRut(const QString& reply) {
    // Rulers, empty cells and a chorus are legitimate repetitions.
    constexpr qsizetype longestPhrase = 200, leastTimes = 8, leastLength = 240;
    for (qsizetype phrase = 2; phrase <= longestPhrase; ++phrase) {
        auto begin = reply.size();
        while (begin > phrase && reply[begin - 1] == reply[begin - 1 - phrase]) --begin;
        if (reply.size() - begin < std::max(leastLength, (leastTimes - 1) * phrase)) continue;
        // A call writes the end of a line as "\n", whose n is no letter.
        static const QRegularExpression letter(R"((?<!\\)[\p{L}\p{N}])");
        auto words = reply.sliced(begin - phrase, phrase);
        if (!letter.match(words + words, phrase).hasMatch()) continue;
        // Nobody knows which number was meant.
        static const QRegularExpression digits(R"(^\d+$)"), numberBefore(R"(\s*\d*$)");
        if (digits.match(words).hasMatch()) return numberBefore.match(reply.first(begin)).capturedStart();
        // Keep the phrase once, up to its end, wherever in the phrase the repetition was noticed.
        auto rest = reply.sliced(begin - 1, phrase + 1);
        static const QRegularExpression sentenceEnd("[.!?]"), wordEnd("(?<=\\S)(?=\\s)");
        auto end = sentenceEnd.match(rest).capturedEnd();
        if (end < 0) end = wordEnd.match(rest).capturedEnd();
        return begin - 1 + std::max<qsizetype>(end, 1);
    }
    return {};
}

bool isInsideThinking(const QString& reply) {
    auto call = callLength(reply);
    for (const auto& markers : allMarkers) {
        auto opening = reply.lastIndexOf(markers.opening);
        if (opening < call) continue;
        if (opening >= 0 && reply.indexOf(markers.closing, opening) < 0) return true;
    }
    return false;
}

} // namespace orvane::ReplyCleaner
