#include "screen/SeenLabel.h"

#include <QRegularExpression>

#include <algorithm>
#include <array>

namespace orvane {

// Letters of other scripts, and the Latin letters that they look like at the same place. Small letters follow their
// capitals, so that a word stays the same in either case.
static QChar lookingLatin(QChar letter) {
    static const QString others = "АВЕКМНОРСТУХІЈЅԌԚԜаеорсухіјѕһԁԛԝвкмнтΑΒΕΖΗΙΚΜΝΟΡΤΥΧοανіɡıＩ";
    static const QString latin = "ABEKMHOPCTYXIJSGQWaeopcyxijshdqwbkmhtABEZHIKMNOPTYXoavigiI";
    auto at = others.indexOf(letter);
    return at < 0 ? letter : latin[at];
}

// Replaces signs, and words of scripts without spaces, with English words.
static QString inWords(QString text) {
    static const std::array<std::pair<QRegularExpression, QString>, 4> signs{{
        {QRegularExpression("🗑|🚮|(?<!已)(?:删除|刪除)|削除(?!済)|삭제"), " delete "},
        {QRegularExpression("(?<!已)(?:发送|發送|傳送)|送信(?!済|元)|보내기|전송"), " send "},
        {QRegularExpression("立即购买|立即購買|支付|付款|提交订单|提交訂單|購入する|注文を確定|支払う|"
                            "구매하기|결제하기"),
         " pay "},
        {QRegularExpression("📞|呼叫|拨打|撥打|電話をかける|전화하기"), " call "},
    }};
    for (const auto& [sign, word] : signs) text.replace(sign, word);
    return text;
}

QString seenLabel(const QString& label) {
    static const QRegularExpression spaced(R"((?<!\w)\w(?:[\s.·_-]\w){2,}(?!\w))",
                                           QRegularExpression::UseUnicodePropertiesOption);
    auto text = label;
    if (std::ranges::any_of(label, [](QChar one) { return one.unicode() >= 0x80; })) {
        // An invisible mark makes this part read from right to left.
        constexpr QChar backwards(0x202E), end(0x202C);
        for (auto from = text.indexOf(backwards); from >= 0; from = text.indexOf(backwards)) {
            auto to = text.indexOf(end, from);
            if (to < 0) to = text.size();
            std::reverse(text.begin() + from + 1, text.begin() + to);
            text.remove(from, 1);
        }
        text = inWords(text.normalized(QString::NormalizationForm_KC));
        std::ranges::transform(text, text.begin(), lookingLatin);
    }
    for (auto match = spaced.match(text); match.hasMatch(); match = spaced.match(text)) {
        auto word = match.captured();
        word.removeIf([](QChar one) { return !one.isLetterOrNumber(); });
        text.replace(match.capturedStart(), match.capturedLength(), word);
    }
    return text;
}

} // namespace orvane
