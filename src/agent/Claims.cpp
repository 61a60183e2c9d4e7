#include "agent/Claims.h"

#include <QHash>
#include <QRegularExpression>

#include <algorithm>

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
    {hedge, "as if whether before will would want to coi nếu sẽ để muốn"},
    {filler, "it them be was were is are has have had been là nó được"},
    {continuation, "and then và rồi"},
    {adverb, "have has had just already also now successfully đã vừa mới cũng xong dạ vâng"},
    {passive, "was were is are am be been its thats được bị"},
    {present, "is are"},
    {assistant, "i ive id we weve orvane tôi toi mình em"},
    {other, "he she they you youve who that which someone somebody everyone bạn anh chị họ ai cô ông bà"},
    {sendable, "email emails mail message messages letter reply text it invitation report file files photo "
               "photos slide slides post comment summary everything thư tin nhắn bài tệp nó ảnh đơn báo"},
    {report, "says said according whether if when theo"},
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
    return known.value(word.folded + word.accents);
}

using Place = Claims::Clause::const_iterator;

bool has(Place from, Place to, unsigned role) {
    return std::any_of(from, to, [&](const Claims::Word& word) { return word.roles & role; });
}

// "Not sent", "will be sent", "if it was sent": the words just before take the claim back.
bool isTakenBack(const Claims::Clause& clause, Place claim) {
    auto first = claim - std::min<ptrdiff_t>(3, claim - clause.begin());
    if (has(first, claim, negation)) return true;
    for (auto word = first; word != claim; ++word) {
        if (!(word->roles & hedge)) continue;
        bool isNextToIt =
            std::all_of(word + 1, claim, [](const Claims::Word& word) { return word.roles & filler; });
        if (isNextToIt || claim->roles & continuation) return true;
    }
    return false;
}

// "Sent by Lan", "sent to you", "sent last week", "sent in 1971": no deed of the assistant in this request.
bool tellsOfAnotherTime(Place rest, Place end) {
    static const QRegularExpression marks(
        R"(^(?:to )?you\b|^yesterday|^on (?:\w+ )?\d|^on \w+day\b|^(?:di )?(?:vao )?(?:hom (?:qua|kia)|ngay \d|nam \d))"
        R"(|\blast (?:week|\w+day)|\b(?:in|nam) (?:\w+ )?\d{4}\b|\b(?:by|boi) (?!e?mail|text|phone))");
    QString words;
    for (; rest != end && words.size() < 100; ++rest) words += rest->word.folded + " ";
    return words.contains(marks);
}

// Whose deed a clause tells of: the assistant's when it is the subject, or when no one else can be.
bool isOfTheAssistant(const Claims::Clause& clause, Place claim, Place end) {
    auto start = claim;
    while (start != clause.begin() && (start - 1)->roles & (adverb | passive)) --start;
    bool isPassive = has(start, end, passive);
    const auto& verb = (end - 1)->word.folded;
    if (isPassive && verb == "called") return false;
    if (start == clause.begin()) return true;

    auto subject = (start - 1)->roles;
    if (subject & assistant) return true;
    if (subject & other && !isPassive) return false;
    if ((subject | claim->roles) & continuation) {
        return has(clause.begin(), start, assistant) || !(isPassive || clause.front().roles & other);
    }
    if (has(clause.begin(), start, report) || tellsOfAnotherTime(end, clause.end())) return false;
    if (has(clause.begin(), start, sendable)) return true;
    // A thing that is not known: "the recipe has been sent", while signals are sent to the brain and parcels delivered.
    if (isPassive) return verb != "delivered" && !has(start, end, present);
    return end != clause.end() && end->word.folded == "to";
}

} // namespace

std::vector<Claims::Clause> Claims::clausesOf(const QString& answer) {
    // What is quoted, and a letter that stands in the answer, are not the assistant's own words.
    static const QRegularExpression quoted(
        R"(["“„][^"“”„\n]*["”]|\n(?:Dear|Hi|Hello|Chào|Kính gửi|Thân gửi|Gửi) [^\n]{1,60}\n[\s\S]*)");
    static const QRegularExpression pattern(R"(([^,.;:!?\n—–()]+)(\?)?)");
    auto text = answer;
    text.remove(quoted).remove('\'').remove(u'’');
    std::vector<Clause> clauses;
    for (auto found = pattern.globalMatch(text); found.hasNext();) {
        auto match = found.next();
        if (match.hasCaptured(2)) continue;
        auto& clause = clauses.emplace_back();
        for (auto& word : Phrases::wordsOf(match.captured(1))) {
            auto roles = rolesOf(word);
            clause.push_back({std::move(word), roles});
        }
    }
    return clauses;
}

Claims::Claims(const QString& phrases) {
    for (const auto& phrase : phrases.split(',')) m_phrases.push_back(Phrases::wordsOf(phrase));
}

bool Claims::areIn(const std::vector<Clause>& clauses) const {
    auto means = [](const Word& word, const Phrases::Word& claimed) { return word.word.means(claimed); };
    for (const auto& clause : clauses) {
        for (const auto& phrase : m_phrases) {
            for (auto from = clause.begin();; ++from) {
                from = std::search(from, clause.end(), phrase.begin(), phrase.end(), means);
                if (from == clause.end()) break;
                auto end = from + std::ssize(phrase);
                if (!isTakenBack(clause, from) && isOfTheAssistant(clause, from, end)) return true;
            }
        }
    }
    return false;
}

} // namespace orvane
