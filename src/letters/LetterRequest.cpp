/*
 * Decides from the person's words, and from the understanding where there is one, whether a letter
 * is wanted, what was dictated, who reads it and which file goes along. Quoted texts are sorted
 * into subject and message first, because a dictated message rules out writing a new one. Names
 * are compared as sets of words, so readers found in one step serve to pick addresses and files in
 * the next. The rest finds unfilled gaps in a text and looks up the name and phone number to sign
 * with.
 */
#include "letters/LetterRequest.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "request/PersonNames.h"
#include "request/RequestWords.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::LetterRequest {

// The words are composed first so that accented headings such as "tiêu đề" match however they were
// typed. A quote that is empty or longer than 120 is not taken as a subject, and the understood
// one is used instead.
std::optional<QString> quotedSubject(const QString& words, const QString& understood) {
    constexpr qsizetype longest = 120;
    static const QRegularExpression pattern(R"((?:subject|tiêu đề|chủ đề|title)\s*(?:là|:)?\s*)"
                                                + QString(RequestWords::quotation),
                                            QRegularExpression::CaseInsensitiveOption);
    auto subject = pattern.match(Text::composed(words)).captured(1).trimmed();
    if (!subject.isEmpty() && subject.size() <= longest) return subject;
    return understood.isEmpty() ? std::nullopt : std::optional(understood);
}

// All quoted texts except the subject.
static std::vector<QString> quotedTexts(const QString& words, const QString& understoodSubject) {
    auto texts = RequestWords::quotedPhrases(Text::composed(words));
    auto subject = quotedSubject(words, understoodSubject);
    // Compared folded, since the understood subject may differ from the quote in small ways.
    std::erase_if(texts,
                  [&](const QString& text) { return subject && Text::fold(text) == Text::fold(*subject); });
    return texts;
}

std::optional<QString> givenMessage(const QString& words, const QString& about,
                                    const QString& understoodSubject) {
    auto texts = quotedTexts(words, understoodSubject);
    // Two spaces mean three words. Shorter quotes are more likely a name or a title than a
    // message.
    std::erase_if(texts, [](const QString& text) { return text.simplified().count(' ') < 2; });
    // With an empty `about` no quote is found in it, so the first long one wins.
    auto meant = std::ranges::find_if(texts, [&](const QString& text) { return about.contains(text); });
    if (meant == texts.end()) meant = texts.begin();
    return meant == texts.end() ? std::nullopt : std::optional(*meant);
}

bool quotesMessage(const QString& words, const QString& understoodSubject) {
    return !quotedTexts(words, understoodSubject).empty();
}

// A dictated message wins over the phrases: the person then wants their own words used, not a
// letter written.
bool asksForLetter(const QString& words) {
    static const Phrases phrases{"viết email",  "viết mail",      "viết thư",       "soạn email",
                                 "soạn mail",   "soạn thư",       "ứng tuyển",      "xin nghỉ",
                                 "đơn xin",     "write an email", "write a letter", "write email",
                                 "write to",    "draft an email", "apply for",      "applying for",
                                 "application", "leave request",  "cover letter"};
    return !givenMessage(words) && phrases.isIn(words);
}

// The order matters: a quoted message ends the question before the understanding is asked, and the
// phrases decide only if the request was not understood.
bool wantsLetter(const QString& words, const Understanding& understanding) {
    if (quotesMessage(words, understanding.exactSubject)) return false;
    if (!understanding.wasRead) return asksForLetter(words);
    // Documents and chat messages are written for people too. A letter without a recipient may become a file.
    bool isDocument = understanding.wants(Need::files) && understanding.files.empty() && !understanding.send
                      && understanding.recipients.empty();
    return understanding.writesForPerson && understanding.wants(Need::letter) && !isDocument;
}

bool wantsSent(const QString& words, const Understanding& understanding) {
    // An understood request is not second-guessed: if it says not to send, a word such as "send"
    // in the text does not change that.
    return understanding.wasRead ? understanding.send : RequestWords::asksToSend(words);
}

bool wantsAttachment(const QString& words, const Understanding& understanding) {
    return understanding.wasRead ? !understanding.attach().empty() : RequestWords::asksToAttach(words);
}

// Keeps the words of `to` that also occur in what the person said. A name that came from
// elsewhere, such as a contact card, thus does not become a reader.
std::set<QString> readers(const QString& to, const QString& words) {
    auto named = PersonNames::personWords(to), said = PersonNames::sourceWords(words);
    std::set<QString> found(named.begin(), named.end());
    std::erase_if(found, [&](const QString& word) { return !std::ranges::count(said, word); });
    return found;
}

// Two sets differ only if neither holds the other. {minh} and {minh, tran} are one letter, {lan}
// and {minh} are two. An empty set says nothing, so the answer is then no.
bool areOthers(const std::set<QString>& readers, const std::set<QString>& before) {
    return !readers.empty() && !before.empty() && !std::ranges::includes(readers, before)
           && !std::ranges::includes(before, readers);
}

std::vector<QString> addresses(const std::set<QString>& readers, const QString& words) {
    auto all = RequestWords::emails(words);
    // A single address needs no match, even without readers. From two on, it must be shown whose
    // each one is.
    if (all.size() < 2) return all;
    if (readers.empty()) return {};
    auto those = [&](auto&& fits) {
        std::vector<QString> found;
        std::ranges::copy_if(all, std::back_inserter(found), fits);
        return found;
    };
    auto wordsOf = [](const QString& text) { return PersonNames::personWords(text); };
    auto whole = those([&](const QString& address) {
        return std::ranges::all_of(wordsOf(address), [&](auto& word) { return readers.contains(word); });
    });
    // Full matches come first, so that an address sharing one word with a reader does not come
    // along beside the right one. The looser search looks only before the "@", because a domain
    // may hold a word that is also a name.
    if (!whole.empty()) return whole;
    return those([&](const QString& address) {
        return std::ranges::any_of(wordsOf(address.section('@', 0, 0)),
                                   [&](auto& word) { return readers.contains(word); });
    });
}

namespace {

// A stretch of the person's words between two separators, with the recipients named in it.
// `people` holds single name words, not whole names.
struct Clause {
    std::vector<QString> words;
    std::set<QString> people;
    bool endsSentence = false;

    // The order of the words does not count. An empty phrase must be refused here, since a test
    // over no words would hold for every clause.
    bool has(const std::vector<QString>& phrase) const {
        return !phrase.empty()
               && std::ranges::all_of(phrase, [&](auto& word) { return std::ranges::count(words, word); });
    }
};

std::vector<Clause> clausesOf(const QString& text, const std::vector<std::vector<QString>>& recipients) {
    // A mark counts only before a blank or the end, so "cv.pdf" stays whole. Unicode properties
    // are needed for the word boundaries around "và" and "rồi".
    static const QRegularExpression end(R"([.!?;]+(?=\s|$)|\n|,|\b(?:and|then|but|while|và|rồi|còn|nhưng)\b)",
                                        QRegularExpression::CaseInsensitiveOption
                                            | QRegularExpression::UseUnicodePropertiesOption);
    std::vector<Clause> clauses;
    auto add = [&](const QString& piece, bool endsSentence) {
        Clause clause{.words = PersonNames::sourceWords(piece), .endsSentence = endsSentence};
        for (const auto& name : recipients) {
            if (clause.has(name)) clause.people.insert(name.begin(), name.end());
        }
        // "Lan and Minh" stays one clause.
        auto* before = clauses.empty() || clauses.back().endsSentence ? nullptr : &clauses.back();
        // Two pieces join if the first ends with a recipient's name and the second begins with
        // one. Both people then share the clause, and a file named there goes to either. A
        // sentence end keeps the pieces apart.
        bool goesOn = before && !clause.words.empty() && !before->words.empty()
                      && before->people.contains(before->words.back())
                      && clause.people.contains(clause.words.front());
        if (!goesOn) return clauses.push_back(std::move(clause));
        before->words.insert(before->words.end(), clause.words.begin(), clause.words.end());
        before->people.merge(clause.people);
        before->endsSentence = endsSentence;
    };
    qsizetype start = 0;
    for (auto found = end.globalMatch(text); found.hasNext();) {
        auto match = found.next();
        // Only the first character of the separator is looked at: a comma or a linking word goes
        // on with the sentence, a mark or a line break ends it.
        add(text.sliced(start, match.capturedStart() - start),
            QString(".!?;\n").contains(match.captured()[0]));
        start = match.capturedEnd();
    }
    // The rest counts as the end of a sentence even without a mark. The forward walk in fileGoes
    // relies on this to stop at the last clause.
    add(text.sliced(start), true);
    return clauses;
}

} // namespace

FileGoes fileGoes(const QString& file, const std::set<QString>& readers, const QString& words,
                  const Understanding& understanding) {
    auto isReader = [&](const QString& word) { return readers.contains(word); };
    std::vector<std::vector<QString>> recipients;
    for (const auto& one : understanding.recipients)
        recipients.push_back(PersonNames::personWords(one.section('@', 0, 0)));
    for (const auto& one : RequestWords::emails(words))
        recipients.push_back(PersonNames::personWords(one.section('@', 0, 0)));
    // Recipients come from the understanding and from addresses in the words. If each shares a
    // word with the readers, there is no other letter to weigh the file against.
    bool hasOthers = std::ranges::any_of(
        recipients, [&](const auto& name) { return std::ranges::none_of(name, isReader); });
    if (readers.empty() || !hasOthers) return FileGoes::withTheOnlyOne;

    auto clauses = clausesOf(Text::composed(words), recipients);
    auto name = PersonNames::nameWords(file);
    auto itself = std::ranges::find_if(clauses, [&](const Clause& one) { return one.has(name); });
    // The words may not hold the file's name, or it may be empty. The first clause that asks to
    // attach something then stands for it.
    if (itself == clauses.end()) {
        itself = std::ranges::find_if(clauses, [](const Clause& one) {
            return RequestWords::asksToAttach(Text::joined(one.words, " "));
        });
    }
    if (itself == clauses.end()) return FileGoes::unclear;
    // The file is for the person named last before it in its sentence, else first after it.
    auto named = itself;
    while (named->people.empty() && named != clauses.begin() && !(named - 1)->endsSentence) --named;
    // The walk back may have ended at an earlier clause without finding anyone, so the walk
    // forward begins again at the file itself.
    if (named->people.empty()) named = itself;
    while (named->people.empty() && !named->endsSentence) ++named;
    if (named->people.empty()) return FileGoes::unclear;
    return std::ranges::any_of(named->people, isReader) ? FileGoes::withThis : FileGoes::withAnother;
}

// Returns the first file that belongs with these readers. An unclear file is left out, and one
// that could go with any letter is left out once another letter has it.
std::optional<QString> fileFor(const std::set<QString>& readers, const QString& words,
                               const Understanding& understanding, bool otherHasFile) {
    if (!wantsAttachment(words, understanding)) return {};
    auto files = understanding.attach();
    // One entry without a name keeps the loop running when the words ask for an attachment but no
    // file was understood.
    if (files.empty()) files.emplace_back();
    for (const auto& file : files) {
        auto goes = fileGoes(file.name, readers, words, understanding);
        if (goes == FileGoes::withThis || (goes == FileGoes::withTheOnlyOne && !otherHasFile))
            return file.name;
    }
    return {};
}

std::vector<QString> placeholders(const QString& text) {
    static const QRegularExpression pattern(R"(\[[^\]\n]{2,48}\]|<[^>\n@]{2,48}>)");
    static const Phrases words{"your",     "name",    "phone",  "number", "address",   "company",
                               "position", "date",    "title",  "insert", "tên",       "số điện thoại",
                               "địa chỉ",  "công ty", "vị trí", "ngày",   "chức danh", "email"};
    std::vector<QString> gaps;
    for (auto found = pattern.globalMatch(text); found.hasNext();) {
        auto gap = found.next().captured();
        // Brackets alone are not enough: "[Your Name]" holds a listed word and is a gap, while
        // "[draft]" is left alone.
        if (words.isIn(gap)) gaps.push_back(gap);
    }
    return gaps;
}

// No gaps means no refusal. Otherwise the text names each gap, so the model that reads it knows
// what to replace or which tool to call.
std::optional<QString> gapRefusal(const QString& text) {
    auto gaps = placeholders(text);
    if (gaps.empty()) return {};
    return "Not typed: " + Text::joined(gaps, ", ")
           + " is a gap left to fill in. For a letter the person asked you to write, call write_email — it "
             "writes it with their name. Otherwise use the real value.";
}

Task<Sender> storedSender(const Settings& settings,
                          std::function<Task<std::optional<ContactCard>>()> ownCard) {
    auto stored = [&](const char* key) { return settings.text(key).value_or("").trimmed(); };
    auto name = stored(Sender::nameSetting), phone = stored(Sender::phoneSetting);
    // The card is read only if the settings have no name. A stored name without a phone number
    // therefore stays without one, and a stored number is kept even if the name comes from the
    // card.
    if (name.isEmpty()) {
        auto card = co_await ownCard();
        if (card) name = card->name;
        if (card && phone.isEmpty() && !card->phones.empty()) phone = card->phones.front();
    }
    co_return Sender{name, phone.isEmpty() ? std::nullopt : std::optional(phone)};
}

} // namespace orvane::LetterRequest
