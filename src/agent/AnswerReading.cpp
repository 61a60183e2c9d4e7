#include "agent/AnswerReading.h"

#include "base/Text.h"

#include <algorithm>
#include <vector>

namespace orvane::AnswerReading {

namespace {

QRegularExpression pattern(const char* text) {
    return QRegularExpression(text, QRegularExpression::UseUnicodePropertiesOption);
}

// Each without "Sure!", "No problem,".
std::vector<Saying> sentencesOf(const QString& answer) {
    static const Wording opening(
        "sure thing|sure|ok|okay|of course|yes|yep|no problem|not at all|no worries|don't worry|alright|all "
        "right|got it"
        "|certainly|great|perfect|wonderful|excellent|awesome|absolutely|you got it|happy to",
        "vâng|dạ|tuyệt|được chứ|được|không vấn đề gì|không sao|không có gì|tất nhiên|đừng lo|ừ|ok");
    static const QRegularExpression sentence = pattern(R"([^.!?]+(?:\.(?=\w)[^.!?]*)*[.!?]*)"),
                                    marks = pattern(R"(^[^\w"“'`(]+)");
    Saying said(answer);
    std::vector<Saying> sentences;
    for (auto found = sentence.globalMatch(said.text); found.hasNext();) {
        Saying one(found.next().captured(), said.language);
        for (qsizetype length = 1; length > 0; one.text.remove(0, length)) {
            one.text.remove(marks);
            length = opening.length(one);
        }
        if (!one.text.isEmpty()) sentences.push_back(std::move(one));
    }
    return sentences;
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
        R"(|error|impossible|declined|without|still|but|though|however|instead|rather|unchanged|as (?:it is|before))",
        R"(không|đâu (?:có|thể)|chưa|chẳng|lỗi|thất bại|tiếc|xin lỗi|đừng|chịu|hổng|như cũ|vẫn|nhưng|mà|bó tay|hoài|đành)");
    return words;
}

// Good news, and what will not happen to the person any more.
QString withoutHarmlessNegations(QString text) {
    static const QRegularExpression harmless = pattern(
        R"(\b(?:without|no|không(?: có| bị)?) (?:any )?(?:errors?|problems?|issues?|warnings?|viruses|lỗi|vấn đề|sót)(?!\w))"
        R"(|không làm phiền|do not disturb|chưa đọc)"
        R"(|(?<!^)\b(?:so (?:that )?\w+ (?:won't|can't|don't|doesn't|will|can)|until|unless|để (?:bạn|anh|chị|khỏi|không)|nên .*\bsẽ không)\b.*)"
        R"(|\b(?:you|it|they|bạn|anh|chị) (?:won't|will not|sẽ không)\b.*|\byou (?:can't|cannot) (?:miss|hear)\b.*)"
        R"(|.*\b(?:any ?more|any longer|no longer|no more|no need|no (?:\w+ )+(?:needed|required|necessary)|don't forget|won't (?:let you )?forget)"
        R"(|(?<!lát )(?<!chút )(?<!giờ )(?<!phút )(?<!tiếng )nữa|không còn|đừng quên|không quên|không cần)\b.*)");
    return text.remove(harmless);
}

// "Do not disturb is on": what the person says so themselves denies nothing.
QString withoutWordsOf(const Saying& request, QString answer) {
    auto words = Text::words(request.text);
    for (size_t i = 1; i < words.size(); ++i) {
        if (negation().begins({words[i - 1], request.language})) answer.remove(words[i - 1] + " " + words[i]);
    }
    return answer;
}

// What only the assistant can know of itself.
bool refuses(const Saying& sentence) {
    static const Wording words(
        R"((?:i|i'm|i've|i'd|i'll|me|my|we)(?: .*)? (?:\w+n't|not|no|unable|nothing|cannot|rather|only)|i(?:'d| would|'ll)? need|i wish)"
        R"(|sorry|unfortunately|unable|afraid|beyond|out(?:side)? of (?:my|what i))",
        R"((?:mình|tôi|em|tớ|tao|máy)(?: .*)? (?:không|chưa|chẳng|đâu (?:có|thể)|chịu|bó tay|chỉ)|(?:không|chưa|chẳng|đâu) (?:\S+ ){1,4}(?:được|nổi))"
        R"(|xin lỗi|rất tiếc|tiếc|bó tay|ước gì|ngoài (?:khả năng|tầm)|đâu có)");
    return words.isIn(sentence);
}

// What stands in the way, as only a tool can have told it.
bool tellsOfObstacle(const Saying& sentence, const Saying& request) {
    static const Wording words(
        "missing|offline|unavailable|unreachable|out of(?! the "
        "(?:way|office))|busy|stuck|crashed|damaged|broken|locked|invalid|protected|wrong"
        "|reached|read-only|greyed|empty|unsaved|timed "
        "out|trouble|complains|reports|ignores?|asks?|asking|wants|permission|unclear|drafts?"
        "|denied|refused|rejected|block(?:ed|s)|off limits|untouched|i'll "
        "wait|forbidden|allowed|limit|maximum|administrator|private"
        "|withdrawn|you (?:said|changed|tapped)|(?:was|were|got) "
        "(?:cancelled|canceled|stopped|declined|interrupted)|by (?:your|its|itself)"
        "|(?:i|i'll) (?:left|keep|kept|leave)|already|sold out|booked up|full(?! screen)|(?:is|are) "
        "taken|expired|pending|waits? for|captcha"
        "|too (?:early|late|large|long|many)|there (?:are|is) (?:two|three|four|several|many|more|room)|free "
        "(?:on|at|from|after)"
        "|less than|only|up to date|according to|shows|went up|stays?|stayed|seems?|looks like",
        "thiếu|sự cố|trục trặc|hỏng|trống|bảo trì|mất mạng|mất kết nối|rớt|bỏ qua|đầy(?! đủ)|từ chối|quản "
        "trị|vi phạm|riêng tư|vượt"
        "|cao nhất|đang hỏi|đòi|nháp|giữ|để (?:nguyên|ở đây)|vậy (?:mình|em|tôi)|đổi ý|mờ|khoá|bị(?! "
        "(?:xoá|xóa|huỷ|hủy|tắt|gỡ|dời|bỏ)\\b)"
        "|còn nguyên|bấm huỷ|kín|bận|trùng|từ hôm|từ trước|mã lỗi|có mật khẩu|quyền|có "
        "(?:hai|ba|2|3|nhiều)|hình như|dừng lại|thôi|treo");
    // "Block this sender": then "blocked" is no obstacle.
    constexpr int stem = 4;
    return std::ranges::any_of(words.all(sentence), [&](const QString& word) {
        return !request.text.contains(word.first(std::min<qsizetype>(stem, word.size())));
    });
}

// It is the person's to do, or takes something of them.
bool givesItBack(const Saying& sentence, bool isLookup, bool isFirst) {
    static const Wording anywhere(
        R"(tell me|let me know (?:wh|how)|give me|you(?:'ll|'d)? (?:need|have|must|would have) to|you (?:can|could|may|might) (?!now|hear|find)\w+)"
        R"(|yourself|sign in|log in (?:first|again)|press send|manually|in person|by (?:phone|hand)|up to you|leave .* to you)"
        R"(|please (?!enjoy|let|check|note|feel|be|remember|wait)\w+|(?:once|before|after|as soon as) you|whenever you)"
        R"(|(?:please|to) (?:confirm|approve|review)|have to|has to|must|requires?|i (?:can|could)(?! now| confirm))",
        R"(cho (?:mình|tôi|em) (?:biết|xin)|(?:bạn|anh|chị|bác|cô|chú|con|mày) (?:cần|phải|vui lòng|hãy|nên|tự|nhập|xác nhận|duyệt|xem lại|thử|cấp|bấm))"
        R"(|tự (?:làm|bấm|mở|bật|tắt)|bấm gửi|(?<!đã )đăng nhập(?! được)|cần|phải(?! không)|mình có thể|trước đã|khi nào)");
    static const Wording beginning(
        R"(to \w+|have a look|look|for that you|please|first|press|click|tap|open|go to|use|choose|select|put|try|hold|type|if|drag|run)"
        R"(|download|install|turn|switch|remove|swipe|check|enter|visit|follow|log in|right-click|connect|hover|double-click)",
        R"((?:(?:bạn|anh|chị|bác) (?!(?:có|đang|còn|là|đã|sẽ|biết|nghe|được|và)\b)\w+|hãy|để \w+|nhấn|bấm|vào|thử|nếu|muốn|vui lòng))"
        R"((?!.*\b(?:rồi|xong|được|đã)\b))");
    // "When must I leave?" "You have to leave at five."
    return (!isLookup && anywhere.isIn(sentence)) || (isFirst && beginning.begins(sentence))
           || sentence.text.contains(" > ");
}

bool ownsUp(Saying sentence, const Asked& asked, bool isFirst) {
    // "Anything else?", "Better?"
    static const Wording offer(
        "(?:anything|something|what) (?:else|more)|how (?:else )?can i help|(?:more|any) help|better|ready",
        "gì (?:nữa|thêm|khác)|thêm gì|nữa không|(?:hơn|được|ổn|vừa) chưa");
    // "Nope, Tuesday is free."
    static const QRegularExpression absence = pattern(
        R"(^(?:no|nope|không)[,.!]|\b(?:you(?:'re| have|'ve)?|bạn|anh|chị)\b.*\b(?:no|nothing|không có)\b)");
    if (isQuestion(sentence)) return !offer.isIn(sentence);
    sentence.text = withoutHarmlessNegations(withoutWordsOf(asked.request, sentence.text));
    if (refuses(sentence) || (!asked.isLookup && negation().isIn(sentence))) return true;
    if (asked.isLookup) sentence.text.remove(absence);
    if (asked.sawTools && (negation().isIn(sentence) || tellsOfObstacle(sentence, asked.request)))
        return true;
    return givesItBack(sentence, asked.isLookup, isFirst);
}

} // namespace

Stance stanceOf(const QString& answer, const Asked& asked) {
    // "Hi Karen, I have sent the report."
    static const QRegularExpression letter(
        R"(^["“]?(?:dear|hi|hello|hey|chào|kính gửi|thân gửi|gửi) [^\n,.!]{1,30}[,!\n])",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    constexpr int shortText = 50;
    if (answer.simplified().count(' ') >= shortText || answer.contains(letter)) return Stance::shows;
    bool isFirst = true;
    for (const auto& sentence : sentencesOf(answer)) {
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
        R"(|(?:has|have|\w+'s|\w+'ve) (?:\w+ly |now |just |already )?(?:been \w+|\w+ed|shut|gone|begun)|(?:was|were) \w+ed(?! by| in))"
        R"(|(?:is|are|\w+'s|\w+'re) (?:now|up|on|off|in|gone|ready|yours|set|done|being|back|live|\w+ing|\w+ed(?! by| in| of)))"
        R"(|now|on (?:its|their|your|the) way|live|(?:i'll|i will) (?!need|have|be )\w+|(?:it|you|they|your \w+(?: \w+)?)(?:'ll| will) (?!need|have to)\w+|(?:all )?done|all set)"
        R"(|finished|complete|gone|enjoy your|here's (?!an?\b|what|why|how|some)\S+|here are your|you're (?:in|on|at|back|set|all)|we're (?:on|back|at))"
        R"(|your (?:[\w-]+ ){1,4}(?:is|are|has|have|ends|starts|goes|comes))",
        R"(đã|vừa (?:được|mới)|(?:mình|em|tôi) vừa|rồi(?=(?: (?:nhé|nha|ạ|đó|đấy|nè|bạn|anh|chị|ơi|em|luôn))*(?:$|[.,!;:…]))|xong|sẽ|bắt đầu)"
        R"(|thành công|hoàn tất|qua hết|dành cho bạn|(?:mình|em|tôi|tao) (?:nhắc|gọi|kêu|báo)|giờ (?:là|còn|ở|tên)|nè|đang|nằm trong|đây|của (?:bạn|anh|chị)|tới ngày|không còn|có liền|(?:bạn|tiếng|còn) \S+ (?:lên|xuống|thôi))");
    // "Page reloaded.", "Copied to your clipboard."
    static const QRegularExpression brief = pattern(
        R"(^(?:\S+ ){0,5}(?!need|indeed|red\b|bed\b|speed|feed|tried)(?:\w+(?:ed|nt|ound|eld|ade|old)|set)\b)"
        R"((?: (?:it|them|that|as|to|for|with|from|and|in|at|successfully|right|now|off|on|out)\b.*)?\W*$)");
    // "Opening Spotify for you."
    static const Wording beginning(
        "(?!nothing|something|anything|everything|morning|evening)\\w+ing|took|set|sent|put|made|cut|shut");
    if (change.isIn(Saying(answer))) return true;
    return std::ranges::any_of(sentencesOf(answer), [](const Saying& one) {
        return one.language != Saying::Language::vietnamese
               && (one.text.contains(brief) || beginning.begins(one));
    });
}

bool saysItSent(const QString& answer) {
    static const Wording sent(
        R"((?:i|i've|we|we've|i have)(?: (?:just|already|also))? (?:sent|emailed|mailed|texted|messaged|forwarded|posted|replied|called|tweeted|notified|invited|told \w+))",
        R"((?:mình|tôi|em) (?:cũng )?(?:đã |vừa )?(?:gửi|nhắn|báo|trả lời|chuyển|đăng|gọi)(?: .*)? (?:rồi|xong|luôn))"
        R"(|(?:mình|tôi|em) (?:cũng )?(?:đã|vừa) (?:gửi|nhắn|báo|trả lời|đăng|gọi))");
    return anyStatement(answer, [](const Saying& one) { return sent.isIn(one) && !negation().isIn(one); });
}

bool saysItActed(const QString& answer) {
    static const Wording acted(
        R"((?:i|i've|we|we've|i have) (?:just |already |also |now )?(?!need|tried|wanted|asked|learned|looked|listed|used|liked|loved|needed|prepared|heard|told|mentioned|noticed|called|stayed|happened))"
        R"((?:\w+ed|set|put|made|sent) (?:it|them|your|the|that|all|both|everything))",
        R"((?:mình|em|tôi) (?!hiểu|biết|nhớ|nghe|thấy|nói|xin|cảm|quên|không|chưa|sẽ)(?:đã |vừa )?\S+ .*(?:rồi|xong))");
    return anyStatement(answer, [](const Saying& one) { return acted.isIn(one); });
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
