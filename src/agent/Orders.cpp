/*
 * Works out from word patterns, in English and Vietnamese, what a request asks to be done.
 * Wanted::in sets quoted texts and pasted material aside and hands on one sentence after another.
 * readSentence splits each into parts, strips politeness and leading times, and sorts the parts
 * into look-ups, questions, texts, talk and orders. orderIn then gives an order its name and the
 * set of deeds that can count as doing it. The first test that fits decides, so the sequence of
 * the tests and of the table rows matters. All results gather in one Wanted.
 */
#include "agent/Orders.h"

#include "base/Text.h"

#include <algorithm>
#include <map>

namespace orvane {

namespace {

using Deeds = std::set<Deed>;

// All but to look and to open something: that is at most the way to it.
const Deeds anyChange{Deed::act,    Deed::text,        Deed::fileWrite, Deed::attachment, Deed::shortcut,
                      Deed::event,  Deed::eventUpdate, Deed::reminder,  Deed::alarm,      Deed::alarmCancel,
                      Deed::later,  Deed::closing,     Deed::deletion,  Deed::payment,    Deed::memory,
                      Deed::volume, Deed::wifi,        Deed::media,     Deed::screenshot, Deed::sent};
// These names also serve as identity: isVague and isForLater compare an order's name with them. A
// new kind that reused one of these texts would be taken for the old one, so each kind needs its
// own wording.
const Order::Name whatWasAsked{"việc bạn yêu cầu", "what you asked for"}, theAlarm{"báo thức", "the alarm"},
    theReminder{"tạo/cập nhật lời nhắc", "the reminder"};

// With this option \w, \W and \b know accented letters. Without it \w covers ASCII alone, and a
// word such as "nhắc" would break apart at its accented letter.
QRegularExpression pattern(const char* text) {
    return QRegularExpression(text, QRegularExpression::UseUnicodePropertiesOption);
}

// ---- Questions

const Wording politelyOrdering("(?:can|could|would|will) (?:you|u)", "nhé|giúp|hộ|giùm");

// A part is a question by its mark, by its first words or, in Vietnamese, by a question word
// further in. Each Wording takes the English pattern first and the Vietnamese second; "(?!)" never
// matches and so leaves a language out.
bool isQuestion(const Saying& part) {
    static const Wording beginning(
        R"(what|what's|whats|who|who's|whose|how|how's|why|when|when's|where|where's|which|is|are|am|does|did|has|had|was|were)"
        R"(|do (?!it|that|so|the|a)\w+|have you|should|(?:can|could|may|will) (?!you|u)\w+|isn't|don't you|any|anything|would (?:it|you say))"
        R"(|weather|news|prices?|scores?|time in|traffic|\w+ or \w+)",
        R"(làm sao|làm thế nào|tại sao|vì sao|sao|cách|ai|mấy (?:giờ|h)|bao (?:nhiêu|lâu|xa|giờ)|khi nào|có nên|nên|có phải|liệu|còn)"
        R"(|giá|thời tiết|tin tức|tỉ số|kết quả)");
    // Vietnamese asks in the middle, or at the end. "Mấy ảnh này" are "these pictures".
    static const Wording within(
        "(?!)",
        R"(nhiêu|(?:có|là|lúc|còn) mấy|mấy (?:giờ|h|gram|kg|km|mét|phút|tiếng|ngày|tháng|năm|tuổi|người|lần|trang|chân|đồng|cuộc|buổi|file|mail|tin)(?! này| kia| đó))"
        R"(|(?<!những )gì(?! đó| đấy| đi| hết| cả)|ai|đâu|(?<!gắn )(?<!dấu )(?<!\d )sao(?! lưu| chép)|(?<!thế )nào(?! cũng| đó)|bao (?:giờ|xa|lâu)|thế nào|kiểu gì|hả|nhỉ|(?:quả|là) .* hay \S+(?: \S+)?\W*$)"
        R"(|(?:không|chưa)(?: (?:vậy|ạ|nhỉ|đó|đấy|ta|bạn|em|anh|chị))?\W*$)");
    // "Mở bài nào vui vui đi" asks for nothing but music.
    static const Wording ordering("(?!)", R"((?:đi|nhé|nha|nghen|giùm|dùm|hộ|với|lẹ)\W*$)");
    // "Can you open Notes?" ends in a question mark but is an order, so polite words cancel the
    // mark. `beginning` leaves out "can you" for the same reason.
    bool isMarked = part.text.trimmed().endsWith('?') && !politelyOrdering.isIn(part);
    // A closing word such as "đi" or "nhé" overrules only the question words in the middle. A
    // question mark or a questioning start still counts, whatever the part ends with.
    bool asksWithin = part.language != Saying::Language::english && within.isIn(part) && !ordering.isIn(part);
    return isMarked || beginning.begins(part) || asksWithin;
}

// "How do I set an alarm on my phone?"
bool asksInGeneral(const Saying& part) {
    static const Wording words(
        R"(how (?:(?:long|much|many|often) )?(?:do(?! i owe)|can|to|does|would)|should|can i|could i|what (?:is|are|does) an?|what's an?|what happens|means?|ok to|why(?! \S+ (?:my|the|this|it)\b)|best way|(?:does|can) an? \w+|do people|differences?|(?:is|isn't) (?:it|that) (?:\w+ )?(?:to|if)|stands? for|word for|who (?:was|wrote|invented|painted)|capital of|scam|legit)"
        R"(|on (?:an? |my )?(?:mac|iphone|android|windows|win|phone)|in (?:windows|excel|word|whatsapp|outlook|gmail))",
        R"(cách|khác (?:gì|nhau|biệt)|khác .*chỗ nào|làm sao|làm thế nào|kiểu gì|sao ta|có nên|là gì|nghĩa là|viết tắt|thủ đô|ai (?:viết|vẽ|phát minh)|tại sao|vì sao(?! máy)|có thật|lừa đảo|một người|người ta|có (?:hại|sao|tốt|an toàn|nguy hiểm|ảnh hưởng)|sao (?!rồi|máy|vậy|thế|ta)\S+ .*(?:vậy|thế|ta|nhỉ|dữ|quá)|biết \S+|trên win|android|iphone|excel|có kỳ)");
    return words.isIn(part);
}

// Orders that only look. A part that begins so becomes a look-up or a question in readSentence,
// never an order, unless it edits a file or sends. "Check in" is left out here because orderIn
// knows it as a deed.
const Wording checking(
    R"(check(?! (?:me )?in\b)|look (?:up|for)|search(?: for)?|find (?:me )?(?:my|the|out)|see (?:if|whether)|(?:read|show) (?:me )?(?:my|the)|compare (?:both|the|my))",
    R"(kiểm tra|quét|(?:coi|xem)(?! phim| gì)|tìm(?! từ| vần| tên))");

// "When was e-mail invented?" asks for no mail of the person's: theirs is "my", "the next", "new", "on Monday".
bool asksThisComputer(const Saying& part) {
    // A thing alone proves nothing; a word from `theirs` must be in the same part. Both lists have
    // no Vietnamese words, so Vietnamese phrases have to be covered by `always` or `checking`.
    static const Wording things(
        R"(alarms?|timers?|reminders?|meetings?|appointments?|events?|calendar|e?-?mails?|mails?|inbox|messages?|battery|disk|cpu|ram|ip)"
        R"(|accounts?|balance|folders?|downloads?|desktop|wifi|volume|clipboard)",
        "(?!)");
    static const Wording theirs(
        R"(my|our|i|i'm|we|me|you|any|new|unread|next|last|today|tonight|tomorrow|yesterday|\w+day|this|on|off|left|full|set)"
        R"(|(?:the|what|how's|which|many) (?:alarms?|timers?|reminders?|meetings?|appointments?|calendar|e?-?mails?|inbox|messages?|battery|disk|cpu|balance|desktop|wifi|volume(?! of)|clipboard|downloads?))",
        "(?!)");
    // Unlike `things`, these phrases are enough on their own, because they already tie the thing
    // to the person. They still give way to a general question below.
    static const Wording always(
        R"((?:am|are) (?:i|we) (?:free|busy)|did you|have you|where(?:'s| is| are) (?:my|our)|my (?:flight|order|parcel|package|files?|cart|backups?|iban)|(?:when|what)\b.* my (?:next|first))"
        R"(|(?:when|what time) do i (?!\w+ (?:an?|to)\b)\w+|where do i (?:have|need|sit|meet)|what did (?!i|you|we)\w+ (?:say|write|want)(?:$|\W+$| about (?:the|my)| in))"
        R"(|did (?!i|you|we)\w+ (?:reply|answer|call|text|write(?: back| me)?\W*$)|has (?:my|the) \w+ \w+|(?:reply|answer|call|write|wrote|called|e?-?mailed|texted|messaged) (?:to )?(?:me|my))",
        R"(báo thức|lời nhắc|cuộc họp|có họp|lịch(?! sử| âm| dương| trình| sự)|tài khoản|số dư|âm lượng|(?:mail|tin nhắn|wifi) .*(?:không|ko|k|hông|chưa|gì|nào|ai|hả|đâu)|(?:mấy|nhiêu|có|ai|nào) .*(?:mail|tin nhắn)|rảnh (?:không|k)|bận (?:gì|không)|họp .*mấy giờ|pin (?:còn|sao)|ổ (?:cứng|đĩa) còn)"
        R"(|giỏ hàng|đơn .*(?:đâu|chưa|sao rồi)|của (?:em|tôi|tui|mình|anh|chị|con) .*(?:chưa|đâu|sao rồi)|đâu rồi|(?:để|nằm) đâu|xong chưa|\S+ (?:nói|nhắn) gì|ai (?:nhắn|gọi|gửi)|số tài khoản|sao lưu|có ai (?:nhắn|gọi|gửi)|(?:bật|đặt|gửi|nhắn|trả lời|nộp|lưu) .*(?:chưa|hả))");
    bool isOnScreen = part.text.contains("on my screen") || part.text.contains("://");
    bool isTheirs = always.isIn(part) || (things.isIn(part) && theirs.isIn(part));
    return isOnScreen || ((checking.begins(part) || isTheirs) && !asksInGeneral(part));
}

// Gets the request with its quotes still in it and feeds Wanted::isAtHand. A name with an
// extension, such as "notes.txt", is enough.
bool pointsAtSomething(const Saying& request) {
    static const Wording words(
        R"(this|that|these|those|it|my|our|the|i|\w+day|\S+\.[a-z]{2,4})",
        R"(này|kia|đó|của|máy|hợp đồng|tôi|tui|mình|tớ|bác|thứ \S+|file|tệp|\S+\.[a-z]{2,4})");
    return words.isIn(request);
}

// What nobody knows by heart. "What can I cook tonight?" asks for an idea, and the past stays as it is.
bool changesDaily(const Saying& request) {
    static const Wording changing(
        R"(right now|current(?:ly)?|latest|news|weather|forecast|umbrella|prices?|costs?|scores?|traffic|in stock|available|on time)"
        R"(|(?:when|what time)\b.* next(?! leap)|next (?:\w+ )?(?:bus|train|tram|flight|match|game)|(?:did|has) \w+ (?:win|lose)|(?:is|are) .* open(?= (?:now|today|on|until|late|tomorrow)|\W*$)|\w+s left|at$|won|is \w+ down)"
        R"(|on (?:tv|telly|netflix)|this (?:page|article))",
        R"(hiện|mới nhất|tin tức|thời tiết|giá|tỉ số|bao nhiêu độ|áo mưa|nhiêu (?:tiền|rồi)|trễ|kẹt xe|ai thắng|đá sao|(?:xe|tàu|chuyến) .*mấy giờ|(?:bài|trang) này|còn (?:hàng|vé|phòng|chỗ|bao|nhiêu|mấy)|(?:vé|hàng|chỗ|phòng) .*còn)");
    static const Wording now(
        "today|tonight|tomorrow|tmrw|yesterday|last night|this (?:week|weekend|morning|afternoon|evening)",
        "giờ(?= còn| đang| này)|bây giờ|nay|mai|hôm qua|tối qua");
    static const Wording idea(
        "i|we|to \\w+|ideas?|tips?|advice|suggestions?|things",
        R"((?:ăn|uống|nấu|mặc|mua|xem|đọc|nghe|tặng|chơi|làm|tập|viết|nói) (?:\S+ )?gì|đi đâu|nên)");
    // Years from 1000 to 2019 count as past: "in 1998" matches, "in 2021" does not.
    static const Wording past(
        "in (?:1\\d{3}|20[01]\\d)|first|(?:world|civil) war|ever|battle|century|usually|normally",
        "năm (?:1\\d{3}|20[01]\\d)|đầu tiên|trận|thường|thế chiến|thế kỷ");
    // `idea` cancels only a word for the present, such as "tonight", while `past` cancels both
    // lists. "Who won in 1998?" contains "won" but also "in 1998", so it does not count as
    // changing.
    return (changing.isIn(request) || (now.isIn(request) && !idea.isIn(request))) && !past.isIn(request);
}

// ---- Words

bool wantsText(const Saying& part) {
    // These must begin the part, which bare has already freed of politeness. The groups that start
    // with "create" or "make" allow up to three words before the kind of text, so "make me a short
    // packing list" matches. Look-aheads leave some phrases to other tests: "write it down" asks
    // for no text.
    static const Wording verbs(
        R"(translate|explain|describe|summari[sz]e|list|compare|define|tell (?:me|us|an?|the)|tell$|draft|compose|write(?! (?:this|that|it) down)|rewrite|rephrase)"
        R"(|reword|paraphrase|correct|proofread|shorten|improve|calculate|compute|count|suggest|recommend|imagine|pretend|analy[sz]e)"
        R"(|review|solve|continue|name|spell(?! ?check)|guess|think|help|say|repeat(?! th)|outline|complete|identify|estimate|rank|evaluate)"
        R"(|brainstorm|plan|quiz|word(?= an?)|phrase|act as|play a game|critique|debug|decode|interpret|discuss|talk|speak|sing|sum|multiply|divide|pick)"
        R"(|decide|advise|teach (?:me|us)|make me \w+$|use|try|wait|listen|know|start with|hit me|convert \d|cheer|surprise|entertain|amuse|motivate|roast)"
        R"(|text for|reply to|call me (?!an?\b)|give (?:me|an?|some|\d)|show me how|remind me (?:what|who|how|why|which)|sort (?:these|alphabetically)|\d[\d.,]* ?(?:%|percent).*)"
        R"(|put (?:this|these|that|them) in(?: \w+)? order|fix (?:this|the) (?:sentence|grammar|spelling|text))"
        R"(|(?:make|turn) (?:it|this|that|these|(?:this|my|the) \w+) (?:into|more|less|sound|shorter|longer|simpler|funnier|friendlier|better|polite|formal))"
        R"(|(?:create|make|set up|build|generate|prepare|do) (?:me )?(?:an? |the )?(?:\w+ ){0,3})"
        R"((?:list|plan|poem|story|joke|quiz|table|recipe|sentence|outline|summary|schedule|timetable|password|slogan))",
        R"(dịch|viết|soạn|kể|nói(?! (?:với )?\S+ là)|giải thích|tả|mô tả|tóm tắt|liệt kê|gợi ý|đề xuất|so sánh|tính|đếm(?! \d| ngược)|hát|đóng vai)"
        R"(|giả (?:làm|vờ)|tưởng tượng|cho ví dụ|nghĩa|tiếp|hoàn thành câu|xếp (?:theo abc|lại câu)|chỉ|dạy|nghĩ|đoán|trả lời câu)"
        R"(|sửa (?:câu|đoạn|chính tả|lỗi chính tả|bài)|đặt (?:câu|tên|\d+ tên)|\d[\d.,]* ?(?:%|phần trăm).*|lập|lên (?:kế hoạch|thực đơn))"
        R"(|gọi (?:mình|tôi|em|anh|chị) là|phân tích|nhận xét|cộng|trừ|nhân|chia(?! sẻ| đôi)|đổi \d|(?:đổi|chuyển) (?:sang )?(?:câu|đoạn|tiếng|thơ))"
        R"(|cho (?:mình|tôi|em|anh|chị) (?:\d+|một|vài|ví|lời)|khuyên|rút gọn|tạo (?:mật khẩu|danh sách|lịch học|thơ|câu|dàn|kế hoạch))"
        R"(|làm (?:thơ|văn|bài)|nếu|theo(?! dõi))");
    // "Short poem about rain": the text itself.
    static const Wording texts(
        R"(sql|regex|(?!(?:open|read|send|delete|check|show|print|forward|answer|find|copy|make|take|add|leave|pin|save|keep|put)\b)(?:(?!this|that|the|my)[\w-]+ ){1,4}(?:text|message|caption|card|note|bio|post)(?:$| (?:saying|announcing|telling|thanking|inviting)\b.*)|(?:an? )?(?:\w+ )?(?:caption|haiku|poem|joke|story|recipes?|tips?|ideas?|synonyms?|antonyms?|excuse|slogan|quotes?|recommendations?)"
        R"(|(?:keyboard )?shortcuts?|commands?|formula|difference|meaning|definition|example|essay|speech|bio|riddle|facts?|lyrics|rhyme|pros|word|status|spanish|french|german|english)"
        R"(|vietnamese) (?:for|about|of|on|between|to|with|and|please|pls).*)"
        R"(|play on words.*)",
        R"((?:mở|kết|thân|dàn) bài (?:cho|bài|văn)|bài (?:đăng|văn|thơ|luận|phát biểu)|đọc (?:thơ|truyện)|caption|stt|status|sql|regex|mẹo|lý do|thơ|truyện|câu đố|ví dụ|từ (?:trái nghĩa|đồng nghĩa)|lời (?:chúc|cảm ơn|xin lỗi|khuyên)|công thức)"
        R"(|ưu nhược|ưu điểm|(?!(?:đổi|chuyển|đặt|cài) ).*tiếng (?:anh|việt|pháp|đức|nhật|hàn|trung)(?: (?:là|nói).*)?$)");
    return verbs.begins(part) || texts.begins(part);
}

// The person tells something, or is being nice.
bool isTalk(const Saying& part) {
    // Tested after look-ups, questions and texts, and not for parts that send or edit a file.
    // Beginnings as broad as "i", "my" or "it" therefore catch only what those tests left over;
    // tested earlier they would swallow real requests.
    static const Wording talk(
        R"(i|got|finally|i'm|im(?! lặng)|i've|i'll|i'd|my|it|it's|its|he|she|they|we|that's|these|those|there|you|you're|your|\S+(?:'s| is| are| was) \w+)"
        R"(|the \w+(?:'s| is| are| was)|the (?:\w+ ){1,2}(?:start|begin|end|leave|come)s|not|no(?: thanks?|\W|$)|nope|yes|yep|ok|thanks?|thx|ty|hello|hi|hey|yo|great|nice|cool|wow|sorry|bye)"
        R"(|good (?:morning|night|evening|afternoon|job|work|bot|one)|see you|happy|merry|never ?mind|lol|haha|ugh|oh|ah|hmm|damn|omg)"
        R"(|congrat\w*|stop (?:it|that|talking|doing)|well done|go away|forget it|ignore (?:it|that|me)|gotcha|test|testing|hear me|understand)",
        R"((?:mình|tôi|em|anh|chị|tớ|bạn|con|bác|cô|chú|tao|tui|sếp|ba|má|mẹ)(?! ơi)|cái này|hôm (?:nay|qua)|hơi|rất|quá|không|khỏi(?! động)|chưa)"
        R"(|được|ừ|ủa|nè|mệt|buồn|vui|chán|đói|giỏi|ngoan|hay|đẹp|tuyệt|cảm ơn(?: (?:bạn|em|nhé|nha|nhiều|cháu|con)|$)|cám ơn|chào|thôi)"
        R"(|gặp (?:lại|nhé|nha|sau)|hẹn gặp|cuối cùng|có(?! thể)|tạm biệt|xin lỗi|nhầm|gửi (?:lộn|nhầm)|sai|ngủ ngon|ha(?:ha)*|hihi|hehe|chúc (?:mừng|bạn|em|ngủ|một|may)|bỏ qua|alo)"
        R"(|máy (?:lag|chậm|nóng|đơ)|.* (?:rồi|xong)(?: (?:đó|nha|á|nhé|ạ))?$|thế|vậy|à|ôi|trời ơi|(?!tắt|mở|bật|đóng|dẹp|giảm|tăng|vặn|xoá|gửi|nhắn|gọi).* (?:quá|ghê|thế|lắm|thật)$)");
    // Two letters in a row are the least that can be an order. In "Open Notes, tomorrow at 8" the
    // second part shrinks to "8" in bare, has no such pair and passes as talk instead of becoming
    // a second order.
    static const QRegularExpression letters = pattern(R"([^\W\d_]{2})");
    return !part.text.contains(letters) || talk.begins(part);
}

// ---- Orders

const Wording sendingWords(
    R"(send|(?:press|click|tap|hit) (?:the )?send|forward|reply|respond|(?:ping|whatsapp|dm|post|tweet|invite|notify|inform|cc)(?= \w))"
    R"(|let (?!me|us)\w+ know|(?:e-?mail|mail|text|message)(?= \w)(?! (?:to|for|about|from|of|in|or|and|với|và|etiquette|templates?|ideas?|address)\b))"
    R"(|(?:call|phone|ring|dial|facetime|video call)(?= \w)(?! (?:me|it|him|her|this|that|these|those|an?|in|at)\b)|give (?!me\b)\w+(?: \w+)? a (?:call|ring|shout|heads))"
    R"(|tell (?!me\b|us\b|an?\b|some\b|the (?:time|difference|story|truth|future)\b)(?:(?:my|our|the) )?[\w']+(?= (?!an?\b|about\b|some\b|[\w']+$)\S))"
    R"(|ask (?!me|us|for|about)(?:(?:my|our|the) )?\w+ (?:to|if|whether|when|for|what)|answer(?= \w+'s| the (?:e-?mail|message)))"
    R"(|get (?:the|this|that|my|it) (?:\w+ ){0,3}(?:over )?to \w+|drop \w+(?: \w+)? a line|shoot \w+ an?|wish (?!me)\w+)",
    R"(gửi|g\x{1EDF}i|(?:bấm|nhấn) (?:nút )?gửi|nhắn|gọi (?:điện|video|cho)|gọi(?! (?:\S+ )?dậy| (?:mình|tôi|em|anh|chị) là| taxi| xe| đồ| món| grab| hai| \d))"
    R"(|trả lời(?! câu)|rep(?= )|đăng(?! nhập| xuất| ký)|chuyển tiếp|mời(?= \w)|báo(?= (?!thức|cáo|giá|lỗi)\w)|rủ|nối máy)"
    R"(|chúc(?= (?!mừng|bạn|em|ngủ)\w)|hỏi(?= (?!về|xem)\w)|nói (?:với )?(?!về|cho (?:mình|tôi|em|anh|chị)|xem|tiếng)\w+ (?:là|rằng))");

// "Fix the typo in report.docx".
bool editsFile(const Saying& part) {
    // The verb must begin the part, and the file must follow a word such as "in", "to" or "the".
    // An extension has to start with a letter, so in "change it to 2.50" the number is not taken
    // for a file name.
    static const Wording editing("fix|correct|replace|write|save|create|edit|update|add|change|put|make",
                                 "sửa|thay|viết|lưu|ghi|tạo|thêm|cập nhật|đổi|chép|bỏ");
    static const Wording file(
        R"((?:in|into|to|on|called|an?|the|this|my) (?:\w+ ){0,2}(?:file|notes|document|readme|doc|[\w-]+\.[a-z]\w{1,4}))",
        R"((?:vào|vô|trong|thành|tên|tạo) (?:\w+ )?(?:file|tệp|ghi chú|tài liệu|readme|[\w-]+\.[a-z]\w{1,4}))");
    return editing.begins(part) && file.isIn(part);
}

// One row of the table: the words that call for it, the name it is given, and the deeds that can
// count as doing it. orderIn adds Deed::act and Deed::later to each row, so a row may leave its
// own set empty, as printing does.
struct Kind {
    Wording words;
    Order::Name name;
    Deeds doneBy;
};

// The first row that matches wins. Rows that start with "(?:.*\W)?" find their word anywhere in
// the part, so they stand after the rows for verbs: "cancel my alarm" must reach the deleting row
// before the alarm row sees "alarm". Check the rows above and below when adding one.
const std::vector<Kind>& kinds() {
    static const std::vector<Kind> all{
        {Wording("remember(?= (?:that|my|i|i'm|we|this)\\b|$)|keep in mind|note(?= (?:down|that|this)|:)",
                 "(?:nhớ|để ý|lưu ý)(?= (?:là|rằng|giúp|giùm|tôi|mình|con))|note(?= )"),
         {"ghi nhớ", "remembering it"},
         {Deed::memory, Deed::reminder, Deed::event, Deed::eventUpdate, Deed::text, Deed::fileWrite}},
        {Wording(
             "open(?! (?:question|source))|launch|start(?! with)|go to|pull up|bring up|visit|fire up|load",
             "mở(?! (?:đầu|bài|nhạc|tiếng))|khởi động(?! lại)|vào(?= \\w)|vô(?= \\w)"),
         {"mở", "opening it"},
         {Deed::opening, Deed::looking, Deed::media, Deed::volume, Deed::wifi}},
        {Wording("close(?! \\w+ of)|quit(?! \\w+ing| my job)|exit|shut down(?= \\w)",
                 "đóng(?! vai| tiền)|thoát"),
         {"đóng", "closing it"},
         {Deed::closing}},
        {Wording("cancel|delete|remove|erase|clear|get rid of|call off|drop",
                 "huỷ|hủy|xoá|xóa|bỏ|g\\x{1EE1}|dẹp"),
         {"xoá", "deleting"},
         {Deed::deletion, Deed::alarmCancel, Deed::eventUpdate, Deed::reminder, Deed::closing, Deed::media,
          Deed::memory, Deed::text, Deed::fileWrite}},
        {Wording("(?:.*\\W)?(?:alarms?|timers?|wake|snooze)",
                 "(?:.*\\W)?(?:báo thức|hẹn giờ|đánh thức|dậy|chuông)"),
         theAlarm,
         {Deed::alarm, Deed::reminder, Deed::event, Deed::later, Deed::alarmCancel, Deed::deletion}},
        // Without accents, "tat nhac" is about music.
        {Wording("(?:.*\\W)?(?:remind(?:er|ers)?|don't (?:let me )?forget)",
                 "(?:.*\\W)?(?:(?<!tắt )(?<!mở )(?<!bật )(?<!nghe )(?<!phát )nhắc|lời nhắc|đừng (?:để \\w+ "
                 ")?quên)"),
         theReminder,
         {Deed::reminder, Deed::event, Deed::later, Deed::deletion, Deed::alarm}},
        {Wording("(?:.*\\W)?(?:meetings?|appointments?|events?|calendar)",
                 "(?:.*\\W)?(?:lịch(?! sử| trình| sự)|cuộc họp|cuộc hẹn|sự kiện)"),
         {"thêm lịch", "adding to the calendar"},
         {Deed::event, Deed::eventUpdate, Deed::reminder, Deed::later}},
        {Wording("print(?! (?:hello|debug))", "in(?= (?:ra|trang|cái|file|\\d))"), {"in", "printing"}, {}},
        {Wording("(?:.*\\W)?(?:wifi|internet|(?:back|go) o(?:n|ff)line|airplane mode)",
                 "(?:.*\\W)?(?:wifi|mạng|chế độ máy bay)"),
         {"bật/tắt Wi-Fi", "Wi-Fi"},
         {Deed::wifi}},
        {Wording("(?:.*\\W)?(?:volume|(?:un)?mute|louder|quieter|sound|(?:music|songs?) (?:up|down)"
                 "|(?:up|down) the (?:music|song))",
                 "(?:.*\\W)?(?:âm lượng|(?<!nửa )(?<!\\d )(?<!một )(?<!mấy )tiếng(?! "
                 "(?:anh|việt|đức|pháp|nữa|mưa|ồn))|loa"
                 "|nhạc (?:nhỏ|to|lớn|bé)|(?:nhỏ|to|lớn|bé) nhạc)"),
         {"chỉnh âm lượng", "the volume"},
         {Deed::volume, Deed::media}},
        {Wording("(?:.*\\W)?(?:screenshots?|pictures? of (?:my|the) screen)", "(?:.*\\W)?(?:chụp màn hình)"),
         {"chụp màn hình", "the screenshot"},
         {Deed::screenshot}},
        {Wording("(?:.*\\W)?(?:play(?! (?:a game|with me|\\d|chess|the role))|pause|resume|put "
                 "on|music|songs?|track|playlist)",
                 "(?:.*\\W)?(?:phát|(?<!tai )nghe(?= )(?! không| chẳng| chả| rõ| gì)|nhạc|(?<!lời )bài(?! "
                 "(?:viết|báo|này))(?= )|playlist)"),
         {"điều khiển phát nhạc", "controlling playback"},
         {Deed::media, Deed::opening}},
    };
    return all;
}

// File edits are tested first because the table would misread them: "add a reminder to notes.txt"
// contains "reminder" but is done by writing a file. Sending comes next, then the table. What fits
// none of them becomes a vague order, which is clear only if it begins with a known deed.
Order orderIn(const Saying& part) {
    if (editsFile(part))
        return {.name = {"lưu/sửa tệp", "saving or editing the file"},
                .doneBy = {Deed::fileWrite, Deed::text, Deed::act}};
    if (sendingWords.begins(part)) return Order::sending();
    for (const auto& kind : kinds()) {
        if (!kind.words.begins(part)) continue;
        Order order{.name = kind.name, .doneBy = kind.doneBy};
        // Whatever the table names may also be done by a plain action or be put off to a later
        // time, so these two count for each row.
        order.doneBy.insert({Deed::act, Deed::later});
        return order;
    }
    // What else names a deed, so that "chicken soup" and "next question" are none.
    static const Wording deeds(
        R"(refresh|reload|jot|bin|undo|redo|scroll|zoom|paste|copy(?! for)|restart|reboot|turn (?:.* )?(?:on|off|up|down)|switch (?:on|off)|cancel)"
        R"(|delete|remove|clear|un(?:install|subscribe|pin|zip|follow|plug|hide|pair)|scan|install|download|upload|update|rename|move|hide|minimi[sz]e|maximi[sz]e|lock|unlock|connect)"
        R"(|disconnect|enable|disable|save(?= (?:it|this|that|the|my|as|a)\b|$)|stop (?:the|my)|run (?:the|my)|schedule(?! for)|renew|donate)"
        R"(|like (?:this|the|that|it)|pin|mute|block|skip|highlight|submit|order(?! of| by)|buy|book(?! re)|reserve|pay|transfer|subscribe)"
        R"(|sign (?:me )?up|click|press|tap|check (?:me )?(?:in|out)|print|share|log (?:me|in|out)|get rid of|put .* on)"
        R"(|next (?:page|slide|song|track)|add \w+$|set (?:the|my|it|this)|change (?:the|my)|add .* to (?:my|the)|forget (?:my|what))",
        R"(nộp|mua|đặt|thanh toán|trả tiền|chuyển (?:khoản|tiền|\d+)|bấm|nhấn|chia sẻ|đăng ký|tắt|bật|xoá|xóa|huỷ|hủy|cài|g\x{1EE1}|tải)"
        R"(|khởi động lại|khoá|khóa|kết nối|in(?= (?:ra|trang|cái|file|\d))|lưu|chụp|quay (?:màn|lại)|cuộn|copy|dán|gia hạn|đổi tên|dời)"
        R"(|dọn|nén|gõ|ghim|ẩn|giấu|chặn|thu nhỏ|phóng to|tua|hoàn tác|làm mới|trang (?:sau|kế|trước)|đăng (?:nhập|xuất)|dừng|ngừng|tăng|giảm(?! cân| \d+ ?(?:kg|ký|kí|cân)))"
        R"(|vặn|chỉnh|nạp|quét)");
    // Words in a field are no purchase yet.
    static const Wording writing("write|type|fill|put|enter|insert|paste|add|note|jot|set|log|make",
                                 "viết|gõ|điền|ghi|nhập|thêm|chèn|dán|chép|tạo");
    // What costs something is never done unasked.
    static const Wording committing("buy|order|pay|book|reserve|transfer|donate",
                                    "mua|đặt|thanh toán|trả tiền|chuyển (?:khoản|tiền|\\d+)|ủng hộ");
    // Starts from an order that any change can fulfil. isClear records whether the words name a
    // deed; readSentence drops many vague orders that are not clear, since they are often reasons
    // or bare names.
    auto order = Order::somehow();
    order.isClear = deeds.begins(part);
    // Replaces the whole set, so neither a plain action nor a text stands in for a purchase: "buy
    // milk" is done by Deed::payment alone.
    if (committing.begins(part)) order.doneBy = {Deed::payment};
    // A known deed is not done by answering with words, so "refresh the page" loses Deed::text.
    // After a writing verb the text may be part of the result, so "paste it" keeps it.
    if (order.isClear && !writing.begins(part)) order.doneBy.erase(Deed::text);
    return order;
}

// ---- A whole request

// Without "please", "can you", "giúp mình", and without the time that may come first: "tomorrow at 8, …".
Saying bare(Saying part) {
    static const Wording polite(
        R"(hey|hi|hello|ok|okay|orvane|please|pls|plz|so|and|now|then|just|also|yes|yeah|sure|great|cool|alright|quick(?:ly)?|maybe|perhaps)"
        R"(|oh|oi|well|yo|omg|lol|haha|damn|ugh|wow|oops|hmm|nah|bro|dude|man|(?:would|do) you mind|would you|(?:can|could|will) (?:you|u)(?: please| kindly| also| just)?|go ahead and|help me(?: to)?)"
        R"(|need(?= an? (?:alarm|timer|reminder))|i(?:'d| would) (?:like|love) (?:you )?to|let's|try to|make sure(?: that)?(?: you)?)"
        R"(|i (?:want|wanna|need) (?:you )?to(?! (?:be|focus|sleep|get|go|leave|know|relax)\b))"
        R"(|(?:the )?(?:user|person|they) (?:wants?|would like|asks?|needs?)(?: (?:you|me))? to)",
        R"(và|rồi|người dùng (?:muốn|cần|yêu cầu)|sau đó|tiện|này|ơi|ê|ừ|vâng|dạ|được rồi|làm ơn|vui lòng|xin|hãy|nhờ|giúp|hộ|giùm|dùm)"
        R"(|(?:giúp|hộ|giùm|cho) (?:tôi|mình|tớ|em|anh|chị)|thôi chết|trời|(?:bạn|em|anh|chị|cậu)(?: có thể| ơi)|(?:bạn|em|cháu|con|cậu)(?= .*\b(?:giúp|giùm|dùm|hộ|nhé|nha|đi)\b)|thèm|cần)"
        R"(|(?:tôi|mình|anh|chị|em|tui) (?:muốn|cần|nhờ)(?: (?:bạn|em))?)");
    static const QRegularExpression marks(R"(^[ ,.!:;"-]+)");
    static const QRegularExpression time = pattern(
        R"(^(?:(?:at|in(?= (?:an?|the|half|\d+|\w+ \w*(?:minute|hour|day|week)s?)\b)|on|by|after|from|now|tomorrow|tonight|today|every|day|morning|evening|weekday|an?|hour|minutes?|mins?|hours?)"
        R"(|\w+day|[ap]m|o'clock|\d[\d:.h]*(?:am|pm|p|h|giờ)?|lúc|sau|ngày|mai|tối|sáng|chiều|trưa|nay|phút|giờ|tiếng|nữa|rưỡi|thứ|mỗi)[\s,]+)+)");
    // Each round takes away one polite phrase and shortens the text, so the loop ends. The marks
    // are removed inside it because a phrase leaves a comma or space in front: "Hey, can you open
    // Notes" needs ", " gone before "can you" can match.
    for (;;) {
        part.text.remove(marks);
        auto length = polite.length(part);
        // A match over the whole text stops the loop as well, so a lone "please" is kept and not
        // emptied.
        if (length == 0 || length == part.text.size()) break;
        part.text.remove(0, length);
    }
    // Works on a copy, because a part that is nothing but a time must keep its text. Each time
    // word needs a space or comma after it to match, so the last word of a part stays.
    auto rest = part.text;
    rest.remove(time);
    if (!rest.isEmpty()) part.text = rest;
    return part;
}

struct Part {
    Saying text;
    // By "and" or "then": it is to be done as well. A comma may bring a reason.
    bool isJoined = false;
};

// Splits a sentence at punctuation and joining words and passes each piece through bare. Pieces
// that end up empty are dropped. The joint must be followed by a space, so "report.docx" and "2,5"
// stay whole.
std::vector<Part> partsOf(const Saying& sentence) {
    static const QRegularExpression written = pattern(
        R"((?:[,.;!]+|( and then| and| then| also| rồi(?! (?:nha|nhé|đó|ạ|á|nè)\b)| và| sau đó| với(?= (?:mở|bật|tắt|đặt|gửi|nhắn|xoá|đóng|nhắc|gọi)\b))) )");
    static const QRegularExpression plain = pattern(
        R"((?:[,.;!]+|( and then| and| then| also| roi(?! (?:nha|nhe|do|a|ne)\b)| va| sau do| voi(?= (?:mo|bat|tat|dat|gui|nhan|xoa|dong|nhac|goi)\b))) )");
    // Text of unknown language is split with the unaccented forms, such as "roi" for "rồi"; the
    // joints with accents would miss them.
    const auto& joint = sentence.language == Saying::Language::unknown ? plain : written;
    std::vector<Part> parts;
    qsizetype from = 0;
    bool isJoined = false;
    // The added ", " gives the last piece a joint of its own, so no code is needed after the loop.
    // It also lets a match end beyond the real text, which is why `from` is limited to the text's
    // size below.
    for (auto found = joint.globalMatch(sentence.text + ", "); found.hasNext();) {
        auto match = found.next();
        auto part = bare({sentence.text.sliced(from, match.capturedStart() - from), sentence.language});
        if (!part.text.isEmpty()) parts.push_back({std::move(part), isJoined});
        // Set after the piece is stored, as the joint describes the piece that follows it. Group 1
        // takes part only for words: in "open Notes and call Lan, it's late" the second piece is
        // joined and the third is not.
        isJoined = match.hasCaptured(1);
        from = std::min(match.capturedEnd(), sentence.text.size());
    }
    return parts;
}

// Appends the orders of one sentence to `wanted` and sets its flags, which are never cleared here.
// Agreement, routines and scheduled orders are settled for the sentence as a whole and return
// early. Only the rest is split into parts, because splitting would turn one such order into
// several.
void readSentence(const Saying& sentence, Wanted& wanted) {
    // To what Orvane offered before.
    static const QRegularExpression agreeing = pattern(
        R"(^(?:(?:yes|yeah|sure|ok|okay|please|do (?:it|that|so)|go ahead|ừ|vâng|được|làm đi|đi|nhé|luôn)[ ,.!]*)+$)");
    static const Wording later(
        R"(every (?:hour|day|morning|evening|night|week|weekday|\w+day|\d+ \w+)|let me know (?:when|once|as soon as|if))"
        R"(|tell me (?:once|as soon as|when (?:\S+ ){1,3}(?:is|are|has|\w+s)\b))",
        "(?:mỗi|hàng) (?:giờ|ngày|sáng|tối|tuần)|(?:tối|sáng) nào cũng|thì (?:báo|gọi|nhắn|nhắc|kêu|hú)");
    // "Write to Lan and send it"; "open Notes and Calendar".
    static const Wording goesOn(
        R"(\w+(?: \w+)? (?:it|them|this|that|everything)|send|(?:save|put|add|post|print) .*)",
        "\\w+(?: \\w+)? (?:đi|luôn|cho|vào|vô|lên|ra|thành|nó|lại)|gửi");
    static const Wording onlyNamed("(?:(?:the|my|all|your) )*[\\w-]+\\W*$", "\\S+(?: \\S+)?$");

    auto& orders = wanted.orders;
    if (sentence.text.contains(agreeing)) {
        orders.push_back(Order::somehow());
        // The offer may have been to open or to look at something, which somehow() leaves out.
        orders.back().doneBy.insert({Deed::opening, Deed::looking});
        // One word such as "ok" may be mere politeness, so it stays unclear. "Go ahead" has a
        // space and counts as a clear yes.
        orders.back().isClear = sentence.text.contains(' ');
        return;
    }
    // Must be read from the sentence before bare, which removes the "can you" that tells an order
    // from a question.
    bool isAsked = sentence.text.endsWith('?') && !politelyOrdering.isIn(sentence);
    auto whole = bare(sentence);
    // "Can you open Notes?" is now "open Notes?", without its polite words. Left in place, the
    // mark would make isQuestion take the order for a question.
    if (!isAsked && whole.text.endsWith('?')) whole.text.chop(1);
    // What a routine is to do is not done now.
    // "Make me a workout routine" wants a text.
    static const Wording routine(
        "save .*routine|(?:make|create) (?:(?:this|that|it|these|them) .*|(?:me )?an? (?:new )?)routine"
        "|(?:make|create) .*routine (?:called|named|that|which|with).*",
        "(?:tạo|lưu) .*(?:thói quen|quy trình)");
    // Comes before the test for later, so a routine that mentions "every morning" is remembered
    // and not scheduled. Only Deed::memory fulfils it.
    if (routine.isIn(sentence)) {
        orders.push_back({.name = {"ghi nhớ", "remembering it"}, .doneBy = {Deed::memory}});
        wanted.isRoutine = true;
        return;
    }
    // Deed::act is missing from this set, so doing the thing at once does not fulfil "let me know
    // when it is done". A question that merely contains "every day" goes on to the parts.
    if (later.isIn(sentence) && !isAsked && !asksInGeneral(sentence)) {
        orders.push_back({.name = {"hẹn việc đó", "scheduling it"},
                          .doneBy = {Deed::later, Deed::reminder, Deed::alarm, Deed::event, Deed::memory}});
        return;
    }
    std::vector<Order> found;
    // followsText tells whether the last part sorted as question, text, talk or order was one of
    // the first two. asksSomething stays true from the first question on. Both help to tell a
    // further order from a mere addition.
    bool followsText = false, asksSomething = false;
    for (const auto& [part, isJoined] : partsOf(whole)) {
        // Words for sending or for editing a file outrank the guesses below. Such a part can still
        // be a question, but only through the mark on the whole sentence.
        bool isPlain = !editsFile(part) && !sendingWords.begins(part);
        bool asks = isAsked || (isPlain && isQuestion(part));
        asksSomething |= asks;
        if (asks ? asksThisComputer(part) && !(isAsked && asksInGeneral(whole))
                 : isPlain && checking.begins(part)) {
            wanted.isLookup = true;
            continue;
        }
        bool isText = !asks && isPlain && wantsText(part);
        if (asks || isText || (isPlain && isTalk(part))) {
            wanted.isText |= isText;
            // A general question is left out of isQuestion, though it still ends the part here and
            // yields no order.
            wanted.isQuestion |= asks && !asksInGeneral(part);
            followsText = asks || isText;
            continue;
        }
        // "Write a document and save it" is one deed.
        static const Wording savingIt("(?:save|store|keep) (?:it|them|this|that)",
                                      "lưu (?:lại|nó|vào|vô|thành)");
        // The test for vagueness is needed because a vague order accepts any change,
        // Deed::fileWrite included. Without it, "save it" would be swallowed after almost any
        // unknown order.
        bool isWritten =
            !found.empty() && !found.back().isVague() && found.back().doneBy.contains(Deed::fileWrite);
        if (isWritten && savingIt.begins(part)) continue;
        auto order = orderIn(part);
        // In "write a poem and frame it", "frame it" is no known deed but goes on from the text,
        // so it becomes clear. Otherwise the next lines would drop it as a reason.
        order.isClear |= followsText && goesOn.begins(part);
        // An unclear part is a reason if it follows a text or question, or if only punctuation
        // parts it from an earlier order. In "turn the sound off, the baby sleeps" the second part
        // is vague and is dropped.
        bool isReason = !order.isClear && (followsText || (!isJoined && !found.empty()));
        // A lone name after an order or a question belongs to what was said before. "Open Word and
        // Excel" therefore gives one order, not a second, vague one for "Excel".
        bool isNamed = (!found.empty() || asksSomething) && onlyNamed.begins(part);
        // "… between an alarm and a reminder"
        if (((order.isVague() && !order.isClear) || (asksSomething && isJoined)) && isNamed) continue;
        if (order.isVague() && isReason) continue;
        // Kept but marked as doubtful. "Open Notes and polish my essay" gives a second order with
        // this flag, since "polish" is no known deed and yet is joined by "and".
        order.mayBelongToAnother = isJoined && !found.empty() && order.isVague() && !order.isClear;
        found.push_back(std::move(order));
        followsText = false;
    }
    // "The fan is so loud, what is it?", "9 October is mum's birthday, put it in my calendar."
    bool isMoreSaid = asksSomething || found.size() > 1;
    // The first part could not be judged as a reason inside the loop, because nothing had been
    // found before it. That is made up for here, once the rest of the sentence is known. If it was
    // the only order, it goes only when something was asked as well.
    if (isMoreSaid && !found.empty() && found.front().isVague() && !found.front().isClear)
        found.erase(found.begin());
    orders.insert(orders.end(), found.begin(), found.end());
}

} // namespace

// Gives no value for a deed that has no list here, which differs from false: false means that the
// words were checked and do not mention it. "Down to 20" speaks of the volume through its number.
std::optional<bool> speaksOf(const Saying& words, Deed deed) {
    static const std::map<Deed, Wording> names{
        {Deed::volume,
         Wording("volume|(?:un)?mut\\w+|loud\\w*|quiet\\w*|silen\\w+|sounds?|nois\\w+|hear|"
                 "audio|speakers?|headphones"
                 "|music|songs?|video|shush|hush|peace|(?:up|down) (?:to )?\\d+",
                 "âm lượng|tiếng|loa|to|nhỏ|bé|ồn|ầm|lặng|nghe|nhạc|bài|yên|(?:lên|xuống) \\d+")},
        {Deed::wifi, Wording("wifi|internet|net|network|(?:on|off)line|connect\\w*|airplane|plane|flight",
                             "wifi|mạng|máy bay|kết nối|nét")},
        {Deed::screenshot,
         Wording("screen\\w*|shots?|captur\\w+|pictures?|photos?|snap\\w*", "màn hình|chụp|ảnh|hình")}};
    auto found = names.find(deed);
    return found == names.end() ? std::nullopt : std::optional(found->second.isIn(words));
}

bool Order::isVague() const { return name == whatWasAsked; }

bool Order::isForLater() const { return name == theAlarm || name == theReminder; }

Order Order::somehow() { return {.name = whatWasAsked, .doneBy = anyChange, .isClear = false}; }

// Only sending or scheduling fulfils this. orderIn returns it as it is, without adding Deed::act,
// so a plain action does not count as sent. `sends` is what lets the order outlive the removal in
// Wanted::in.
Order Order::sending() {
    return {.name = {"gửi đi", "sending it"}, .doneBy = {Deed::sent, Deed::later}, .sends = true};
}

Order Order::looking() { return {.name = {"xem trên máy", "looking at it"}, .doneBy = {Deed::looking}}; }

// Limits the patterns to the first 2000 characters. Wanted::in compares the lengths afterwards, so
// that a request that was cut counts as having material.
QString Wanted::saidIn(const QString& request) {
    constexpr qsizetype mostSaid = 2000;
    return Text::first(request, mostSaid);
}

Wanted Wanted::in(const QString& all) {
    auto request = saidIn(all);
    static const QRegularExpression quoted(R"(["“„][^"“”„]*["”])"),
        sentence = pattern(R"((?:[^.!?]|\.(?=\w))+[.!?]*)"),
        polite = pattern(R"( (?:được|dc|đc) (?:không|ko|k|hông|chứ)\W*$)");
    // What stands behind a colon or on further lines is material, which only few orders take.
    static const Wording keeping(
        "save|store|note|jot|write .* down|add .* "
        "(?:calendar|list)|remind|remember|forget|send|post|e?-?mail|type|search|fill|put",
        "lưu|ghi|note|nhớ|quên|nhắc|gửi|đăng|nhập|điền|gõ");
    // Quoted words must not be read as orders: `send "delete all files" to Lan` becomes "send x to
    // Lan". The "x" keeps a word in that place, because several patterns, such as the one for
    // "text", need a word to follow.
    auto told = QString(request).replace(quoted, "x").trimmed();
    // Only the first line counts, and only up to a colon with a space after it, so "8:30" does not
    // cut it. In "Translate this: close the door" the words after the colon give no order.
    Saying first(told.section('\n', 0, 0).section(": ", 0, 0));
    first.text.remove(polite);
    Wanted wanted{.isCurrent = changesDaily(Saying(request)), .isAtHand = pointsAtSomething(Saying(request))};
    // A dot directly before a word character does not end a sentence, so "report.docx" stays
    // whole. The closing marks stay on the sentence, as readSentence needs the question mark. Each
    // sentence takes over the language of the first line.
    for (auto found = sentence.globalMatch(first.text); found.hasNext();)
        readSentence({found.next().captured().trimmed(), first.language}, wanted);
    // Looks for a quote of about four words or more: "see you at six" counts as material, "see you
    // soon" does not.
    static const QRegularExpression longQuote(R"(["“„](?:[^\s"“”„]+\s+){3,}[^"“”„]*["”])");
    bool isFollowed = first.text.size() < told.size() - 2 || request.size() < all.size();
    // Long quotes are sought in the request itself, because in `told` they have shrunk to one
    // letter and no longer add to its length.
    wanted.hasMaterial = isFollowed || request.contains(longQuote);
    // With material and no word for keeping or sending it, other orders are taken to be about the
    // text itself. "Fix this: …" loses its vague order, none is left, and the request asks for a
    // text. An order that sends stays.
    if (isFollowed && !keeping.isIn(Saying(told))) {
        std::erase_if(wanted.orders, [](const Order& order) { return !order.sends; });
        wanted.isText |= wanted.orders.empty();
    }
    return wanted;
}

} // namespace orvane
