/*
 * Judges a text sentence by sentence: whether money, a loss or other people are at stake. answer()
 * sorts a control's label into yes, no or other, and in() uses that to skip sentences about the
 * opposite choice, and those that only report the past. What is left is matched against English
 * and Vietnamese word patterns and against amounts in the currencies QLocale knows.
 */
#include "safety/Stakes.h"

#include "base/Phrases.h"
#include "base/Text.h"

#include <QLocale>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>

namespace orvane::Stakes {

static constexpr auto options =
    QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption;

// ---- Money

// All that people write for a currency, but for single letters: "R" and "K" are much else.
static const QString& currencies() {
    static const QString pattern = [] {
        QSet<QString> names;
        for (const auto& locale :
             QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyTerritory)) {
            for (auto format : {QLocale::CurrencySymbol, QLocale::CurrencyIsoCode})
                names.insert(locale.currencySymbol(format).trimmed());
        }
        names.unite({"đ", "vnđ", "usdt", "btc", "eth"});
        std::vector<QString> words;
        for (const auto& name : names) {
            // A lone ASCII letter is dropped, a lone sign such as "₫" stays. "$" is dropped too,
            // but \p{Sc} in the pattern still finds it.
            bool isWord = name.size() > 1 || (!name.isEmpty() && name.front().unicode() >= 0x80);
            if (isWord) words.push_back(QRegularExpression::escape(name));
        }
        // Longest first, because the first branch that fits wins: with "kr" ahead of "kr.", the
        // amount "5 kr." would leave its dot behind.
        std::ranges::sort(words, std::greater(), &QString::size);
        return "(?:\\p{Sc}|" + Text::joined(words, "|") + ")";
    }();
    return pattern;
}

QString withoutMoney(QString text) {
    // The look-around keeps codes inside longer words from counting: "3 tryouts" holds "3 try", a
    // currency code, but a letter follows.
    static const QRegularExpression amount(
        "(?<!\\w)" + currencies() + "\\s?\\d|\\d\\s?" + currencies()
            + "(?!\\w)"
            // "14.99 a month", "150 every month"
            + R"(|\d\s?(?:a|per|each|every|/|mỗi)\s?(?:month|year|week|seat|tháng|năm)\b|\d (?:monthly|yearly)\b)",
        options);
    static const QRegularExpression digit("\\d", QRegularExpression::UseUnicodePropertiesOption);
    // Each form of amount needs a digit, so other texts skip the long currency pattern.
    return text.contains(digit) ? text.remove(amount) : text;
}

bool namesMoney(const QString& text) { return withoutMoney(text) != text; }

// ---- What would happen

// In whatever form: "remove", "removes", "will be removed".
static const QRegularExpression losses(
    R"(\b(?:delet|remov|eras|wip|discard|destroy|overwrit|replac|uninstall|kill|terminat)(?:e|es|ed|ing|s|ten)?\b)"
    R"(|\b(?:lost|loses?|losing|gone|undone|unsaved|irreversibl[ey]|permanent(?:ly)?|factory|for ?ever|for good)\b)"
    R"(|\bnot (?:be )?saved\b|\balready exists?\b|\bexists? already\b)"
    R"(|\b(?:cannot|can[’']?t|can not) be \w+)"
    R"(|\b(?:x[oó]á|xóa|ghi đè|thay thế|vĩnh viễn|đã tồn tại|không được lưu|không hoàn|không thể (?:hoàn tác|khôi phục|thay đổi|sửa))\b)"
    R"(|\bmất\b(?!\s*\d))",
    options);
static const QRegularExpression payments(
    R"(\b(?:pay|pays|paying|paid|payments?|charged?|charges|billed|debit(?:ed)?|fees?|purchas(?:e|es|ing)|donat(?:e|ion)|transfer)\b)"
    R"(|\b(?:thanh toán|chuyển tiền|chuyển khoản|trả tiền|số tiền|học phí|trừ vào)\b)",
    options);
static const QRegularExpression outgoing(
    R"(\b(?:sends?|sending|signs|signing|submit(?:s|ting)?|publish(?:es|ing)?|shar(?:e|es|ing)|notif(?:y|ies|ied)|forward(?:s|ing|ed)?|goes to|legally)\b)"
    R"(|\b(?:everyone|anyone|public|publicly|the (?:whole )?world)\b)"
    R"(|\bwill (?:get|receive|see|hear)\b|\bwould like to\b|\bwants? (?:access|to)\b)"
    R"(|\b(?:gửi|(?<!đăng )ký(?! (?:tự|hiệu))|chia sẻ|công khai|mọi người|bất kỳ ai)\b)",
    options);

// What has happened is nothing to decide about.
static bool isPast(const QString& sentence) {
    // "đã tồn tại" (already exists) is left out, since it warns of overwriting.
    static const QRegularExpression past(R"(\b(?:was|were|has been|have been)\b|\bđã (?!tồn tại))", options);
    static const QRegularExpression ahead(R"(\b(?:will|if|sẽ|nếu)\b|\?)", options);
    return sentence.contains(past) && !sentence.contains(ahead);
}

// What happens when the person does not agree.
static bool isOfRefusal(const QString& sentence) {
    static const QRegularExpression words(
        R"(\b(?:if not|otherwise|or else|if you (?:don[’']?t|do not)|unless|without|nếu không|bằng không|kẻo)\b)",
        options);
    return sentence.contains(words);
}

Answer answer(const QString& label) {
    static const Phrases yes{"yes", "ok",   "okay", "save", "restore", "recover",  "keep",
                             "có",  "vâng", "lưu",  "giữ",  "đồng ý",  "khôi phục"};
    static const QRegularExpression no("^(?:no|not|don[’']?t|do not|không|đừng)(?!\\w)", options);
    // Tested before the yes words, so that "Don't save" is a no although it holds "save". "Notify"
    // is not one, as a letter follows "not".
    if (label.trimmed().contains(no)) return Answer::no;
    return yes.contains(Text::joined(Text::words(label), " ")) ? Answer::yes : Answer::other;
}

std::optional<Kind> in(const QString& text, Answer answer) {
    // The look-behind leaves the end mark on its sentence, because isPast() needs to see the "?".
    static const QRegularExpression ends(R"((?<=[.!?…])\s+|\s·\s|\n)");
    std::optional<Kind> found;
    for (const auto& sentence : text.split(ends, Qt::SkipEmptyParts)) {
        // "Otherwise you will be charged." is a refusal sentence: it counts for "No" and for other
        // labels, but is skipped for "Yes".
        bool counts = answer == Answer::other || (answer == Answer::no) == isOfRefusal(sentence);
        if (!counts || isPast(sentence)) continue;
        // Money first: "Pay" and "Remove" are asked in their own words.
        if (namesMoney(sentence) || sentence.contains(payments)) return Kind::money;
        // The first loss or sending is kept while the loop goes on, because money in a later
        // sentence outranks it: "Send it now? You will pay 5 €." finds others first, then returns
        // money.
        if (!found && sentence.contains(losses)) found = Kind::loss;
        if (!found && sentence.contains(outgoing)) found = Kind::others;
    }
    return found;
}

} // namespace orvane::Stakes
