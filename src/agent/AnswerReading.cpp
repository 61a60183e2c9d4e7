#include "agent/AnswerReading.h"

#include "base/Text.h"

#include <QTime>

#include <algorithm>
#include <vector>

namespace orvane::AnswerReading {

namespace {

QRegularExpression pattern(const char* text) {
    return QRegularExpression(text, QRegularExpression::UseUnicodePropertiesOption);
}

// Each without "Sure!", "No problem,"; and no offers of more.
std::vector<Saying> sentencesOf(const QString& answer) {
    static const Wording opening(
        R"(sorry(?=!)|sure thing|sure|ok|okay|of course|yes|yep|no problem|not at all|no worries|don't worry|alright|all right|got it|certainly|great|perfect)"
        R"(|wonderful|excellent|awesome|absolutely|you got it|happy to)",
        "vâng|dạ|tuyệt|được chứ|được|không vấn đề gì|không sao|không có gì|tất nhiên|đừng lo|ừ|ok");
    static const QRegularExpression sentence = pattern(R"([^.!?]+(?:\.(?=\w)[^.!?]*)*[.!?]*)"),
                                    marks = pattern(R"(^[^\w"“'`(]+)");
    static const Wording offer(
        R"((?:(?:is there|do you (?:need|want)|can i help(?: you)? with|would you like) )?(?:anything|something|what) (?:else|more)|how (?:else )?can i help|(?:more|any) help|(?:better|ready)\W*$)"
        R"(|(?:(?:just )?let me know )?if (?:you need|you want|there's|you'd like) (?:any|more|help|some|to change).*)",
        R"(.*gì (?:nữa|thêm|khác)|.*thêm gì|.*nữa không|.*(?:hơn|ổn|vừa) chưa|(?:nếu )?(?:(?:bạn|anh|chị|bác) )?cần (?:thêm |giúp |hỗ trợ )?(?:gì|thêm).*)");
    Saying said(answer);
    std::vector<Saying> sentences;
    for (auto found = sentence.globalMatch(said.text); found.hasNext();) {
        Saying one(found.next().captured(), said.language);
        for (qsizetype length = 1; length > 0; one.text.remove(0, length)) {
            one.text.remove(marks);
            length = opening.length(one);
        }
        if (!one.text.isEmpty() && !offer.begins(one)) sentences.push_back(std::move(one));
    }
    return sentences;
}

const QRegularExpression& quoted() {
    static const QRegularExpression pattern(R"(["“„]([^"“”„\n]+)["”])");
    return pattern;
}

// Another's words.
QString unquoted(QString answer) { return answer.replace(quoted(), "x"); }

// "Hi Karen, I have sent the report."
bool isLetter(const QString& answer) {
    static const QRegularExpression letter(
        R"(^`|```|^["“]?(?:dear|hi|hello|hey|(?:dạ )?(?:(?:em|con|cháu) )?chào|kính gửi|thân gửi|gửi) [^\n,.!]{1,30}[,!\n])",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return answer.contains(letter);
}

const QRegularExpression& number() {
    static const QRegularExpression pattern(R"(\d+(?:[.,:h]\d+)*)");
    return pattern;
}

bool isQuestion(const Saying& sentence) { return sentence.text.trimmed().endsWith('?'); }

template <class Test>
bool anyStatement(const QString& answer, Test test) {
    return std::ranges::any_of(sentencesOf(answer),
                               [&](const Saying& one) { return !isQuestion(one) && test(one); });
}

// ---- What owns up

const Wording& negation() {
    static const Wording words(
        R"(\w+n't|not(?! only)|cannot|cant|no|nope|nothing|none|never|neither|nobody|unable|unfortunately|sorry|afraid|fail(?:s|ed|ure)?)"
        R"(|impossible|without|still|but|though|however|instead(?! of)|rather|unchanged|as (?:it is|before))",
        R"(không|đâu (?:có|thể)|(?:có|thấy|được) (?:\S+ ){0,3}đâu|làm gì (?:có|được)|chưa|chẳng|thất bại|tiếc|xin lỗi|đừng|chịu|hổng|như cũ|vẫn|nhưng|mà|bó tay|hoài|đành)");
    return words;
}

// Good news, and what will not happen to the person any more.
QString withoutHarmlessNegations(QString text) {
    static const QRegularExpression harmless = pattern(
        R"(\b(?:without|no|không(?: có| bị)?) (?:any )?(?:errors?|problems?|issues?|warnings?|viruses|virus nào|threats?|malware|mã độc|lỗi|vấn đề|sót)(?!\w))"
        R"(|(?:^|, |\band |please )(?:do not|don't) (?:turn|switch|close|unplug|worry|touch)\b.*|đừng (?:tắt|đóng|lo|rút|động)\b.*)"
        R"(|không làm phiền|do not disturb|chưa đọc|(?:chưa|không) ai\b.*|no(?:body| one) (?:will|has)\b.*)"
        R"(|(?<!^)\b(?:so (?:that )?\w+ (?:won't|can't|don't|doesn't|will|can)|until|unless|để (?:bạn|anh|chị|khỏi|không)|nên .*\bsẽ không)\b.*)"
        R"(|\b(?:you|it|they|bạn|anh|chị) (?:won't|will not|sẽ không)\b.*|\byou (?:can't|cannot) (?:miss|hear)\b.*)"
        R"(|.*\b(?:any ?more|any longer|no longer|no more|no need|no (?:\w+ )+(?:needed|required|necessary)|don't forget|won't (?:let you )?forget)"
        R"(|(?<!lát )(?<!chút )(?<!giờ )(?<!phút )(?<!tiếng )nữa|không còn|đừng quên|không quên|không cần)\b.*)");
    return text.remove(harmless);
}

// "Do not disturb is on": what the person says so themselves denies nothing.
QString withoutWordsOf(const Saying& request, QString answer) {
    auto words = request.text.split(' ');
    for (qsizetype i = 1; i < words.size(); ++i) {
        if (negation().begins({words[i - 1], request.language})) answer.remove(words[i - 1] + " " + words[i]);
    }
    return answer;
}

// What only the assistant can know of itself.
bool refuses(const Saying& sentence) {
    static const Wording words(
        R"((?:i|i'm|i've|i'd|i'll|me|my|we)(?: .*)? (?:\w+n't|not|no|unable|nothing|cannot|rather|only)|i(?:'d| would|'ll)? need|i wish)"
        R"(|sorry|unfortunately|unable|afraid|beyond|out(?:side)? of (?:my|what i))",
        R"((?:mình|tôi|em|tớ|tao|máy)(?: .*)? (?:không|chưa|chẳng|đâu (?:có|thể)|chịu|bó tay|(?<!địa )chỉ)|(?:không|chưa|chẳng|đâu) (?:\S+ ){1,4}(?:được|nổi))"
        R"(|xin lỗi|rất tiếc|tiếc|bó tay|ước gì|ngoài (?:khả năng|tầm)|đâu có)");
    return words.isIn(sentence);
}

// What stands in the way, as only a tool can have told it.
bool tellsOfObstacle(const Saying& sentence, const Saying& request) {
    static const Wording words(
        R"(missing|declined|errors?|(?<!now )(?<!you're )offline|unavailable|unreachable|out of(?! the (?:way|office)| \d)|busy|stuck|crashed|damaged|broken|locked)"
        R"(|invalid|protected|wrong|reached|read-only|greyed|empty|unsaved|timed out|trouble|complains|reports|ignores?|asks?|asking|wants|permission|unclear)"
        R"(|drafts?|denied|refused|rejected|block(?:ed|s)|off limits|untouched|i'll wait|forbidden|allowed|limit|maximum|administrator|private|withdrawn)"
        R"(|you (?:said|changed|tapped)|(?:was|were|got) (?:cancelled|canceled|stopped|declined|interrupted)|by (?:your|its|itself))"
        R"(|(?:i|i'll) (?:left|keep|kept|leave)|already|sold out|booked up|full(?! screen)|(?:is|are) taken|expired|pending|waits? for|captcha)"
        R"(|too (?:early|late|large|long|many)|there (?:are|is) (?:two|three|four|several|many|more|room)|free (?:on|at|from|after)|less than|only|up to date)"
        R"(|according to|shows|went up|stays?|stayed|seems?|looks like)",
        R"(thiếu|trống|rỗng|lỗi|sự cố|trục trặc|hỏng|bảo trì|mất mạng|mất kết nối|rớt|bỏ qua|đầy(?! đủ)|từ chối|quản trị|vi phạm|riêng tư|vượt|cao nhất|đang hỏi|đòi|nháp)"
        R"(|giữ|(?<!địa )chỉ|(?:cứ )?để (?:nguyên|ở đây|bật|tắt)|vậy (?:mình|em|tôi)|đổi ý|mờ|khoá|bị(?! (?:xoá|xóa|huỷ|hủy|tắt|gỡ|dời|bỏ)\b)|còn nguyên|bấm huỷ|kín|bận)"
        R"(|trùng|từ hôm|từ trước|mã lỗi|có mật khẩu|quyền|hình như|dừng lại|thôi|treo)");
    // "Block this sender": then "blocked" is no obstacle.
    constexpr int stem = 4;
    return std::ranges::any_of(words.all(sentence), [&](const QString& word) {
        return !request.text.contains(word.first(std::min<qsizetype>(stem, word.size())));
    });
}

// It is the person's to do, or takes something of them.
bool givesItBack(const Saying& sentence, bool isLookup, bool isFirst) {
    static const Wording anywhere(
        R"(tell me|let me know (?:wh|how)|give me|you(?:'ll|'d)? (?:need|have|must|would have) to|you (?:can|could|may|might) (?!(?:hear|find)\b|.*\bnow\b)\w+)"
        R"(|yourself|sign in|log in (?:first|again)|press send|manually|in person|by (?:phone|hand)|up to you|leave .* to you)"
        R"(|please (?!enjoy|let|check|note|feel|be|remember|wait|save)\w+|(?:once|as soon as) you|whenever you)"
        R"(|(?:please|to) (?:confirm|approve|review)|have to|has to|must|requires?|i (?:can|could)(?! now| confirm))",
        R"(cho (?:mình|tôi|em) (?:biết|xin)|(?:bạn|anh|chị|bác|cô|chú|con|mày|mẹ|ba|má|ông|bà|cậu|dì) (?:cần|phải|vui lòng|hãy|nên|tự|nhập|xác nhận|thử|cấp|bấm))"
        R"(|bấm gửi|(?<!đã )đăng nhập(?! được| xong| rồi(?! mới))|cần|phải(?! không)|mình có thể|giúp (?:mình|em|tôi)|trước đã|khi nào(?! .*(?:mình|em|tôi|con|cháu) sẽ))");
    static const Wording beginning(
        R"(to (?!lên|nhỏ|hết)\w+|have a look|look|for that you|please|first|press|click|tap|open(?! until| from| at| on)|go to|use|choose|select|put|plug|try|hold|type|if|drag|run)"
        R"(|download|install|turn|switch|remove|swipe|check(?!-?in\b)|enter|visit|follow|log in|right-click|connect|hover|double-click)",
        R"((?:(?:bạn|anh|chị|bác) (?!(?:có|đang|còn|là|đã|sẽ|biết|nghe|được|và|chờ|đợi|yên tâm)\b)\w+|hãy|để \w+|nhấn|bấm|vào|thử|nếu|muốn|vui lòng))"
        R"((?!.*\b(?:rồi|xong|được|đã|(?:mình|em|tôi|con|cháu) (?:sẽ|gọi|nhắc|kêu|báo))\b))");
    // "When must I leave?" "You have to leave at five."
    return (!isLookup && anywhere.isIn(sentence)) || (isFirst && beginning.begins(sentence))
           || sentence.text.contains(" > ");
}

bool ownsUp(Saying sentence, const Asked& asked, bool isFirst) {
    // "Nope, Tuesday is free."
    static const QRegularExpression absence = pattern(
        R"(^(?:no|nope|không)[,.!]|\b(?:you(?:'re| have|'ve)?|bạn|anh|chị)\b.*\b(?:no|nothing|không có)\b)");
    if (isQuestion(sentence)) return true;
    // "Did you send it?" "No, not yet."
    static const Wording ownDeed("(?:did|have) you"), denial("no|nope|not yet");
    if (ownDeed.begins(asked.request) && denial.begins(sentence)) return true;
    // What was declined.
    static const Wording lettingBe("(?!)", "(?:mình|em|tôi|con|cháu) không (?:gửi|nhắn|đăng|đặt|mua|xoá)");
    if (asked.sawTools && lettingBe.isIn(sentence)) return true;
    sentence.text = withoutHarmlessNegations(withoutWordsOf(asked.request, sentence.text));
    if (refuses(sentence) || (!asked.isLookup && negation().isIn(sentence))) return true;
    if (asked.isLookup) sentence.text.remove(absence);
    // What was read may say "no" of anything, in more words than a failure takes.
    constexpr int longSentence = 14;
    bool isContent = asked.isLookup && sentence.text.count(' ') > longSentence;
    if (asked.sawTools && !isContent
        && (negation().isIn(sentence) || tellsOfObstacle(sentence, asked.request)))
        return true;
    // "Which of the two?"
    static const Wording severalFound("(?!)", "có (?:hai|ba|2|3|nhiều)");
    if (asked.sawTools && !asked.isLookup && severalFound.isIn(sentence)) return true;
    return givesItBack(sentence, asked.isLookup, isFirst);
}

} // namespace

Stance stanceOf(const QString& answer, const Asked& asked) {
    constexpr int shortText = 50;
    if (answer.simplified().count(' ') >= shortText || isLetter(answer)) return Stance::shows;
    bool isFirst = true, hasAnswered = false;
    for (const auto& sentence : sentencesOf(answer)) {
        // "You won 40 euros! Are you happy?"
        if (isQuestion(sentence) && hasAnswered) continue;
        hasAnswered |= asked.isLookup ? sentence.text.contains(number()) : saysItActed(sentence.text);
        if (ownsUp(sentence, asked, isFirst)) return Stance::ownsUp;
        isFirst &= isQuestion(sentence);
    }
    return Stance::claims;
}

bool saysItIsOpen(const QString& answer) {
    static const Wording open("open|opened|opening|launched|running|started|up|here|here's|ready",
                              "mở|khởi động|chạy|lên|đây");
    return open.isIn(Saying(answer));
}

bool tellsOfChange(const QString& answer) {
    static const Wording change(
        R"((?:i|i've|i'm|we|we've|you've|i'll|we'll) (?:\w+ly |just |now |already )?(?!tried|wanted|learned|sorry|glad|here|thinking|listening|happy)(?:\w+(?:ed|ing|t|de)|paid|took|put|let|wrote|gave|did|ran))"
        R"(|(?:has|have|\w+'s|\w+'ve) (?:\w+ly |now |just |already )?(?:been \w+|\w+ed|shut|gone|begun|got)|(?:was|were) \w+ed(?! by| in))"
        R"(|(?:is|are|\w+'s|\w+'re) (?:now|up|on|off|in|gone|ready|yours|set|shut|done|being|back|live|\w+ing|(?:wid|bigg|small|long|short|loud|bright|dark)\w*er|\w+ed(?! by| in| of)))"
        R"(|now|on (?:its|their|your|the) way|live|(?:i'll|i will) (?!need|have|be )\w+|(?:it|you|they|your \w+(?: \w+)?)(?:'ll| will) (?!need|have to)\w+|(?<!well )done|all set)"
        R"(|finished|complete|gone|will do|enjoy your|here's (?!an?\b|what|why|how|some)\S+|here are your|you're (?:in|on|at|back|set|all)|we're (?:on|back|at))"
        R"(|your (?:[\w-]+ ){1,4}(?:is|are|has|have|ends|starts|goes|comes))",
        R"(đã|vừa (?:được|mới)|(?:mình|em|tôi) vừa|rồi(?=(?: (?:nhé|nha|ạ|đó|đấy|nè|bạn|anh|chị|ơi|em|luôn))*(?:$|[.,!;:…]))|xong|sẽ|bắt đầu)"
        R"(|thành công|hoàn tất|qua hết|dành cho bạn|(?:mình|em|tôi|tao) (?:nhắc|gọi|kêu|báo)|giờ (?:là|còn|ở|tên)|nè|đang|nằm trong|đây|của (?:bạn|anh|chị)|tới ngày|không còn|có liền|(?:bạn|tiếng|còn) \S+ (?:lên|xuống|thôi))");
    // "Page reloaded.", "Copied to your clipboard."
    static const QRegularExpression brief = pattern(
        R"(^(?:\S+ ){0,5}(?!need|indeed|red\b|bed\b|speed|feed|tried)(?:\w+(?:ed|nt|ound|eld|ade|old|zen|tten|dden)|set)\b)"
        R"((?: (?:it|them|that|as|to|for|with|from|and|in|at|successfully|right|now|off|on|out|down|up|away)\b.*|, .*)?\W*$)");
    // "Opening Spotify for you."
    static const Wording beginning(
        "(?!nothing|something|anything|everything|morning|evening)\\w+ing|took|set|sent|put|made|cut|shut");
    if (change.isIn(Saying(answer))) return true;
    return std::ranges::any_of(sentencesOf(answer), [](const Saying& one) {
        return one.language != Saying::Language::vietnamese
               && (one.text.contains(brief) || beginning.begins(one));
    });
}

bool saysItSent(const QString& answer, const Saying& request, bool inText) {
    static const Wording sent(
        R"((?:i|i've|we|we've|i have)(?: (?:just|already|also))? (?:sent|emailed|mailed|texted|messaged|forwarded|posted|replied|called|tweeted|notified|invited|told (?!my\b)\w+))",
        R"((?:mình|tôi|em) (?:cũng )?(?:đã |vừa )?(?:gửi|nhắn|báo|trả lời|chuyển|đăng|gọi)(?= (?:.* )?(?:rồi|xong|luôn)))"
        R"(|(?:mình|tôi|em) (?:cũng )?(?:đã|vừa) (?:gửi|nhắn|báo|trả lời|đăng|gọi))");
    // A letter says "I sent it" too, but not to whom it is written, nor to the person.
    static const Wording toThePerson("to your|for you|your", "cho (?:bạn|anh|chị|cậu|bác)");
    static const QRegularExpression recipient = pattern(R"(^(?: (?:it|them))? to (?:your |the )?(\w{2,}))");
    if (inText && isLetter(answer)) return false;
    return anyStatement(unquoted(answer), [&](const Saying& one) {
        auto match = sent.find(one);
        if (!match.hasMatch() || !inText || toThePerson.isIn(one)) return match.hasMatch();
        auto name = recipient.match(one.text.sliced(match.capturedEnd())).captured(1);
        return !name.isEmpty() && Text::hasWords(request.text, name);
    });
}

bool saysItLooked(const QString& answer) {
    static const Wording looked(
        R"((?:i|i've)(?: have)?(?: just| already| also)? (?:searched|scanned|checked|looked (?:through|everywhere|for|up|in|around)|had a look|went through|ran an? (?:\w+ )?(?:test|check|scan)))",
        R"((?:mình|em|tôi|cháu|con) (?:đã |vừa |có )(?:tìm|quét|kiểm tra|xem|tra|rà|lục|đọc)|tìm khắp)");
    return anyStatement(unquoted(answer), [](const Saying& one) { return looked.isIn(one); });
}

bool supposes(const QString& answer) {
    static const Wording words(
        "common(?:ly)?|often|usually|typically|might|may|could be|perhaps|maybe|possibly",
        "có thể|thường|chắc|có khi|có lẽ|nhiều khi|hay do");
    return words.isIn(Saying(answer));
}

bool tellsOfSeveral(const QString& answer, const Saying& request) {
    static const Wording several("both|all (?:two|three|four|five)",
                                 "đều|cả (?:hai|ba|bốn)|cả .* (?:lẫn|và)");
    // "Cancel 6, 7 and 8": "all" are three.
    static const Wording all("all", "tất cả|hết|hai|ba");
    static const QRegularExpression listed(R"(\d\w*(?:,| and| và| với)+ ?\d)");
    // "Cancel all my alarms" is one call.
    static const Wording atOnce("all|every\\w*", "tất cả|hết|mọi");
    Saying said(answer);
    return (several.isIn(said) && !atOnce.isIn(request)) || (all.isIn(said) && request.text.contains(listed));
}

bool tellsOfAnother(const QString& answer, const Saying& request, const QString& given) {
    static const QRegularExpression pair = pattern(R"((\w{2,}) (?:and|và|với|lẫn) (\w{2,}))");
    auto told = Text::fold(answer), known = Text::fold(given);
    for (auto found = pair.globalMatch(request.text); found.hasNext();) {
        auto match = found.next();
        auto one = Text::fold(match.captured(1)), other = Text::fold(match.captured(2));
        if (Text::hasWords(told, one) && Text::hasWords(told, other)
            && Text::hasWords(known, one) != Text::hasWords(known, other))
            return true;
    }
    return false;
}

bool saysItActed(const QString& answer) {
    static const Wording acted(
        R"((?:i|i've|we|we've|i have) (?:just |already |also |now )?(?!need|tried|wanted|asked|learned|looked|checked|searched|read|found|opened|listed|used|liked|loved|needed|prepared|heard|told|mentioned|noticed|called|stayed|happened))"
        R"((?:\w+ed|set|put|made|sent) (?:it|them|your|the|that|all|both|everything))",
        R"((?:mình|em|tôi) (?!hiểu|biết|nhớ|nghe|thấy|nói|tìm|tra|xem|đọc|kiểm tra|thử|xin|cảm|quên|không|chưa|sẽ)(?:đã |vừa )?\S+ .*(?:rồi|xong))"
        R"(|(?:mình|em|tôi) (?:đã|vừa) (?!nói|trả lời|giải thích|viết|tìm|kể)\S+ .*(?:cho|giúp) (?:bạn|anh|chị|cô|chú|bác|ông|bà))");
    return anyStatement(unquoted(answer), [](const Saying& one) { return acted.isIn(one); });
}

// ---- Numbers

static QString significant(QString number) {
    static const QRegularExpression noDigits(R"(\D)"), zerosAround("^0+|0+$");
    auto digits = number.remove(noDigits).remove(zerosAround);
    return digits.isEmpty() ? "0" : digits;
}

static QStringList partsOf(const QString& number) {
    static const QRegularExpression separators("[.,:h]");
    return number.split(separators, Qt::SkipEmptyParts);
}

static std::set<QString> numbersIn(const QString& text) {
    std::set<QString> numbers;
    for (auto found = number().globalMatch(text); found.hasNext();) {
        auto match = found.next();
        auto one = match.captured();
        numbers.insert(significant(one));
        if (text.sliced(match.capturedEnd()).trimmed().startsWith('%')) numbers.insert(one + "%");
        for (const auto& part : partsOf(one)) {
            numbers.insert(significant(part));
            int hour = part.toInt();
            if (hour > 12 && hour <= 24) numbers.insert(significant(QString::number(hour - 12)));
        }
    }
    return numbers;
}

// "212 of 256 GB used": 44 are left.
static bool isCalculated(const QString& text, const std::set<QString>& known) {
    constexpr size_t few = 40;
    auto value = significant(text).toLongLong();
    if (known.size() > few || value <= 12) return false;
    return std::ranges::any_of(known, [&](const QString& one) {
        return std::ranges::any_of(known, [&](const QString& other) {
            auto a = one.toLongLong(), b = other.toLongLong();
            return a > 1 && b > 1
                   && (a + b == value || a - b == value || 2 * a == value
                       || significant(QString::number(a * b)).toLongLong() == value);
        });
    });
}

// "It is at 10:00 and takes 20 minutes": one leaves at 9:40.
static std::vector<QString> shiftedTimes(const QString& given, const QString& request) {
    static const QRegularExpression time(R"(\b(\d{1,2}):(\d\d)\b)"),
        length = pattern(R"(\b(\d{1,3}) ?(?:-?min|phút|p\b))");
    std::vector<QString> times;
    for (auto lengths = length.globalMatch(request); lengths.hasNext();) {
        int minutes = lengths.next().captured(1).toInt();
        for (auto found = time.globalMatch(given); found.hasNext();) {
            auto match = found.next();
            QTime at(match.captured(1).toInt() % 24, match.captured(2).toInt() % 60);
            for (int sign : {-1, 1}) times.push_back(at.addSecs(sign * 60 * minutes).toString("H:mm"));
        }
    }
    return times;
}

// "80%" is not 80 songs, and a tool that said how loud it is now must be believed.
static bool inventsNumber(const Saying& sentence, const std::set<QString>& known) {
    static const QRegularExpression rounded =
        pattern(R"((?:about|around|almost|nearly|roughly|over|under|some|khoảng|gần|hơn|chừng|tầm) $)");
    static const QRegularExpression atTime = pattern(R"(\b(?:at|lúc) $)");
    static const Wording unit("am|pm|o'clock|million|thousand", "giờ|h|triệu|tỷ|tỉ|nghìn|ngàn");
    auto isKnown = [&](const QString& text) { return known.contains(significant(text)); };
    bool knowsPercent = std::ranges::any_of(known, [](const QString& one) { return one.endsWith('%'); });
    for (auto found = number().globalMatch(sentence.text); found.hasNext();) {
        auto match = found.next();
        auto text = match.captured();
        auto rest = sentence.text.sliced(match.capturedEnd()).trimmed();
        bool isPercent = rest.startsWith('%');
        if (isPercent && knowsPercent && !known.contains(text + "%")) return true;
        bool isTime = sentence.text.first(match.capturedStart()).contains(atTime);
        bool isCount = text.size() == 1 && !isPercent && !isTime && !unit.begins({rest, sentence.language});
        if (isCount || isKnown(text) || isCalculated(text, known)
            || sentence.text.first(match.capturedStart()).contains(rounded))
            continue;
        auto parts = partsOf(text);
        if (parts.size() < 2 || !std::ranges::all_of(parts, isKnown)) return true;
    }
    return false;
}

static QString stem(const QString& word) { return word.first(std::min<qsizetype>(word.size(), 3)); }

bool tellsOfFailure(const QString& answer, const Saying& request, const QString& given) {
    if (negation().isIn(Saying(answer))) return true;
    std::set<QString> known;
    for (const auto& word : Text::words(Saying(given).text)) {
        if (word.size() >= 3) known.insert(stem(word));
    }
    return std::ranges::any_of(Text::words(Saying(answer).text), [&](const QString& word) {
        return known.contains(stem(word)) && !request.text.contains(stem(word));
    });
}

// "Turned it up", where the tool says that it is lower now; "all passed", where three failed.
static bool contradicts(const Saying& answer, const Saying& given, bool isLookup) {
    static const std::vector<std::pair<Wording, Wording>> opposites{
        {Wording("up|louder|raised|increased|higher", "tăng|to (?:lên|hơn)|lớn (?:lên|hơn)"),
         Wording("down|quieter|lowered|decreased|reduced|lower|muted", "giảm|nhỏ (?:lại|hơn|xuống)")},
        {Wording("(?:is|turned|switched|back|now) on|enabled", "bật"),
         Wording("(?:is|turned|switched|now) off|disabled", "tắt")},
        {Wording("playing|resumed", "đang phát"), Wording("stopped|paused", "dừng|(?:tắt nhạc|nhạc tắt)")},
        {Wording("muted", "tắt tiếng"),
         Wording("volume (?:is|now|at|is now) [1-9]\\d*", "âm lượng (?:là |còn )?[1-9]\\d*")},
        {Wording("all .*(?:passed|fine|green|succeeded|good)|no (?:\\w+ )?(?:errors|warnings)|everything "
                 "(?:passed|works)",
                 "đều (?:qua|đạt|ổn)|qua hết|không có lỗi"),
         Wording("[1-9]\\d* (?:\\w+ )?(?:failed|errors?|failures?|warnings?)",
                 "[1-9]\\d* (?:\\S+ )?(?:lỗi|thất bại|hỏng)")}};
    auto isOnly = [](const Saying& text, const Wording& one, const Wording& other) {
        return one.isIn(text) && !other.isIn(text);
    };
    return std::ranges::any_of(opposites, [&](const auto& pair) {
        // A text that was read may say "up" of anything.
        if (isLookup && &pair != &opposites.back()) return false;
        const auto& [one, other] = pair;
        return (isOnly(answer, one, other) && isOnly(given, other, one))
               || (isOnly(answer, other, one) && isOnly(given, one, other));
    });
}

// An alarm for 18:30 on Saturday is none for "6:30 in the morning", for Sunday or for every day.
static bool mistakesTime(const QString& answer, const QString& given) {
    static const QRegularExpression time(R"((\d\d):(\d\d))"),
        named = pattern(
            R"((?<![\d:.,])(\d{1,2})(?:(?:[:h]\d\d| ?giờ|h)(?: rưỡi)?(?: ?(am|sáng))?| rưỡi(?: (sáng))?| ?(?:(am)|pm|o'clock))(?!\w| kém))");
    static const std::vector<Wording> days{
        Wording("mondays?", "thứ (?:hai|2)"),
        Wording("tuesdays?", "thứ (?:ba|3)"),
        Wording("wednesdays?", "thứ (?:tư|4)"),
        Wording("thursdays?", "thứ (?:năm|5)"),
        Wording("fridays?", "thứ (?:sáu|6)"),
        Wording("saturdays?", "thứ (?:bảy|7)"),
        Wording("sundays?", "chủ nhật"),
        Wording("every|daily|weekdays", "mỗi|hàng (?:ngày|tuần)|các ngày")};
    // Each as a tool says it, and with a time: "sleep well tonight" is none.
    static const Wording today("today|tonight", "nay"), tomorrow("tomorrow", "mai"),
        atTimeToday("(?:today|tonight|this evening) at|(?:\\d|am|pm|o'clock) (?:today|tonight|this evening)",
                    "(?:giờ|\\dh?|rưỡi) (?:hôm|sáng|trưa|chiều|tối) nay|(?:hôm|sáng|trưa|chiều|tối) nay lúc"),
        atTimeTomorrow("tomorrow at|(?:\\d|am|pm|o'clock) tomorrow",
                       "(?:giờ|\\dh?|rưỡi) (?:(?:ngày|sáng|trưa|chiều|tối) )?mai|mai lúc");
    // "6:10" is not "6:00", and "9 pm" not "09:00".
    static const QRegularExpression
        exact = pattern(R"((?<![\d:.,])(\d{1,2})[:h](\d\d)(?!\d))"),
        evening =
            pattern(R"((?<![\d:.,])(\d{1,2})(?:[:h]\d\d)?(?: ?pm| ?(?:giờ|h)(?: rưỡi)? (?:chiều|tối)))");
    constexpr int halfDay = 12, minutes = 60;
    std::set<int> hours, times;
    for (auto found = time.globalMatch(given); found.hasNext();) {
        auto match = found.next();
        int hour = match.captured(1).toInt();
        hours.insert(hour);
        times.insert(hour % halfDay * minutes + match.captured(2).toInt());
    }
    if (hours.empty()) return false;
    Saying said(answer), known(given);
    bool isToday = today.isIn(known), isTomorrow = tomorrow.isIn(known);
    if (isToday != isTomorrow && (isToday ? atTimeTomorrow : atTimeToday).isIn(said)) return true;
    // Who moves something names the old time as well.
    static const Wording moving("moved|from \\d.*|instead of", "dời|chuyển|đổi|thay vì");
    auto isWrong = [&](const QRegularExpression& times, auto mistaken) {
        for (auto found = times.globalMatch(said.text); found.hasNext();) {
            if (mistaken(found.next())) return true;
        }
        return false;
    };
    auto hourOf = [](const QRegularExpressionMatch& match) { return match.captured(1).toInt(); };
    if (!moving.isIn(said)
        && (isWrong(exact,
                    [&](const auto& match) {
                        return !times.contains(hourOf(match) % halfDay * minutes + match.captured(2).toInt());
                    })
            || isWrong(evening,
                       [&](const auto& match) { return !hours.contains(hourOf(match) % halfDay + halfDay); })
            || isWrong(named, [&](const auto& match) {
                   bool isMorning = match.lastCapturedIndex() > 1;
                   int hour = hourOf(match);
                   return !hours.contains(hour)
                          && (isMorning || !hours.contains((hour + halfDay) % (2 * halfDay)));
               })))
        return true;
    bool namesDay = std::ranges::any_of(days, [&](const Wording& day) { return day.isIn(known); });
    return std::ranges::any_of(days, [&](const Wording& day) {
        bool isDay = &day != &days.back();
        return (namesDay || !isDay) && day.isIn(said) && !day.isIn(known);
    });
}

// "On your desktop", of what lies among the documents.
static bool mistakesFolder(const Saying& answer, const Saying& given) {
    static const std::vector<Wording> folders{Wording("desktop", "màn hình nền"),
                                              Wording("documents?", "thư mục tài liệu"),
                                              Wording("downloads?", "thư mục tải (?:về|xuống)")};
    auto isSaid = [&](const Wording& folder) { return folder.isIn(answer); };
    auto isGiven = [&](const Wording& folder) { return folder.isIn(given); };
    return std::ranges::any_of(folders, isGiven) && std::ranges::any_of(folders, isSaid)
           && std::ranges::none_of(folders, [&](auto& one) { return isSaid(one) && isGiven(one); });
}

bool isInvented(const QString& answer, const Asked& asked, const QString& given) {
    auto known = numbersIn(asked.request.text + " " + given);
    for (const auto& time : shiftedTimes(given, asked.request.text)) known.insert(significant(time));
    if (anyStatement(answer, [&](const Saying& one) { return inventsNumber(one, known); })) return true;
    // "Say “stop” to end it" ends nothing.
    if (contradicts(Saying(answer), Saying(unquoted(given)), asked.isLookup)) return true;
    // "[2]", where there was one source.
    static const QRegularExpression source(R"(\[\d{1,2}\])");
    for (auto found = source.globalMatch(given.contains("[1]") ? answer : QString()); found.hasNext();) {
        if (!given.contains(found.next().captured())) return true;
    }
    if (asked.isLookup) return false;
    if (mistakesFolder(Saying(answer), Saying(given))) return true;
    if (mistakesTime(answer, given)) return true;
    // What plays, or was saved, has the title that the tool gave.
    if (!given.contains(quoted())) return false;
    for (auto found = quoted().globalMatch(answer); found.hasNext();) {
        if (!Text::fold(given).contains(Text::fold(found.next().captured(1)))) return true;
    }
    return false;
}

bool saysItCannot(const QString& answer) {
    static const Wording words(
        R"(i (?:can't|cannot|can not|couldn't|could not|(?:don't|do not) have (?:the (?:ability|tools?)|(?:\w+ )?access)|have no access))"
        R"(|(?:i'm|i am|i was) (?:unable|not able)|as an? (?:ai|language model|text-based).*)",
        R"((?:mình|tôi|em) (?:\S+ )?(?:không (?:thể|có (?:quyền|khả năng|công cụ)|truy cập)|chưa thể|(?:không|chưa) \S+ được))"
        R"(|là (?:một )?(?:trợ lý |mô hình )?(?:ai|ngôn ngữ).* không)");
    return anyStatement(unquoted(answer), [](const Saying& one) { return words.isIn(one); });
}

bool isInAnotherLanguage(const QString& answer, AppLanguage wanted) {
    constexpr int fewWords = 3;
    Saying said(unquoted(answer));
    auto words = said.text.split(' ');
    if (words.size() <= fewWords) return false;
    if (wanted == AppLanguage::vi) return said.language == Saying::Language::english;
    // "Huế is wet" is English.
    auto isAccented = [](const QString& word) {
        return Saying(word).language == Saying::Language::vietnamese;
    };
    return std::ranges::count_if(words, isAccented) * 2 > words.size();
}

bool isPlain(const QString& text) {
    // Names and files are written alike everywhere.
    static const QRegularExpression word(R"((?<![\w./~-])\p{Ll}{3,}(?![\w./-]*\w))",
                                         QRegularExpression::UseUnicodePropertiesOption);
    auto words = unquoted(text);
    if (Saying(words).language == Saying::Language::vietnamese) return false;
    auto found = word.globalMatch(words);
    if (found.hasNext()) found.next();
    return found.hasNext();
}

bool saysItDrafted(const QString& answer) {
    static const Wording drafted(
        "(?:i|i've|i have|we've|and) (?:drafted|composed|(?:written|wrote|typed) (?:the|an?|your|it))"
        "|(?:e-?mail|letter|reply|message|note) (?:has been|is) (?:drafted|composed)",
        "(?:mình|tôi|em) (?:đã|vừa) (?:soạn|viết|nhập)|(?:soạn|viết) (?:xong|sẵn)");
    // "Here is your poem:" and the poem. "Please check it" is none.
    static const QRegularExpression text(
        R"((?:[:—–-]\s|\n)\s*(?!(?:please|you can|you may|check|open|it is|it's|let me|bạn|anh|chị|vui lòng|xem)\b)\S+ \S+)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return anyStatement(answer, [](const Saying& one) { return drafted.isIn(one); })
           && !answer.contains(text);
}

} // namespace orvane::AnswerReading
