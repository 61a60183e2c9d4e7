#include "letters/LetterRequest.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "request/PersonNames.h"
#include "request/RequestWords.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::LetterRequest {

std::optional<QString> quotedSubject(const QString& words) {
    static const QRegularExpression pattern(
        R"((subject|tiêu đề|chủ đề|title)\s*(?:là|:)?\s*["“”„]([^"“”„]{1,120})["“”„])",
        QRegularExpression::CaseInsensitiveOption);
    auto found = pattern.match(Text::composed(words));
    return found.hasMatch() ? std::optional(found.captured(2).trimmed()) : std::nullopt;
}

// What stands in quotation marks, but for the subject.
static std::vector<QString> quotedTexts(const QString& words) {
    auto texts = RequestWords::quotedPhrases(Text::composed(words));
    auto subject = quotedSubject(words);
    std::erase_if(texts, [&](const QString& text) { return subject && text == *subject; });
    return texts;
}

std::optional<QString> givenMessage(const QString& words, const QString& about) {
    auto texts = quotedTexts(words);
    std::erase_if(texts, [](const QString& text) { return text.simplified().count(' ') < 2; });
    auto meant = std::ranges::find_if(texts, [&](const QString& text) { return about.contains(text); });
    if (meant == texts.end()) meant = texts.begin();
    return meant == texts.end() ? std::nullopt : std::optional(*meant);
}

bool quotesMessage(const QString& words) { return !quotedTexts(words).empty(); }

bool asksForLetter(const QString& words) {
    static const Phrases phrases{"viết email",  "viết mail",      "viết thư",       "soạn email",
                                 "soạn mail",   "soạn thư",       "ứng tuyển",      "xin nghỉ",
                                 "đơn xin",     "write an email", "write a letter", "write email",
                                 "write to",    "draft an email", "apply for",      "applying for",
                                 "application", "leave request",  "cover letter"};
    return !givenMessage(words) && phrases.isIn(words);
}

bool wantsLetter(const QString& words, const Understanding& understanding) {
    if (quotesMessage(words)) return false;
    if (!understanding.wasRead) return asksForLetter(words);
    // Documents and chat messages are written for people too.
    return understanding.writesForPerson && std::ranges::count(understanding.needs, "letter");
}

bool wantsSent(const QString& words, const Understanding& understanding) {
    return understanding.wasRead ? understanding.send : RequestWords::asksToSend(words);
}

bool wantsAttachment(const QString& words, const Understanding& understanding) {
    return understanding.wasRead ? !understanding.attach().empty() : RequestWords::asksToAttach(words);
}

std::set<QString> readers(const QString& to, const QString& words) {
    auto named = PersonNames::personWords(to), said = PersonNames::sourceWords(words);
    std::set<QString> found(named.begin(), named.end());
    std::erase_if(found, [&](const QString& word) { return !std::ranges::count(said, word); });
    return found;
}

bool areOthers(const std::set<QString>& readers, const std::set<QString>& before) {
    return !readers.empty() && !before.empty() && !std::ranges::includes(readers, before)
           && !std::ranges::includes(before, readers);
}

std::vector<QString> addresses(const std::set<QString>& readers, const QString& words) {
    auto all = RequestWords::emails(words);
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
    if (!whole.empty()) return whole;
    return those([&](const QString& address) {
        return std::ranges::any_of(wordsOf(address.section('@', 0, 0)),
                                   [&](auto& word) { return readers.contains(word); });
    });
}

std::vector<QString> placeholders(const QString& text) {
    static const QRegularExpression pattern(R"(\[[^\]\n]{2,48}\]|<[^>\n@]{2,48}>)");
    static const Phrases words{"your",     "name",    "phone",  "number", "address",   "company",
                               "position", "date",    "title",  "insert", "tên",       "số điện thoại",
                               "địa chỉ",  "công ty", "vị trí", "ngày",   "chức danh", "email"};
    std::vector<QString> gaps;
    for (auto found = pattern.globalMatch(text); found.hasNext();) {
        auto gap = found.next().captured();
        if (words.isIn(gap)) gaps.push_back(gap);
    }
    return gaps;
}

std::optional<QString> gapRefusal(const QString& text) {
    auto gaps = placeholders(text);
    if (gaps.empty()) return {};
    return "Not typed: " + Text::joined(gaps, ", ")
           + " is a gap left to fill in. For a letter the person asked you to write, call write_email — it "
             "writes it "
             "with their name. Otherwise use the real value.";
}

Task<Sender> storedSender(const Settings& settings,
                          std::function<Task<std::optional<ContactCard>>()> ownCard) {
    auto stored = [&](const char* key) { return settings.text(key).value_or("").trimmed(); };
    auto name = stored("orvane.letter.name"), phone = stored("orvane.letter.phone");
    if (name.isEmpty()) {
        auto card = co_await ownCard();
        if (card) name = card->name;
        if (card && phone.isEmpty() && !card->phones.empty()) phone = card->phones.front();
    }
    co_return Sender{name, phone.isEmpty() ? std::nullopt : std::optional(phone)};
}

} // namespace orvane::LetterRequest
