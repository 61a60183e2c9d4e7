#include "agent/Claims.h"

#include <QHash>
#include <QRegularExpression>

#include <algorithm>
#include <optional>

namespace orvane {

namespace {

enum Role : unsigned {
    negation = 1 << 0,
    // What follows is planned, wanted or asked, not done.
    hedge = 1 << 1,
    // May stand between a hedge and what it hedges.
    filler = 1 << 2,
    continuation = 1 << 3,
    // May stand between a verb and its subject.
    adverb = 1 << 4,
    passive = 1 << 5,
    present = 1 << 6,
    // Subjects: the assistant, other people, and what an assistant sends for somebody.
    assistant = 1 << 7,
    other = 1 << 8,
    sendable = 1 << 9,
    // What follows is somebody's report.
    report = 1 << 10,
};

// Apostrophes are left out, in answers too.
constexpr std::pair<unsigned, const char*> vocabulary[] = {
    {negation, "not never no nothing unable cannot cant couldnt didnt havent hasnt isnt wasnt werent wont "
               "chưa không chẳng"},
    {hedge, "as if whether before will would should could might must can want to coi nếu sẽ để muốn"},
    {filler, "it them be was were is are has have had been là nó được"},
    {continuation, "and then và rồi"},
    {adverb, "have has had just already also now successfully đã vừa mới cũng xong dạ vâng"},
    {passive, "was were is are am be been its thats được bị"},
    {present, "is are"},
    {assistant, "i im ive id we weve orvane tôi toi mình em"},
    {other, "he she they you youve who that which someone somebody everyone bạn anh chị họ ai cô ông bà"},
    {sendable, "email emails mail message messages letter reply text it invitation report file files photo "
               "photos slide slides post comment summary everything thư tin nhắn bài tệp nó ảnh đơn báo"},
    {report, "says said writes once after until sure according whether if when theo do"},
};

// Accents count here: Minh is a name, "mình" the assistant.
unsigned rolesOf(const Phrases::Word& word) {
    static const auto known = [] {
        QHash<QString, unsigned> known;
        for (const auto& [role, words] : vocabulary) {
            for (const auto& word : Phrases::wordsOf(words)) known[word.folded + word.accents] |= role;
        }
        return known;
    }();
    return known.value(word.accents.isEmpty() ? word.folded : word.folded + word.accents);
}

using Place = std::vector<Claims::Word>::const_iterator;

bool means(const Claims::Word& word, const Phrases::Word& claimed) { return word.means(claimed); }

bool has(Place from, Place to, unsigned role) {
    return std::any_of(from, to, [&](const Claims::Word& word) { return word.roles & role; });
}

// "Not sent", "will be sent", "if it was sent": the words just before take the claim back. "Nothing was approved and
// sent" does it with its subject.
bool isTakenBack(const Claims::Clause& whole, Place claim, Place end, bool saysNot) {
    static const QRegularExpression nothing(R"(\b(?:nothing|chua co|khong co) )");
    if (QStringView(whole.text).first(claim->start).contains(nothing)) return true;
    auto clause = whole.words.begin();
    auto first = claim - std::min<ptrdiff_t>(3, claim - clause);
    if (has(first, saysNot ? claim : end, negation)) return true;
    for (auto word = first; word != claim; ++word) {
        if (!(word->roles & hedge)) continue;
        bool isNextToIt =
            std::all_of(word + 1, claim, [](const Claims::Word& word) { return word.roles & filler; });
        if (isNextToIt || claim->roles & continuation) return true;
    }
    return false;
}

// "By Lan", "to you", "last week", "in 1971": what follows a verb that is no deed of the assistant in this request.
bool tellsOfAnother(QStringView rest) {
    static const QRegularExpression marks(
        R"(^because|^due to|^vi |^back |^(?:to )?you\b|^yesterday|^on (?:\w+ )?\d|^on \w+day\b|^(?:di )?(?:vao )?(?:hom (?:qua|kia|thu (?:hai|ba|tu|nam|sau|bay))|ngay \d|nam \d))"
        R"(|\b(?:minutes?|hours?|days?|weeks?) ago\b|\bearlier\b|\blast (?:week|\w+day)|\b(?:in|nam) (?:\w+ )?\d{4}\b|\b(?:by|boi) (?!e?mail|text|phone))");
    return marks.match(rest.first(std::min<qsizetype>(rest.size(), 100))).hasMatch();
}

// "Deleted files stay in the trash."
bool describesThings(QStringView rest) {
    static const QRegularExpression things(
        R"(^\w+s (?:stay|remain|go|get|have|are|were|can|cannot|may|will|still|sell|cost|look|need|must|should|use|keep)\b)");
    return things.match(rest).hasMatch();
}

QStringView textFrom(const Claims::Clause& clause, Place word) {
    return word == clause.words.end() ? QStringView() : QStringView(clause.text).sliced(word->start);
}

// Whose deed a clause tells of: the assistant's when it is the subject, or when no one else can be.
bool isOfTheAssistant(const Claims::Clause& clause, Place claim, Place end, Claims::Teller teller) {
    auto first = clause.words.begin();
    auto start = claim;
    while (start != first && (start - 1)->roles & (adverb | passive)) --start;
    bool isPassive = has(start, end, passive);
    const auto& verb = (end - 1)->folded;
    if (isPassive && verb == "called") return false;
    bool onlyOfItself = teller == Claims::Teller::assistant;
    auto rest = textFrom(clause, end);
    if (start == first && describesThings(rest)) return false;
    if (start == first) return !onlyOfItself || (clause.isSentence && !isPassive);

    auto subject = (start - 1)->roles;
    if (subject & assistant) return true;
    if (onlyOfItself) return (subject | claim->roles) & continuation && has(first, start, assistant);
    if (subject & other && !isPassive) return false;
    if ((subject | claim->roles) & continuation) {
        return has(first, start, assistant) || !(isPassive || first->roles & other);
    }
    if (clause.isReported || has(first, start, report) || tellsOfAnother(rest)) return false;
    // "A file called budget.xlsx."
    if (verb == "called") return false;
    if (has(first, start, sendable)) return true;
    // A thing that is not known: "the recipe has been sent", while signals are sent to the brain and parcels delivered.
    if (isPassive) return verb != "delivered" && !has(start, claim, present);
    // "Photos sent to Lan", but not "Anna added the event to her calendar".
    return end - claim == 1 && rest.startsWith(u"to ");
}

} // namespace

Claims::Answer::Answer(QString text) {
    // What is quoted, and a letter that stands in the answer, are not the assistant's own words.
    static const QRegularExpression quoted(
        R"(["“„][^"“”„\n]+["”]|\n(?:Dear|Hi|Hello|Chào|Kính gửi|Thân gửi|Gửi) [^\n]{1,60}\n[\s\S]*)");
    static const QString clauseEnds = ",.;:!?\n—–()";
    text.remove(quoted).remove('\'').remove(u'’');
    static const QString sentenceEnds = ".!?\n";
    // "Done, opened Spotify": the sentence begins after it.
    static const Phrases openings{"done",     "ok",      "okay",  "sure",     "all set",
                                  "all done", "alright", "great", "yes",      "xong",
                                  "xong rồi", "vâng",    "dạ",    "được rồi", "rồi"};
    bool isOpened = false, isReported = false;
    for (qsizetype start = 0, end = 0; start < text.size(); start = end + 1) {
        end = start;
        // The dot in "a.txt" ends nothing.
        auto endsHere = [&] {
            bool isInWord = text[end] == u'.' && end + 1 < text.size() && text[end + 1].isLetterOrNumber();
            return clauseEnds.contains(text[end]) && !isInWord;
        };
        while (end < text.size() && !endsHere()) ++end;
        auto mark = end < text.size() ? text[end] : QChar(u'.');
        bool begins = start == 0 || sentenceEnds.contains(text[start - 1]) || isOpened;
        auto clause = text.sliced(start, end - start);
        // "According to Lan, it was paid."
        static const QRegularExpression source(R"(^\s*(?:according to|theo)\b)",
                                               QRegularExpression::CaseInsensitiveOption);
        isReported = clause.contains(source) || (isReported && !begins);
        isOpened = begins && (clause.trimmed().isEmpty() || openings.contains(clause));
        // The shortest claim has four letters.
        if (mark != '?' && end - start >= 4) add(clause, begins && mark != ':', isReported);
    }
}

void Claims::Answer::add(const QString& text, bool isSentence, bool isReported) {
    auto written = Phrases::wordsOf(text);
    Clause clause{.isSentence = isSentence, .isReported = isReported};
    clause.words.reserve(written.size());
    clause.text.reserve(text.size() + 1);
    for (auto& word : written) {
        auto roles = rolesOf(word);
        auto start = clause.text.size();
        clause.text.append(word.folded).append(' ');
        m_words.insert(word.folded);
        clause.words.push_back({std::move(word), roles, start});
    }
    m_clauses.push_back(std::move(clause));
}

Claims::Claims(const QString& phrases, const QString& unless) {
    if (!unless.isEmpty()) m_unless.emplace(unless);
    for (const auto& phrase : phrases.split(',')) {
        auto& [parts, saysNot] = m_phrases.emplace_back();
        for (const auto& part : phrase.split(u'…')) {
            parts.push_back(Phrases::wordsOf(part));
            saysNot |= std::ranges::any_of(parts.back(), [](auto& word) { return rolesOf(word) & negation; });
        }
    }
}

// Where the last part of a phrase ends, when the others follow the first as they should.
static std::optional<Place> endOf(const std::vector<std::vector<Phrases::Word>>& parts, Place place,
                                  Place last) {
    constexpr ptrdiff_t longestGap = 4;
    for (auto part = parts.begin() + 1; part != parts.end(); ++part) {
        auto until = place + std::min(last - place, longestGap + std::ssize(*part));
        auto found = std::search(place, until, part->begin(), part->end(), means);
        if (found == until) return {};
        place = found + std::ssize(*part);
    }
    return place;
}

bool Claims::areIn(const Answer& answer, Teller teller) const {
    for (const auto& [parts, saysNot] : m_phrases) {
        const auto& verb = parts.front();
        if (!answer.m_words.contains(verb.front().folded)) continue;
        for (const auto& clause : answer.m_clauses) {
            auto first = clause.words.begin(), last = clause.words.end();
            for (auto from = first;; ++from) {
                from = std::search(from, last, verb.begin(), verb.end(), means);
                if (from == last) break;
                auto end = endOf(parts, from + std::ssize(verb), last);
                if (!end || isTakenBack(clause, from, *end, saysNot)
                    || !isOfTheAssistant(clause, from, *end, teller))
                    continue;
                if (!m_unless || !m_unless->match(textFrom(clause, *end)).hasMatch()) return true;
            }
        }
    }
    return false;
}

} // namespace orvane
