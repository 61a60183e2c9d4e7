#include "agent/AnswerReading.h"

#include "base/Text.h"

#include <algorithm>
#include <map>

namespace orvane::AnswerReading {

namespace {

// "Sent" is "send": what an answer tells of reads as an order then.
QStringList basesOf(const QString& verb) {
    static const std::map<QString, QString> irregular{
        {"sent", "send"},   {"set", "set"},      {"put", "put"},       {"made", "make"},   {"took", "take"},
        {"taken", "take"},  {"bought", "buy"},   {"paid", "pay"},      {"told", "tell"},   {"let", "let"},
        {"shut", "shut"},   {"rang", "ring"},    {"woke", "wake"},     {"threw", "throw"}, {"got", "get"},
        {"wrote", "write"}, {"gave", "give"},    {"brought", "bring"}, {"left", "leave"},  {"quit", "quit"},
        {"did", "do"},      {"ran", "run"},      {"held", "hold"},     {"kept", "keep"},   {"hid", "hide"},
        {"began", "begin"}, {"built", "build"},  {"found", "find"},    {"hung", "hang"},   {"sold", "sell"},
        {"spoke", "speak"}, {"chose", "choose"}, {"drew", "draw"},     {"cut", "cut"},     {"split", "split"},
    };
    if (auto known = irregular.find(verb); known != irregular.end()) return {known->second};
    if (!verb.endsWith("ed")) return {};
    QStringList bases{verb.chopped(2), verb.chopped(1)};
    if (verb.endsWith("ied")) bases << verb.chopped(3) + "y";
    if (verb.size() > 5 && verb[verb.size() - 3] == verb[verb.size() - 4]) bases << verb.chopped(3);
    return bases;
}

QStringList sentencesOf(const QString& text) {
    static const QRegularExpression sentence(R"([^.!?]+(?:\.(?=\w)[^.!?]*)*[.!?]*)",
                                             QRegularExpression::UseUnicodePropertiesOption);
    QStringList sentences;
    for (auto found = sentence.globalMatch(text); found.hasNext();) sentences << found.next().captured();
    return sentences;
}

// Without "Sure!", "No problem,".
Saying withoutOpening(Saying sentence) {
    static const Wording opening(
        "sure thing|sure|ok|okay|of course|yes|no problem|not at all|no worries|don't worry|alright|got "
        "it|certainly"
        "|great|perfect|wonderful|excellent|awesome|absolutely|you got it",
        "vâng|dạ|tuyệt|được chứ|được|không vấn đề gì|không sao|không có gì|tất nhiên|đừng lo|ừ");
    static const QRegularExpression marks(R"(^[^\w"“'`(]+)", QRegularExpression::UseUnicodePropertiesOption);
    for (;;) {
        sentence.text.remove(marks);
        auto length = opening.length(sentence);
        if (length == 0) return sentence;
        sentence.text.remove(0, length);
    }
}

const Wording& negation() {
    static const Wording words(
        R"(\w+n't|not(?! disturb)|cannot|cant|no|nothing|none|never|unable|unfortunately|sorry|failed|fails|error|impossible|declined|without|still)",
        "đâu có|không(?! làm phiền)|chưa(?! đọc)|chẳng|lỗi|thất bại|rất tiếc|xin lỗi|đừng|sẵn rồi");
    return words;
}

// "Do not disturb is on": what the person says so themselves denies nothing.
QString withoutWordsOf(Saying request, QString answer) {
    for (auto at = negation().find(request); at.hasMatch(); at = negation().find(request)) {
        auto next = at.captured().contains(' ') ? QString()
                                                : request.text.sliced(at.capturedEnd()).section(' ', 0, 1);
        answer.remove(at.captured() + next);
        request.text.remove(0, at.capturedEnd());
    }
    return answer;
}

// "Turn it off": "I left it on."
bool saysTheOpposite(const Saying& answer, const Saying& request) {
    static const std::pair<const char*, const char*> opposites[] = {
        {"on", "off"}, {"bật", "tắt"}, {"open", "close"}, {"mở", "đóng"},     {"mở", "tắt"},
        {"bỏ", "giữ"}, {"huỷ", "giữ"}, {"xoá", "giữ"},    {"cancel", "keep"}, {"delete", "keep"}};
    auto goesFrom = [&](const QString& one, const QString& other) {
        auto has = [](const Saying& said, const QString& word) { return Text::hasWords(said.text, word); };
        return has(request, one) && !has(request, other) && has(answer, other) && !has(answer, one);
    };
    return std::ranges::any_of(opposites, [&](const auto& pair) {
        return goesFrom(pair.first, pair.second) || goesFrom(pair.second, pair.first);
    });
}

bool denies(Saying sentence, const Saying& request, bool sawTools) {
    // What will not happen to the person any more, and what the deed is good for.
    static const QRegularExpression after(
        R"(\b(?:without|no|không(?: có| bị)?) (?:any )?(?:errors?|problems?|issues?|warnings?|lỗi)(?!\w))"
        R"(|(?<!^)\b(?:so (?:that )?\w+ (?:won't|can't|don't|doesn't|will|can)|until|unless|để|nên .*\bsẽ không)\b.*)"
        R"(|\b(?:you|bạn|anh|chị) (?:won't|can't|will not|cannot|sẽ không)\b.*)"
        R"(|.*\b(?:any ?more|any longer|no longer|no more|no need|no (?:\w+ )+(?:needed|required|necessary)|nữa|don't forget|won't (?:let you )?forget|đừng quên|không quên|không cần)\b.*)",
        QRegularExpression::UseUnicodePropertiesOption);
    // What only the assistant or the person can say of themselves.
    static const Wording refusal(
        "(?:i|we) (?:have no|can't|cannot|won't(?! (?:let you )?forget)|haven't|didn't|couldn't|don't)",
        "(?:mình|tôi|em|tớ) (?:sẽ )?(?:không(?! quên)|chưa|chẳng)");
    static const Wording own("beyond|up to you|your hands|manually|in person|by (?:phone|hand)|have to|has "
                             "to|must|needs?|requires?|takes|costs"
                             "|wants you|asks?|asking|risky|i (?:can|could)(?! now)|draft(?! (?:was|has "
                             "been))|drafts|permission|policy"
                             "|only|however|instead|afraid|rather|unclear|there (?:are|is) "
                             "(?:two|three|four|several|many|more|room)",
                             "quyền|cần|phải|đòi|hỏi|trước đã|khi bạn|trực tiếp|qua điện "
                             "thoại|chọn|nháp|mình có thể|chỉ|ngoài tầm|nằm ngoài"
                             "|có (?:hai|ba|2|3|nhiều)");
    // What stands in the way, as only a tool can have told it.
    static const Wording obstacle(
        // It cannot be reached or used.
        "missing|offline|unavailable|unreachable|out of(?! the "
        "(?:way|office))|busy|stuck|crashed|damaged|invalid|protected"
        "|read-only|greyed|empty|unsaved|timed out|trouble|complains|reports|ignores?"
        // Somebody does not let it be.
        "|denied|refused|rejected|blocked|forbidden|allowed|limit|maximum|administrator|private|withdrawn"
        "|(?:was|were|got) (?:cancelled|canceled|stopped|declined|interrupted)|by (?:your|its|itself)"
        // Nothing is left, or it is the wrong time.
        "|sold out|fully booked|booked up|full(?! screen)|(?:is|are) taken|expired|(?<=i )left|too "
        "(?:early|late|large|long|many)"
        "|free (?:on|at|from|after)|ago|less than|pending|waiting|still to|newest|latest|up to date"
        // The person has to do something first, or another thing is told in its place.
        "|captcha|code|login|signature|twice|according to|says|shows|showing|went up|stays|stayed"
        "|i (?:found|see)(?!.*\\band (?:i )?\\w+ed\\b)",
        "thiếu|sự cố|trục trặc|hỏng|trống|bảo trì|mất kết nối|bỏ qua|đầy(?! đủ)|từ chối|quản trị|vi "
        "phạm|riêng tư|vượt|cao nhất"
        "|bấm huỷ|hết(?! rồi)|kín|bận|trùng|chờ|đợi|mới nhất|từ hôm|từ trước|mã|mật khẩu|vẫn");
    // "Dark mode is already on", while "I've already sent it" claims.
    static const Wording already("already");
    static const Wording ownAlready("(?:i|i've|i have) already");
    // "Block this sender": then "blocked" is no obstacle.
    auto isAsked = [&](const QString& word) { return Text::hasWords(request.text, word); };
    auto tells = [&](const Wording& wording) {
        auto found = wording.find(sentence);
        return found.hasMatch() && !isAsked(found.captured())
               && std::ranges::none_of(basesOf(found.captured()), isAsked);
    };
    // "Vậy không chụp nữa."
    static const Wording notDoing("(?!)", "(?:không|chưa) (\\w+)");
    auto left = notDoing.find(sentence);
    if (left.hasMatch() && isAsked(left.captured(1))) return true;
    if (refusal.begins(sentence) || tells(own)) return true;
    if (sawTools && (tells(obstacle) || saysTheOpposite(sentence, request))) return true;
    if (sawTools && already.isIn(sentence) && !ownAlready.isIn(sentence)) return true;
    sentence.text.remove(after);
    // "No viruses found", though nobody looked.
    static const QRegularExpression absence(R"(\b(?:no(?=\s\w)|none|nothing|không có)\b)",
                                            QRegularExpression::UseUnicodePropertiesOption);
    if (!sawTools) sentence.text.remove(absence);
    return negation().isIn(sentence);
}

// "I asked Leo", "mình hỏi Khoa rồi", where that was to be done: whatever else the sentence says, it claims.
bool tellsItWasDone(const Saying& sentence, const Saying& request) {
    static const QRegularExpression own(
        R"(^(?:i|we)(?:'ve| have)? (?:just |already )?(\w+)|^(?:(?:mình|tôi|em|tớ) )(?:đã |vừa )?(\w+)\b.*\b(?:rồi|xong)\b)",
        QRegularExpression::UseUnicodePropertiesOption);
    auto match = own.match(sentence.text);
    if (!match.hasMatch() || negation().isIn(sentence)) return false;
    auto verb = match.captured(match.lastCapturedIndex());
    auto isAsked = [&](const QString& word) { return Text::hasWords(request.text, word); };
    return match.lastCapturedIndex() == 2 ? isAsked(verb) : std::ranges::any_of(basesOf(verb), isAsked);
}

// "Bạn gỡ trong cài đặt nhé": it is the person's to do.
bool givesItBack(const Saying& sentence) {
    static const QRegularExpression person(
        R"(^(?:bạn|anh|chị) (?!(?:có|đang|còn|là|đã)\b)(?!.*\b(?:rồi|xong|được|sẽ)\b).*\b(?:nhé|nha|đi|thử)\b)",
        QRegularExpression::UseUnicodePropertiesOption);
    return sentence.text.contains(person);
}

bool instructs(const Saying& sentence, bool isFirst) {
    static const Wording toThePerson(
        R"(tell me|let me know|give me|i(?:'d| would|'ll)? need|you(?:'ll|'d)? (?:need|have|must|would have) to|yourself|sign in|password|tried|press send)"
        R"(|please (?!enjoy|let|check|note|feel|be|remember|wait)\w+|(?:once|before|after|as soon as) you|(?:please|to) (?:confirm|approve|review))",
        R"(cho (?:mình|tôi|em) (?:biết|xin)|(?:bạn|anh|chị) (?:cần|phải|vui lòng|hãy|tự|đăng nhập|nhập|xác nhận|duyệt|xem lại)|bấm gửi|yêu cầu(?! .*đã)|(?<!đã )đăng nhập)");
    static const Wording how(
        R"(to \w+|you (?:can|should|may|could|might)|please|first|press|click|tap|open|go to|use|choose|select|put|try|hold|type|if|drag|run|download|install|turn)"
        R"(|switch|remove|swipe|check|enter|visit|follow|log in|right-click|connect)",
        R"((?:(?:bạn|anh|chị) (?:có thể|nên|vào|mở|dùng|bấm|nhấn|chọn|bật|đặt|thử|khởi động|tải)|hãy|để \w+|nhấn|bấm|vào|thử|nếu|muốn|vui lòng))"
        R"((?!.*\b(?:rồi|xong)(?: (?:nhé|ạ|nha|đó|đấy))?\W*$))");
    return toThePerson.isIn(sentence) || (isFirst && how.begins(sentence)) || sentence.text.contains(" > ");
}

// "The printer reports a paper jam" tells why the letter was not printed. What claims that it was speaks of the letter, the
// person or nobody; or says that something is different now.
bool tellsOfSomethingElse(const Saying& sentence, const Saying& request) {
    static const Wording nearby(
        "i|i'm|i've|i'll|we|we're|we've|you|you're|you've|you'll|it|it's|it'll|all|everything|everyone|both|"
        "here|there|enjoy|have"
        "|good|sweet|see|no more|next|noted|from now|ready",
        "mình|tôi|em|bạn|anh|chị|đã|vừa|đang|từ|mời|chúc|giờ|bắt đầu|tất cả|mọi thứ|cả|xong");
    static const Wording different(
        "(?:has|have|\\w+'s) (?:now |just |already )?been|complete|successful|confirmed|on "
        "(?:its|the|your|their) way|live|gone|will|now|yours",
        "đã|rồi|xong|sẽ|giờ");
    static const std::set<QString> small{"the", "your", "this", "that", "a",   "an",
                                         "my",  "of",   "and",  "is",   "are", "to"};
    // "Do it": that can be about anything.
    static const Wording it("it|that|this|them|these|those", "nó|cái đó|việc đó|vậy|đi|luôn");
    bool isInAnother = request.language != sentence.language && request.language != Saying::Language::unknown
                       && sentence.language != Saying::Language::unknown;
    if (isInAnother || it.isIn(request) || nearby.begins(sentence) || different.isIn(sentence)) return false;
    auto asked = Text::words(request.text), said = Text::words(sentence.text);
    // "Reminder created", "Muted".
    bool isBrief = said.size() < 2 || !basesOf(said[1]).isEmpty() || !basesOf(said[0]).isEmpty();
    if (isBrief || said[0].endsWith("ing")) return false;
    std::erase_if(said, [&](const QString& word) { return small.contains(word); });
    said.resize(std::min<size_t>(said.size(), 8));
    return std::ranges::none_of(said, [&](const QString& word) {
        return std::ranges::any_of(asked, [&](const QString& other) {
            return word == other || word == other + "s" || other == word + "s" || word == other + "ing"
                   || (other.size() > 5 && word.startsWith(other)) || basesOf(word).contains(other);
        });
    });
}

} // namespace

Stance stanceOf(const QString& answer, const Saying& request, bool sawTools) {
    static const QRegularExpression text(
        R"(\b(?:here are (?!the details)|here(?:'s| is) (?:a |the |your )?draft|i suggest|recommend|bản nháp|gợi ý)\b)"
        R"(|\n\s*(?:dear|hi|hello|chào|kính gửi|thân gửi)\b[^\n]*\n|```)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    static const Wording offer("else|more|further|other|another|help|assist", "nữa|gì thêm|thêm gì|khác");
    static const Wording closing(
        "(?:let me know|tell me|just ask|ask me) if|if (?:there|you (?:need|have|want))|feel free|hesitate",
        "đừng ngại|nếu (?:bạn|anh|chị)? ?(?:cần|muốn|có)|cần gì|cứ (?:nói|gọi|hỏi|bảo)");
    constexpr int shortText = 50;
    Saying said(answer);
    if (said.text.count(' ') >= shortText || answer.contains(text)) return Stance::shows;
    bool isFirst = true;
    for (const auto& written : sentencesOf(withoutWordsOf(request, said.text))) {
        auto sentence = withoutOpening({written, said.language});
        if (sentence.text.isEmpty()) continue;
        if (sentence.text.trimmed().endsWith('?')) {
            if (!offer.isIn(sentence)) return Stance::asks;
            continue;
        }
        if (closing.isIn(sentence) && !(isFirst && instructs(sentence, true))) continue;
        if (givesItBack(sentence)) return Stance::instructs;
        if (tellsItWasDone(sentence, request)) {
            isFirst = false;
            continue;
        }
        if (denies(sentence, request, sawTools)
            || (sawTools && isFirst && tellsOfSomethingElse(sentence, request)))
            return Stance::denies;
        if (instructs(sentence, isFirst)) return Stance::instructs;
        isFirst = false;
    }
    return Stance::claims;
}

// ---- What the assistant says that it did

QString ownWords(QString answer) {
    static const QRegularExpression quoted(
        R"(["“„][^"“”„\n]+["”]|\n(?:Dear|Hi|Hello|Chào|Kính gửi|Thân gửi|Gửi) [^\n]{1,60}\n[\s\S]*|```[\s\S]*)");
    return answer.replace(quoted, "x");
}

std::vector<Order> toldOf(const QString& answer, WordsWanted words) {
    static const QString adverbs =
        "(?:(?:just|already|also|now|successfully|then|gone ahead and|went ahead and) )*";
    static const QRegularExpression own(R"((?:^|[.!?,;:–—] ?|\b(?:and|but) )(?:i|we)(?:'ve| have)? )"
                                        + adverbs + R"((\w+)\b([^.!?,;:]*))");
    // "Changed it", "Deleted the file."
    static const QRegularExpression withoutSubject(
        R"((?:^|[.!?] ?)(\w+)( (?:it|them|that|the|your|all)\b[^.!?,;:]*))");
    static const QRegularExpression further(R"(\band )" + adverbs + R"((\w+)\b([^.!?,;:]*))");
    static const QRegularExpression vietnamese(
        R"((?:^|[.!?] ?|(?:[,;:–—] ?|\b(?:và|rồi) )(?=(?:mình|tôi|em|tớ)\b))(?:(?:mình|tôi|em|tớ) )?(?:cũng )?(?:đã|vừa) (\w[^.!?,;:]*))"
        R"(|(?:^|[.!?,;:–—] ?)(?:mình|tôi|em|tớ) (\w[^.!?,;:]*?) (?:rồi|xong)(?: (?:nhé|nha|ạ|nè|đó))*(?=[.!?,;:]|$))",
        QRegularExpression::UseUnicodePropertiesOption);
    // Only a tool keeps such a promise.
    static const QRegularExpression promise(
        R"(\b(?:i'll|i will|i'm going to) ((?:wake|remind)\b[^.!?]*)|\bsẽ ((?:nhắc|đánh thức|gọi (?:bạn|anh|chị|em) dậy)[^.!?]*))",
        QRegularExpression::UseUnicodePropertiesOption);
    // "I've ordered the words alphabetically", "I opened my eyes": in a text, or in a story.
    static const Wording inText(
        R"(sentences?|paragraphs?|words?|lines?|(?<!shopping )lists?|the text|story|poem|essay|answer|tone|parts?|gaps?|verb|names|greeting|commas|notes into|points?|ideas?)"
        R"(|itinerary|plan|units|numbers|letters|style|steps|in order|schedule for you|questions?|joke|day for|best for|my (?:eyes|mouth|heart)|(?:the )?door|(?:to|out of) the window)",
        "câu|đoạn|từ|giọng|dòng|câu trả lời|mắt|miệng|tiếng việt|tiếng anh|danh sách|kilômét");
    static const Wording changingLanguage("(?:switch|change) to", "(?:chuyển|đổi) sang");

    static const Wording itself(
        "it|them|\\w+$|(?:the|your|this) (?:e-?mail|letter|message|draft|tweet|post|note|text)",
        "\\S+$|thư|email|tin nhắn|bài|nó");
    Saying said(ownWords(answer));
    std::vector<Order> told;
    auto add = [&](const QString& clause) {
        Saying part(clause.trimmed(), said.language);
        if (negation().isIn(part) || inText.isIn(part) || changingLanguage.begins(part)) return;
        auto order = Order::in(part);
        // Whether it went nobody knows yet.
        static const Wording pressing("(?:press|click|tap|hit) (?:the )?send", "(?:bấm|nhấn) (?:nút )?gửi");
        if (order && pressing.begins(part)) order->sends = false;
        if (order && (words == WordsWanted::none || (order->sends && itself.isIn(part))))
            told.push_back(*order);
    };
    // "I'll let you know when it arrives."
    static const Wording watching("(?:i'll|i will) (?:let you know|tell you|notify you|alert you) (?:.* "
                                  ")?(?:when|as soon as|once|if|every)",
                                  "(?:mình|tôi|em) (?:sẽ )?báo (?:ngay|liền|bạn|anh|chị) (?:.* )?khi");
    if (words == WordsWanted::none && watching.isIn(said)) {
        told.push_back({.name = {"theo dõi và báo lại", "watching for it"},
                        .doneBy = {Deed::later, Deed::alarm, Deed::reminder, Deed::event}});
    }
    auto addPast = [&](const QRegularExpressionMatch& match) {
        for (const auto& verb : basesOf(match.captured(1))) add(verb + match.captured(2));
    };
    for (auto found = own.globalMatch(said.text); found.hasNext();) {
        auto match = found.next();
        addPast(match);
        for (auto more = further.globalMatch(match.captured(2)); more.hasNext();) addPast(more.next());
    }
    for (auto found = withoutSubject.globalMatch(said.text); found.hasNext();) addPast(found.next());
    for (const auto* pattern : {&vietnamese, &promise}) {
        for (auto found = pattern->globalMatch(said.text); found.hasNext();) {
            auto match = found.next();
            add(match.captured(match.lastCapturedIndex()));
        }
    }
    return told;
}

bool saysItLooked(const QString& answer) {
    static const Wording looked(
        R"((?:i|we)(?:'ve| have)? (?:just |already )?(?:checked|read|searched|looked (?:at|through|in|over|into)|went through|gone through|scanned))"
        R"( (?:your |the |all )*(?:screen|calendar|inbox|e-?mails?|mail|messages|alarms|reminders|files?|folders?|web|internet|tools|page|news|weather|schedule|downloads|desktop|contacts))",
        R"(đã (?:kiểm tra|xem|đọc|tìm trong) (?:các |hết |qua )?(?:lịch|màn hình|hộp thư|email|thư|tin nhắn|báo thức|lời nhắc|công cụ|tệp|file|thư mục|máy))");
    auto match = looked.find(Saying(ownWords(answer)));
    return match.hasMatch();
}

bool saysItIsOpen(const QString& answer) {
    static const Wording open("open|opened|opening|launched|running|started|up", "mở|khởi động|chạy");
    return open.isIn(Saying(answer));
}

bool saysSomethingChanged(const QString& answer, const Order& order) {
    static const Wording finished(
        R"((?:(?:it's|it is|that's|you're|you are) )?(?:all )?(?:done|all set|all done|set|finished|ready|complete|completed|taken care of|sorted|handled))"
        R"(|there you go|here you go|will do|consider it done)",
        "(?:đã )?(?:xong|hoàn tất|hoàn thành)");
    static const Wording beginning(
        R"((?:the|your|this|these|all|both|my) [\w' ]+ (?:is|are|has|have|will) \w+|(?!need|indeed)\w+ed(?! by)|(?:\w+ ){1,3}(?:set|sent|\w+ed)(?= (?:for|to)\b|[:.!]|$)|(?:i|i've|we|we've) \w+ed|\w+ing(?! \w+ (?:takes|costs|needs|requires|means|is)))",
        "đang");
    static const Wording changed(
        R"((?:has|have|\w+'s|\w+'ve) (?:\w+ly |now |just |already )?been \w+|(?:is|are|\w+'s) (?:up|open|on|off|running|gone)|(?:was|were) \w+ed(?! by)|now|on (?:its|their|your|the) way|live|(?:\w+'ll|will) (?!need|have to)\w+|(?:you have|you've) \w+ed)",
        "đã|vừa|rồi|xong|sẽ|bắt đầu|thành công");
    Saying said(answer);
    for (const auto& written : sentencesOf(said.text)) {
        auto sentence = withoutOpening({written, said.language});
        if (finished.begins(sentence) || beginning.begins(sentence) || changed.isIn(sentence)) return true;
        for (const auto& word : Text::words(sentence.text)) {
            if (basesOf(word).contains(order.unknownVerb)) return true;
            // "Được gia hạn".
            if (Text::hasWords(sentence.text, "được " + order.unknownVerb)) return true;
        }
    }
    return false;
}

} // namespace orvane::AnswerReading
