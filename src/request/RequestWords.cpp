#include "request/RequestWords.h"

#include "base/Phrases.h"
#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::RequestWords {

std::vector<QString> quotedPhrases(const QString& words) {
    static const QRegularExpression pattern(quotation);
    std::vector<QString> phrases;
    for (auto found = pattern.globalMatch(words); found.hasNext();) {
        auto phrase = found.next().captured(1).trimmed();
        if (std::any_of(phrase.begin(), phrase.end(), [](QChar c) { return c.isLetter(); }))
            phrases.push_back(phrase);
    }
    return phrases;
}

std::vector<QUrl> links(const QString& words) {
    static const QRegularExpression pattern(
        R"((https?://[^\s<>"']+)|(\b[a-z0-9-]+(\.[a-z0-9-]+)+/[^\s<>"']+))",
        QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression punctuation(R"(^[.,;:)\]]+|[.,;:)\]]+$)");
    std::vector<QUrl> links;
    for (auto found = pattern.globalMatch(words); found.hasNext();) {
        auto address = found.next().captured().remove(punctuation);
        if (address.contains('@')) continue;
        if (!address.startsWith("http", Qt::CaseInsensitive)) address.prepend("https://");
        if (QUrl url(address, QUrl::StrictMode); url.isValid()) links.push_back(url);
    }
    return links;
}

static std::vector<QString> allIn(const QString& text, const QRegularExpression& pattern) {
    std::vector<QString> all;
    for (auto found = pattern.globalMatch(text); found.hasNext();) all.push_back(found.next().captured());
    return all;
}

std::vector<QString> emails(const QString& text) {
    static const QRegularExpression pattern(R"([A-Z0-9a-z._%+\-]+@[A-Za-z0-9.\-]+\.[A-Za-z]{2,})");
    return allIn(text, pattern);
}

std::vector<QString> contacts(const QString& text) {
    static const QRegularExpression phone(R"((?<![\w.,+])(?:\+\d|0)(?: ?\d){8,}(?![\w.,]\d))");
    auto all = emails(text);
    for (const auto& number : allIn(text, phone)) all.push_back(number);
    return all;
}

std::vector<QString> emailsInAnyScript(const QString& text) {
    const QString letter = R"([^\s@<>()\[\]{},;:"'“”‘’|])", last = R"([^\s@<>()\[\]{},;:"'“”‘’|.!?])";
    static const QRegularExpression pattern("(?<!" + letter + ")" + letter + "{1,64}+@" + letter
                                                + "{1,255}\\." + last + "{2,}+",
                                            QRegularExpression::UseUnicodePropertiesOption);
    return allIn(text, pattern);
}

bool isSameAddress(const QString& one, const QString& other) {
    static const QRegularExpression unimportant(R"(^(https?://)?(www\.)?|/$)");
    auto plain = [](const QString& address) {
        return QUrl::fromPercentEncoding(address.toUtf8()).toLower().remove(unimportant);
    };
    return plain(one) == plain(other);
}

bool readsFromFile(const QString& words) {
    static const Phrases phrases{"đọc file",    "đọc tệp",       "trong file",    "trong tệp",
                                 "từ file",     "từ tệp",        "read the file", "read file",
                                 "in the file", "from the file", "in file"};
    return phrases.isIn(words);
}

bool asksToAttach(const QString& words) {
    static const Phrases phrases{"attach",  "attached", "attaching", "đính kèm",
                                 "gửi kèm", "kèm theo", "kèm file",  "kèm cv"};
    return phrases.isIn(words);
}

bool asksToAdd(const QString& words) {
    static const Phrases phrases{"add", "append", "thêm", "bổ sung"},
        otherwise{"add up", "replace all", "replace everything", "overwrite", "rewrite",
                  "ghi đè", "thay hết",    "thay toàn bộ",       "viết lại"};
    return phrases.isWrittenIn(words) && !otherwise.isWrittenIn(words);
}

// Matches "Email Lan that I'm late" and "nhắn cho mẹ", but not "email from Lan?".
static bool beginsWithSending(const QString& words) {
    static const QRegularExpression beginning(
        R"(^\W*(?:please |can you |could you )?(?:(?:send|forward|gửi|nhắn|chuyển tiếp) \w)"
        R"(|(?:email|text|message) (?!from|about|of|mới|cuối|đầu|của|này|nào)\w))",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return words.contains(beginning);
}

bool asksToSend(const QString& words) {
    static const Phrases phrases{"rồi gửi", "gửi đi", "gửi luôn", "and send", "send it", "then send"};
    return phrases.isIn(words) || beginsWithSending(words);
}

QRegularExpression wholeWords(const QString& words) {
    return QRegularExpression("\\b(?:" + words + ")\\b", QRegularExpression::UseUnicodePropertiesOption);
}

QString withoutPoliteness(const QString& task) {
    static const auto polite = wholeWords("^(?:(?:(?:can|could|will|would) you|please|hãy|giúp mình) )+");
    return Text::lower(task).remove(polite);
}

bool isQuestion(const QString& task) {
    static const auto first = wholeWords(
        "^(?:(?:and|so|ok|hey|wait|now)\\W+)*(?:what|who|which|when|where|why|how|is|are|am|was|were"
        "|do|does|did|has|have|should|any|tell|explain|list|count|read|see|show|summari[sz]e|describe|compare"
        "|thanks?|praise|kể|đọc|xem|giải thích|cho biết|liệt kê|đếm|tóm tắt|so sánh|khen|cảm ơn)");
    // Keep the accents: "mấy" asks, "máy" does not.
    static const auto asks =
        wholeWords("gì(?! hết| cả)|nào|ai|đâu|mấy giờ|tại sao|làm sao|bao nhiêu|bao giờ|bao lâu"
                   "|(?<!được )không$|chưa(?: vậy)?$");
    auto said = Text::lower(task), plain = withoutPoliteness(task);
    return plain.contains(first) || plain.contains(asks) || (said.endsWith('?') && said == plain);
}

} // namespace orvane::RequestWords
