/*
 * Splits names and speech into folded words, reads a request into a `Query`, and rates file names
 * against it. `query` takes phrases out of the text in a fixed order: those for a CV, those for
 * kinds of files, then single endings and fillers; the rest are the words to look for. `score`
 * accepts loose fits, `holdsWords` tells the closer ones, and `namedByPerson` checks a name
 * against what the person said.
 */
#include "documents/FileNames.h"

#include "base/Text.h"
#include "formats/FileKind.h"

#include <algorithm>

namespace orvane::FileNames {

namespace {

// All folded.
const std::set<QString> fillers{"file", "files", "tep", "tap", "tin",        "tai",  "lieu", "document",
                                "doc",  "my",    "the", "of",  "a",          "cua",  "toi",  "minh",
                                "em",   "anh",   "chi", "ban", "attachment", "dinh", "kem"};
// "so yeu ly lich" must come before "ly lich": taken out second, it would leave "so yeu" behind as
// words to look for.
const std::vector<QString> cvPhrases{"cv", "resume", "curriculum vitae", "so yeu ly lich", "ly lich"};

// Longer phrases first: "hinh anh" holds "hinh".
struct LongerFirst {
    // The text decides between phrases of one length; without that the map would take them for the
    // same key.
    bool operator()(const QString& one, const QString& other) const {
        return one.size() != other.size() ? one.size() > other.size() : one < other;
    }
};
// People's words for kinds of files, with the usual endings.
const auto& kindWords() {
    static const auto words = [] {
        std::map<QString, std::set<QString>, LongerFirst> words;
        for (const auto& kind : FileKind::all()) {
            for (const auto& word : kind.words) words[word].insert(kind.endings.begin(), kind.endings.end());
        }
        return words;
    }();
    return words;
}

// With a blank on either side, so that phrases are found as whole words.
QString padded(const std::vector<QString>& words) { return " " + Text::joined(words, " ") + " "; }

// One blank stays, so the neighbours can still be found: " my cv plan " becomes " my plan ".
bool take(QString& words, const QString& phrase) {
    auto size = words.size();
    words.replace(" " + phrase + " ", " ");
    return words.size() != size;
}

bool namesCV(const std::vector<QString>& words) {
    auto text = padded(words);
    return std::ranges::any_of(cvPhrases, [&](auto& phrase) { return text.contains(" " + phrase + " "); });
}

bool contains(const std::vector<QString>& words, const QString& word) {
    return std::ranges::find(words, word) != words.end();
}

std::vector<QString> wordsOfName(const QString& file) { return words(withoutEnding(file.section('/', -1))); }

// Whether all words asked for are in the name. Words of four letters or more may be part of longer ones.
bool allAmong(const std::vector<QString>& asked, const std::vector<QString>& words) {
    auto together = Text::joined(words, "");
    return std::ranges::all_of(asked, [&](const QString& word) {
        return contains(words, word) || (word.size() > 3 && together.contains(word));
    });
}

// Whether the text is several whole words in one: "báo cáo" names "baocao". The last word may be longer.
bool standsIn(const std::vector<QString>& words, const QString& text) {
    constexpr qsizetype longEnoughToGoOn = 4;
    // A run begins at a word and grows at least to the length of `text`. "plan" fits "planning",
    // but "pho" is too short to go on and does not fit "phone".
    for (auto first = words.begin(); first != words.end(); ++first) {
        QString run;
        for (auto word = first; word != words.end() && run.size() < text.size(); ++word) run += *word;
        if (run == text || (text.size() >= longEnoughToGoOn && run.startsWith(text))) return true;
    }
    return false;
}

} // namespace

std::vector<QString> words(const QString& text) {
    std::vector<QString> words;
    QString current;
    auto close = [&] {
        if (auto folded = Text::fold(current); !folded.isEmpty()) words.push_back(folded);
        current.clear();
    };
    QChar last;
    for (QChar c : Text::composed(text)) {
        // A mark belongs to the letter before it and leaves `last` alone, so the case of that
        // letter still decides where a word ends.
        if (c.isMark() && !current.isEmpty()) {
            current += c;
            continue;
        }
        if (!c.isLetterOrNumber()) {
            close();
            continue;
        }
        if (!current.isEmpty() && ((last.isLower() && c.isUpper()) || last.isNumber() != c.isNumber()))
            close();
        current += c;
        last = c;
    }
    close();
    return words;
}

Query query(const QString& name, Endings counted) {
    Query query;
    bool hasEnding = FileKind::of(name).isKnown();
    if (hasEnding) query.ending = FileKind::ending(name);
    auto rest = padded(words(hasEnding ? withoutEnding(name) : name));
    // `|=` calls `take` even when a phrase was found already, so the others are removed too.
    for (const auto& phrase : cvPhrases) query.wantsCV |= take(rest, phrase);
    for (const auto& [phrase, endings] : kindWords()) {
        if (take(rest, phrase)) query.kinds.insert(endings.begin(), endings.end());
    }
    for (const auto& word : rest.split(' ', Qt::SkipEmptyParts)) {
        // Under `written` such a word goes on as an ordinary one. A known ending after a dot wins
        // over a spoken one, which is dropped.
        if (counted == Endings::said && FileKind::said(word)) {
            if (!hasEnding) query.ending = word;
        } else if (!fillers.contains(word) && !contains(query.words, word)) {
            query.words.push_back(word);
        }
    }
    return query;
}

std::optional<int> score(const QString& file, const Query& query) {
    if (query.isEmpty()) return {};
    auto ending = FileKind::ending(file);
    bool hasEnding = !query.ending || ending == *query.ending || (query.ending == "doc" && ending == "docx");
    if (!hasEnding) return {};
    auto name = wordsOfName(file);
    auto together = Text::joined(name, ""), asked = Text::joined(query.words, "");
    // The joined test lets "bao cao" fit "baocao.pdf", where "bao" alone is too short to be sought
    // inside a longer word.
    if (!allAmong(query.words, name) && !together.contains(asked)) return {};
    bool isCV = query.wantsCV && namesCV(name);
    // Without words every name passes the test above, so a mere "my CV" must take only names that
    // say CV.
    if (query.words.empty() && !isCV) return {};
    // Zero is still a fit. For "my CV", "CV.pdf" gets 10 + 1 = 11 and "CV.docx" 10.
    return (isCV ? 10 : 0) + (query.ending ? 2 : 0) + (ending == "pdf" ? 1 : 0)
           + (query.kinds.contains(ending) ? 3 : 0);
}

bool holdsWords(const QString& file, const Query& query) {
    auto name = wordsOfName(file);
    return allAmong(query.words, name) || standsIn(name, Text::joined(query.words, ""));
}

bool namedByPerson(const QString& name, const std::vector<QString>& said) {
    auto query = FileNames::query(name);
    // A name of fillers alone, like "my file", names nothing.
    if (query.isEmpty()) return false;
    std::vector<QString> all;
    for (const auto& text : said) {
        auto more = words(text);
        all.insert(all.end(), more.begin(), more.end());
    }
    if (query.wantsCV && !namesCV(all)) return false;
    // The words may come in any order. The second test is for "bao cao" where the person wrote
    // "baocao": "bao" is too short to match the beginning of a word.
    return std::ranges::all_of(query.words, [&](const QString& word) { return standsIn(all, word); })
           || standsIn(all, Text::joined(query.words, ""));
}

std::vector<QString> withoutFillers(std::vector<QString> words) {
    std::erase_if(words, [](const QString& word) { return fillers.contains(word); });
    return words;
}

QString withoutEnding(const QString& name) {
    // A dot at the start begins no ending, so ".profile" stays whole. Expects a name and not a
    // path, where a dot in a folder could be the last one.
    auto dot = name.lastIndexOf('.');
    return dot > 0 ? name.first(dot) : name;
}

} // namespace orvane::FileNames
