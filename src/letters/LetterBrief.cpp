/*
 * Checks a letter against the sender's own papers and takes out what they do not bear out. A model
 * lists the doubtful statements as quotes, and the sentences that hold them are then cut by
 * comparing folded texts, without a model. A separate search finds the sender's name as the CV
 * spells it.
 */
#include "letters/LetterBrief.h"

#include "base/Text.h"
#include "inference/ModelReading.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <set>

namespace orvane::LetterBrief {

std::vector<Message> groundingPrompt(const QString& letter, const std::vector<QString>& documents,
                                     const QString& words) {
    std::vector<QString> parts{"The sender's words:\n" + words};
    for (const auto& document : documents)
        parts.push_back("The sender's document:\n" + Text::first(document, 6000));
    parts.push_back("The letter:\n" + letter);
    return {Message::system(
                "Below are the sender's own documents and words, then a letter written in their name. List "
                "each statement the letter makes about the sender — skills, tools, experience, years, "
                "numbers, roles, employers, education, achievements — that the documents and words do not "
                "support. Saying that a file is attached, or that the sender wants the job, is not a claim. "
                "Reply with JSON only: {\"unsupported\": [\"<the statement, quoted exactly from the "
                "letter>\"]}"),
            Message::user(Text::joined(parts, "\n\n"))};
}

Task<std::vector<QString>> unsupported(QString letter, std::vector<QString> documents, QString words,
                                       InferenceProvider& provider, Clock& clock, RequestScope scope) {
    std::vector<QString> statements;
    // Without documents there is nothing to check against, so the model is not asked.
    if (documents.empty()) co_return statements;
    GenerateRequest request{.messages = groundingPrompt(letter, documents, words),
                            .maxTokens = 300,
                            .reading = true,
                            .prefixSlot = GenerateRequest::PrefixSlot::understanding};
    auto reply = co_await ModelReading::reply(provider, clock, request, 20s, scope);
    // An unusable reply becomes an empty object, which has no list, so the result is empty and
    // nothing gets cut.
    auto object = ModelReading::json(reply).value_or(JsonObject());
    auto* list = object["unsupported"].array();
    for (const auto& one : list ? *list : JsonArray()) {
        auto statement = one.stringValue().value_or("").trimmed();
        // Skip statements that are not in the letter: the model made them up.
        if (Text::length(statement) > 2 && Text::fold(letter).contains(Text::fold(statement)))
            statements.push_back(statement);
    }
    co_return statements;
}

// ---- Cutting

std::vector<QString> sentences(const QString& line) {
    // A mark ends a sentence only before a blank or the line's end, so the dot in "3.5" does not.
    // The second pattern looks at the text up to the cut for a single letter or a listed short
    // form with its dot.
    static const QRegularExpression end(R"([.!?…]+["”')]*(?:\s+|$))"),
        abbreviated(R"((?:^|[\s(])(\p{L}|mr|mrs|ms|dr|st|no|vs|ths|ts|tp|e\.g|i\.e)\.\s+$)",
                    QRegularExpression::CaseInsensitiveOption);
    std::vector<QString> sentences;
    qsizetype start = 0;
    for (auto found = end.globalMatch(line); found.hasNext();) {
        auto next = found.next().capturedEnd();
        // The start stays where it was, so "Mr. " is joined to the words after it. At the line's
        // end there is nothing to join.
        if (next < line.size() && line.first(next).contains(abbreviated)) continue;
        sentences.push_back(line.sliced(start, next - start));
        start = next;
    }
    if (start < line.size()) sentences.push_back(line.sliced(start));
    return sentences;
}

QString without(const std::vector<QString>& statements, const QString& letter) {
    std::vector<QString> folded;
    for (const auto& statement : statements) folded.push_back(Text::fold(statement));
    auto claims = [&](const QString& sentence) {
        auto text = Text::fold(sentence);
        return !text.isEmpty() && std::ranges::any_of(folded, [&](const QString& statement) {
            return text.contains(statement) || (text.size() > 11 && statement.contains(text));
        });
    };
    QStringList lines;
    for (const auto& line : letter.split('\n')) {
        auto kept = sentences(line);
        bool isCut = std::erase_if(kept, claims) > 0;
        // Lines that lose nothing keep their spacing. One that loses everything stays as an empty
        // line, and the pattern below shrinks the wider gap this leaves to one blank line.
        lines.append(isCut ? Text::trimmedSpaces(Text::joined(kept, "")) : line);
    }
    static const QRegularExpression gap("\n{3,}");
    return lines.join('\n').replace(gap, "\n\n");
}

// ---- The sender's name

std::optional<QString> name(const QString& cv, const QString& known) {
    auto words = Text::fold(known).split(' ', Qt::SkipEmptyParts);
    std::set<QString> knownWords(words.begin(), words.end());
    int read = 0;
    for (const auto& one : cv.split('\n')) {
        auto line = one.simplified();
        if (line.isEmpty()) continue;
        // Blank lines do not count towards the four. A name further down may be that of a referee
        // or an employer.
        if (++read > 4) break;
        auto parts = line.split(' ');
        // Each word must be among the known ones, in any order, so a heading such as "Curriculum
        // Vitae" is passed over unless its words are known.
        bool isName =
            parts.size() >= 2 && parts.size() <= 5
            && std::ranges::all_of(line, [](QChar c) { return c.isLetter() || c.isMark() || c == ' '; })
            && std::ranges::all_of(parts, [&](auto& part) { return knownWords.contains(Text::fold(part)); });
        if (!isName) continue;
        // A name in mixed case is returned as the CV has it. One in capitals is lowered after each
        // first letter: "NGUYỄN VĂN AN" becomes "Nguyễn Văn An".
        if (line != line.toUpper()) return line;
        for (auto& part : parts)
            part = Text::first(part, 1) + part.sliced(Text::first(part, 1).size()).toLower();
        return parts.join(' ');
    }
    return {};
}

} // namespace orvane::LetterBrief
