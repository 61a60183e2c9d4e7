#include "agent/Orders.h"

#include <algorithm>

namespace orvane {

namespace {

using Deeds = std::set<Deed>;

// By any click, and by any tool that makes or changes something.
const Deeds anything{Deed::act,   Deed::text,     Deed::fileWrite,   Deed::attachment, Deed::shortcut,
                     Deed::event, Deed::reminder, Deed::eventUpdate, Deed::alarm,      Deed::alarmCancel,
                     Deed::later, Deed::closing,  Deed::deletion,    Deed::payment,    Deed::memory};
// What "it" can also be in "turn it up".
const Deeds ofTheComputer{Deed::volume, Deed::wifi, Deed::media, Deed::screenshot};

const Order::Name whatWasAsked{"việc bạn yêu cầu", "what you asked for"};

// ---- Verbs

// Behind a verb that is as often a noun: "order the shirt", not "order of the planets".
const QString object =
    R"((?= (?:the|this|that|these|those|it|them|all|my|your|me|us|our|an?|some|every|everything|him|her|two|x|\d+)\b|$))";

const Wording sending(
    R"(send|(?:press|click|tap|hit) (?:the )?send|forward|reply|respond|ping(?= \w)|(?:post|tweet|invite|notify|inform)(?= \w)|let (?!me|us)\w+ know)"
    R"(|(?:e-?mail|mail|text|message)(?= \w)(?! (?:to|for|about|from|of|in|etiquette|templates?|ideas?|address)\b))"
    R"(|(?:call|phone|ring|dial)(?= \w)(?! (?:me|it|him|her|this|that)\b)|give \w+(?: \w+)? a (?:call|ring|shout))"
    R"(|tell (?!me\b|us\b|an?\b|some\b|the (?:time|difference|story|truth|future)\b)(?:(?:my|our|the) )?[\w']+(?= (?!an?\b|about\b|some\b|[\w']+$)\S))"
    R"(|ask (?!me|us|for|about)(?:(?:my|our|the) )?\w+ (?:to|if|whether|when|for|what)|answer(?= \w+'s| the (?:e-?mail|message)))"
    R"(|get (?:the|this|that|my|it) (?:\w+ ){0,3}(?:over )?to \w+|drop \w+(?: \w+)? a line)",
    R"(gửi|gởi|(?:bấm|nhấn) (?:nút )?gửi|nhắn|gọi(?! (?:mình|tôi|em|anh|chị) (?:là|dậy)| taxi| xe| đồ| món)|trả lời(?! câu))"
    R"(|đăng(?! nhập| xuất| ký)|chuyển tiếp|mời(?= \w)|báo(?= (?!thức|cáo|giá|lỗi)\w)|alo|rủ|nhờ)");

const Wording
    removing("cancel|delete|remove|clear|erase|get rid of|call off|turn off|switch off|stop|disable|dismiss",
             "huỷ|hủy|xoá|xóa|bỏ|tắt|gỡ");
const Wording opening("open(?! (?:question|source))|launch|start(?! with)|go to|pull up|bring up|visit",
                      "mở(?! (?:đầu|bài (?:văn|viết|nói|luận)))|khởi động|vào(?= \\w)");
const Wording closing("close(?! \\w+ of)|quit|exit", "đóng(?! vai)|thoát");
const Wording playing(
    R"(play(?! (?:a game|the role|\w+ with me))|pause|resume|skip|next|previous|put on|stop the music)",
    "phát|nghe|tạm dừng|bài (?:tiếp|trước)|dừng|cho nghe|mở (?:nhạc|bài|playlist)");
const Wording remembering("remember(?= (?:that|my|i|i'm|we|this)\\b|$)|keep in mind",
                          "(?:nhớ|để ý|lưu ý)(?= (?:là|rằng|giúp|giùm))");

// What else only a tool can do, or a click.
const Wording acting(
    QString(
        R"(set(?! (?:\w+ ?=|theory|of))|wake|remind(?! me (?:what|who|how|why|which)\b)|don't (?:let me )?forget|turn(?! (?:this|that|it|these|the \w+) into))"
        R"(|switch|mute|unmute|dim|take a (?:screenshot|picture|photo|note)|screenshot|capture)"
        R"(|add(?! \d)|put(?! (?:this|that|it|these) in(?:to)? \w+$)|schedule(?! for)|reschedule|move|postpone|push|rename|copy)"
        R"(|duplicate|zip|(?:sort|organi[sz]e) (?:my|your|the)|clean up|back up|create|make(?! (?:it|this|that|me) )|share|accept|decline|pay|transfer)"
        R"(|wire|buy|place (?:the|an|your|my) order|reserve|(?:get|call|order) me (?:an?|the|some|two|three|\d+) (?!sentence|example|joke|idea|list|summary|word|reason|tip)\w+|renew|rsvp|vote|(?:un)?lock|restart|reboot|shut|sleep|log)"
        R"(|sign|(?:dis)?connect|pair|enable|activate|change|(?:un)?install|update|upgrade|download|upload|click|press|tap|fill|submit)"
        R"(|scroll|select|check (?:me )?in|check out|(?:un)?subscribe|do it|undo|go back|enter|paste|insert|archive|attach|increase|decrease)"
        R"(|lower|raise|empty|edit|hang up|throw away|order(?= (?!of|by|in|from|number|status|history)\w+)|(?:save|book|print|type|star|unstar|mark|block|record))")
        + object
        + R"(|convert(?= .*\b(?:pdf|docx?|word|excel|csv|mp3|jpe?g|png|file)\b)|(?:note|jot|write) (?:\w+ ){0,6}down)",
    R"(đặt(?! (?:\d+ )?(?:câu|tên))|đừng (?:để \w+ )?quên|gọi (?:taxi|xe|đồ ăn|món)|đánh thức|nhắc|hẹn|bật|chuyển(?! (?:câu|đoạn|sang (?:tiếng|thơ)))|chụp)"
    R"(|quay (?:màn|video)|ghi âm|ghi vào|thêm|dời|đổi(?! \d)|dọn|chép|sao chép|sao lưu|nén|lưu|tạo(?! (?:câu|thơ|dàn))|chia sẻ)"
    R"(|thanh toán|trả tiền|mua|khoá|khóa|kết nối|ngắt|cài|cập nhật|tải|bấm|nhấn|ấn|gõ|điền|nộp|cuộn|đánh dấu|gắn|chặn|đính kèm|tăng|giảm)"
    R"(|in(?= (?:\w*[à-ỹ]\w*|trang|ra|file|tệp|tài|cái|bản|giúp|hộ|cho|hai|ảnh|hợp|\d+ bản))|vặn|chỉnh|cho (?:nhỏ|to|máy)|làm đi|đăng (?:ký|xuất|nhập))");
// Words in a field are no purchase yet.
const Wording committing(
    R"(submit|order|buy|book|reserve|pay|transfer|wire|subscribe|sign (?:me )?up|click|press|tap|check (?:me )?(?:in|out)|print|share)",
    R"(nộp|mua|đặt|thanh toán|trả tiền|chuyển (?:khoản|tiền|\d)|bấm|nhấn|in|chia sẻ|đăng ký)");

// "Alarm at 6", "wifi off": a thing, and how it shall be.
const Wording wishing(
    R"((?:an? |my |the |some )?(?:alarm|timer|reminder|wi-?fi|bluetooth|dark mode|sound|volume|music|screen|lights?|brightness))"
    R"((?! clock| code)(?= (?:on|off|up|down|at|for|in|to|\d))|(?:more|less) (?:brightness|volume|light|sound|contrast)|louder|quieter)"
    R"(|full screen|new tab|make (?:it|this|that|everything|(?:the|this|my) (?:\w+ )?(?:screen|music|sound|window|text)))"
    R"( (?:a (?:bit|little) )?(?:louder|quieter|brighter|darker|dimmer|full ?screen|bigger))",
    R"(báo thức(?= \w)|(?:wifi|nhạc|đèn|âm lượng|độ sáng)(?= (?:lên|xuống|to|nhỏ|\d)))");

// ---- Things for which there are tools

struct Thing {
    Wording words;
    Order::Name name;
    Deeds doneBy;
    Deeds removedBy;
};

const std::vector<Thing>& things() {
    static const std::vector<Thing> all{
        {Wording("alarms?|timers?|wake", "báo thức|hẹn giờ|đánh thức|dậy"),
         {"báo thức", "the alarm"},
         {Deed::alarm, Deed::reminder, Deed::event, Deed::later},
         {Deed::alarmCancel, Deed::deletion}},
        {Wording("remind(?:er|ers)?|don't (?:let me )?forget", "nhắc|lời nhắc|đừng (?:để \\w+ )?quên"),
         {"tạo/cập nhật lời nhắc", "the reminder"},
         {Deed::reminder, Deed::alarm, Deed::event, Deed::later},
         {Deed::deletion, Deed::alarmCancel, Deed::reminder}},
        {Wording("(?:move|reschedule|postpone|push|change|update) .*(?:meetings?|appointments?|events?)",
                 "(?:dời|đổi|chuyển|cập nhật) .*(?:lịch|cuộc họp|cuộc hẹn|sự kiện)"),
         {"dời/cập nhật lịch", "updating the calendar"},
         {Deed::eventUpdate, Deed::event},
         {Deed::deletion}},
        {Wording("meetings?|appointments?|events?|calendar", "lịch|cuộc họp|cuộc hẹn|sự kiện"),
         {"thêm lịch", "adding to the calendar"},
         {Deed::event, Deed::eventUpdate, Deed::reminder, Deed::later},
         {Deed::deletion}},
        {Wording("wi-?fi"), {"bật/tắt Wi-Fi", "Wi-Fi"}, {Deed::wifi}, {Deed::wifi}},
        {Wording("volume|(?:un)?mute|louder|quieter|sound", "âm lượng|tiếng|loa"),
         {"chỉnh âm lượng", "the volume"},
         {Deed::volume, Deed::media},
         {Deed::volume, Deed::media}},
        {Wording("screenshots?|pictures? of (?:my|the) screen", "chụp màn hình"),
         {"chụp màn hình", "the screenshot"},
         {Deed::screenshot},
         {Deed::deletion}},
    };
    return all;
}

// "Fix the typo in report.docx".
bool editsFile(const Saying& part) {
    static const Wording editing("fix|correct|replace|write|save|create|edit|update|add",
                                 "sửa|thay|viết|lưu|ghi|tạo|thêm|cập nhật");
    static const Wording place(
        R"((?:in|into|to|called|an?) (?:\w+ ){0,2}(?:file|notes|document|[\w-]+\.[a-z]\w{1,4}))",
        R"((?:vào|trong|thành|tên|tạo) (?:\w+ )?(?:file|tệp|ghi chú|tài liệu|[\w-]+\.[a-z]\w{1,4}))");
    return editing.begins(part) && place.isIn(part);
}

// ---- Verbs that nobody listed

// These only speak, ask or tell how things are.
bool isNoOrder(const Saying& part) {
    static const Wording speaking(
        R"(translate|explain|describe|summari[sz]e|list|compare|define|tell|give me|show|find|search|look|check|read|write|draft)"
        R"(|compose|rewrite|rephrase|reword|paraphrase|correct|proofread|shorten|improve|calculate|compute|convert|count|suggest)"
        R"(|recommend|imagine|pretend|analy[sz]e|review|solve|continue|name|spell|guess|think|help|say|repeat(?! th)|outline|complete)"
        R"(|identify|estimate|rate|rank|evaluate|brainstorm|plan|teach|quiz|act as|play a game|put (?:this|these|that|them) in(?: \w+)? order)"
        R"(|make (?:it|this|that)|turn (?:this|that|it|these|the \w+) into|call me|critique|debug|decode|interpret|discuss|talk|speak)"
        R"(|sing|sum|multiply|divide|choose|pick|decide|advise|use|try|forget it|wait|listen|see|know|have|get|start with|hit me)"
        R"(|cheer|surprise|entertain|amuse)",
        R"(dịch|viết|soạn|kể|nói|giải thích|tả|mô tả|tóm tắt|liệt kê|gợi ý|đề xuất|sửa|so sánh|tính|đếm|hát|đóng vai|tưởng tượng|tìm)"
        R"(|tra|xem|kiểm tra|đọc|chỉ|dạy|nghĩ|đoán|trả lời câu|đặt (?:câu|tên)|lập|lên (?:kế hoạch|thực đơn)|gọi (?:mình|tôi|em|anh|chị) là)"
        R"(|cảm ơn|cám ơn|chào|thôi|tạm biệt|phân tích|nhận xét|cộng|trừ|nhân|chia|đổi|chuyển|cho (?:mình|tôi|em|anh|chị)|chọn|khuyên)"
        R"(|hỏi|nghe|có|là|nếu|vì|theo(?! dõi))");
    static const Wording noVerb(
        R"(i|i'm|im|i've|i'll|my|it|it's|its|he|she|they|we|the|this|that|these|those|there|you|you're|your|an?|another|some|any|more|less)"
        R"(|not|no|yes|ok|thanks?|hello|hi|hey|good|great|nice|cool|wow|sorry|bye|happy|never ?mind|in|on|at|of|for|from|with|about|to|by)"
        R"(|and|or|but|if|when|because|as|like(?= (?:an?|i|you|we|what|how|when|in|so)\b)|what|who|how|why|where|which|is|are|am|was|were|do (?:you|i|we|they|people)|does|did|has|have)"
        R"(|had|should|may|can|could|will|would|stop|\d+)",
        R"(mình|tôi|em|anh|chị|tớ|bạn|cái|con|chiếc|những|các|này|kia|đó|hôm|hơi|rất|quá|không|chưa|được|ừ|mệt|buồn|vui|ai|sao|tại|làm sao)"
        R"(|thế|vậy|à|một|hai|ba)");
    return speaking.begins(part) || noVerb.begins(part);
}

// Whatever is to become of it.
std::optional<Order> ofThing(const Saying& part) {
    for (const auto& thing : things()) {
        if (!thing.words.isIn(part)) continue;
        Order order{.name = thing.name, .doneBy = thing.doneBy};
        order.doneBy.insert(thing.removedBy.begin(), thing.removedBy.end());
        order.doneBy.insert(Deed::act);
        return order;
    }
    return {};
}

std::optional<Order> withUnknownVerb(const Saying& part) {
    static const Wording object(
        R"([@#\w'-]+ (?:the|this|that|these|those|all|my|it|them|an?|our|every|everything|him|her|up|down|off|on|out|back|with|\d+)"
        R"(|[\w'-]+ (?:to|from|into|at|for|on|in|with|off) .*)|[\w'-]+ [@#]?\w+$)",
        R"(\S+ .*(?:này|kia|đó|lại|đi|giúp|hộ|giùm|nhé|lên|xuống|ra|vào|cho|luôn)|\S+ \S+ \S+)");
    // "Tiền nhà bao nhiêu trong file này": Vietnamese asks in the middle.
    static const Wording asking("(?!)", "nhiêu|mấy|gì|ai|đâu|sao|nào|bao giờ");
    bool isQuestion = part.language == Saying::Language::vietnamese && asking.isIn(part);
    if (isNoOrder(part) || isQuestion || !object.begins(part)) return {};
    // "Kill the wifi": what else could that mean?
    if (auto order = ofThing(part)) return order;
    return Order::somehow(part.text.section(' ', 0, 0));
}

} // namespace

Order Order::somehow(const QString& unknownVerb) {
    Order order{.name = whatWasAsked, .doneBy = anything, .unknownVerb = unknownVerb};
    order.doneBy.insert(ofTheComputer.begin(), ofTheComputer.end());
    order.doneBy.insert(Deed::sent);
    return order;
}

bool Order::isVague() const { return name == whatWasAsked; }

std::optional<Order> Order::in(const Saying& part) {
    auto by = [](Name name, Deeds doneBy) {
        doneBy.insert(Deed::act);
        return Order{.name = name, .doneBy = std::move(doneBy)};
    };
    static const Name file{"lưu/sửa tệp", "saving or editing the file"};
    if (editsFile(part)) return by(file, {Deed::fileWrite, Deed::text});
    if (sending.begins(part)) {
        return Order{.name = {"gửi đi", "sending it"}, .doneBy = {Deed::sent, Deed::later}, .sends = true};
    }
    if (remembering.begins(part)) {
        return Order{.name = {"ghi nhớ", "remembering it"},
                     .doneBy = {Deed::memory, Deed::reminder, Deed::event, Deed::text}};
    }
    bool removes = removing.begins(part), plays = playing.begins(part), opens = opening.begins(part),
         closes = closing.begins(part);
    if (!removes && !plays && !opens && !closes && !acting.begins(part) && !wishing.begins(part)) return {};
    if (opens) {
        auto order = by({"mở", "opening it"}, {Deed::opening, Deed::looking, Deed::media, Deed::alarm});
        // "Mở loa", "mở wifi": it may also be to turn it on.
        if (auto thing = ofThing(part)) order.doneBy.merge(thing->doneBy);
        return order;
    }
    if (closes) return by({"đóng", "closing it"}, {Deed::closing});
    for (const auto& thing : things()) {
        if (thing.words.isIn(part)) return by(thing.name, removes ? thing.removedBy : thing.doneBy);
    }
    if (plays) return by({"điều khiển phát nhạc", "controlling playback"}, {Deed::media, Deed::opening});
    if (removes) return by({"xoá", "deleting"}, {Deed::deletion, Deed::closing, Deed::media});
    static const Wording it("it|that|this|up|down", "nó|lên|xuống|lại|bật");
    auto doneBy = anything;
    if (it.isIn(part)) doneBy.insert(ofTheComputer.begin(), ofTheComputer.end());
    if (committing.begins(part)) doneBy.erase(Deed::text);
    return by(whatWasAsked, doneBy);
}

// ---- A whole request

namespace {

// Without "please", "can you", "giúp mình".
Saying bare(Saying part) {
    static const Wording polite(
        R"(hey|hi|hello|ok|okay|orvane|please|pls|so|and|now|then|just|also|yes|yeah|sure|great|(?:would|do) you mind|would you)"
        R"(|(?:can|could|will) (?:you|u)(?: please| kindly)?|need(?= an? (?:alarm|timer|reminder))|i(?:'d| would) like (?:you )?to)"
        R"(|i (?:want|need) (?:you )?to|(?:the )?(?:user|person|they) (?:wants?|would like|asks?|needs?)(?: (?:you|me))? to|go ahead and|help me(?: to)?|let's|maybe|quickly|try to|make sure(?: that)?(?: you)?)",
        R"(và|rồi|người dùng (?:muốn|cần|yêu cầu)|sau đó|tiện|này|ơi|ê|ừ|vâng|được rồi|làm ơn|vui lòng|xin|hãy|nhờ|giúp|hộ|giùm|(?:giúp|hộ|giùm|cho) (?:tôi|mình|tớ|em|anh|chị))"
        R"(|(?:bạn|em|anh|chị|cậu)(?: có thể| ơi)?|(?:tôi|mình|anh|chị|em) (?:muốn|cần|nhờ)(?: (?:bạn|em))?)");
    static const QRegularExpression marks(R"(^[ ,.!:;"-]+)");
    for (;;) {
        part.text.remove(marks);
        auto length = polite.length(part);
        if (length == 0 || length == part.text.size()) return part;
        part.text.remove(0, length);
    }
}

// "Tomorrow at 8, …": what comes first of an order may be its time.
Saying withoutTime(Saying part) {
    static const QRegularExpression time(
        R"(^(?:(?:at|in(?= (?:an?|the|half|\d+|\w+ \w*(?:minute|hour|day|week)s?)\b)|on|by|after|from|now|tomorrow|tonight|today|every|day|morning|evening|weekday|an?|hour|minutes?|mins?|hours?|am|pm)"
        R"(|\w+day|\d[\d:.h]*(?:am|pm|p|h|giờ)?|lúc|sau|ngày|mai|tối|sáng|chiều|trưa|nay|phút|giờ|tiếng|nữa|rưỡi|thứ|mỗi)[\s,]+)+)",
        QRegularExpression::UseUnicodePropertiesOption);
    auto rest = part.text;
    rest.remove(time);
    return {rest.isEmpty() ? part.text : rest, part.language};
}

// "Every morning at 8 tell me the weather": to tell is an order when it is for later.
bool isForLater(const Saying& part) {
    static const Wording later(R"(every|in an?|in \d|at \d)",
                               R"(mỗi|lúc \d|\d+ ?(?:h|giờ|phút) (?:nữa|sáng|chiều|tối))");
    static const Wording telling("tell|check|show|read|remind|give|look", "nói|xem|kiểm tra|báo|đọc");
    static const Wording again("every (?:hour|day|morning|evening|night|week|\\w+day|\\d+ \\w+)",
                               "(?:mỗi|hàng) (?:giờ|ngày|sáng|tối|tuần)");
    return (later.begins(part) && telling.begins(withoutTime(part)))
           || (telling.begins(part) && again.isIn(part));
}

bool isQuestion(const Saying& sentence) {
    static const Wording asked("(?:can|could|would|will) (?:you|u)", "nhé|giúp|hộ");
    static const Wording ending(
        "(?!)",
        R"((?:gì|thế nào|ra sao|là ai|ở đâu|bao nhiêu|thì sao|chưa|phải không|đúng không|bao giờ|khi nào|mấy giờ|không)\W*$)");
    return (sentence.text.endsWith('?') && !asked.isIn(sentence)) || ending.isIn(sentence);
}

// "Write a poem", "make a list".
bool wantsText(const Saying& part) {
    static const Wording writing(
        R"(translate|rephrase|reword|rewrite|correct|proofread|write|draft|compose|shorten|improve|explain|summari[sz]e|say|tell me|imagine|pretend)"
        R"(|(?:create|make|set up|build|generate|prepare) (?:me )?(?:an? |the )?(?:\w+ ){0,3})"
        R"((?:list|plan|poem|story|joke|quiz|table|recipe|sentence|outline|summary|schedule|timetable|password|slogan))",
        R"(dịch|viết|soạn|kể|giải thích|tóm tắt|sửa (?:câu|đoạn|chính tả câu)|tạo (?:mật khẩu|danh sách|lịch học|thơ|câu|dàn|kế hoạch))");
    return writing.begins(part);
}

// "Would you mind closing Word?"
void useBaseVerb(Saying& part) {
    static const QRegularExpression minding(R"(^(?:would|do) you mind (\w{3,})ing\b)");
    auto match = minding.match(part.text);
    if (!match.hasMatch()) return;
    auto stem = match.captured(1), rest = part.text.sliced(match.capturedEnd());
    for (const auto& verb : {stem + "e", stem, stem.chopped(1)}) {
        part.text = verb + rest;
        if (Order::in(part)) return;
    }
}

void addOrders(Saying sentence, std::vector<Order>& orders) {
    static const Wording asking(
        R"(what|what's|how|why|when|who|where|which|is|are|do (?:you|i|we|they|people)|does|did|has|have|was|were|should|can i)",
        "làm sao|làm thế nào|tại sao|vì sao|cách");
    static const Wording goesOn(R"(\w+(?: \w+)? (?:it|them|this|that|everything|to|as)|send)",
                                "\\w+(?: \\w+)? (?:đi|luôn|cho|vào|thành|nó|lại)|gửi");
    static const QRegularExpression joint(R"((?:[,.;!]+| and then| and| then| also| rồi| và| sau đó) )");

    if (isQuestion(sentence)) return;
    // To what Orvane offered before.
    static const QRegularExpression agreeing(
        R"(^(?:(?:yes|yeah|sure|ok|okay|please|do (?:it|that|so)|go ahead|ừ|vâng|được|làm đi|đi|nhé|luôn)[ ,.!]*)+$)",
        QRegularExpression::UseUnicodePropertiesOption);
    if (sentence.text.contains(agreeing)) {
        auto order = Order::somehow("yes");
        order.doneBy.insert({Deed::opening, Deed::looking});
        orders.push_back(std::move(order));
        return;
    }
    useBaseVerb(sentence);
    auto whole = bare(std::move(sentence));
    if (isForLater(whole)) {
        orders.push_back({.name = {"hẹn việc đó", "scheduling it"},
                          .doneBy = {Deed::later, Deed::reminder, Deed::alarm, Deed::event}});
        return;
    }
    // "How is the weather, and turn off the lights."
    if (asking.begins(whole)) whole.text = whole.text.section(u',', 1);
    bool isText = false;
    for (const auto& text : withoutTime(whole).text.split(joint, Qt::SkipEmptyParts)) {
        auto part = withoutTime(bare({text, whole.language}));
        if (asking.begins(part)) continue;
        if (wantsText(part) && !editsFile(part)) {
            isText = true;
            continue;
        }
        auto order = Order::in(part);
        // "Turn off the alarm and the Wi-Fi."
        static const Wording onlyNamed("(?:(?:the|my|all|your) )*[\\w-]+$", "\\S+(?: \\S+)?$");
        bool goesOnOrder = !isText && !orders.empty() && !orders.back().sends;
        if (!order && goesOnOrder && onlyNamed.begins(part)) order = ofThing(part);
        if (!order && !isText) order = withUnknownVerb(part);
        // What follows "translate" or "write" is text, but for "and send it".
        if (order && (!isText || goesOn.begins(part))) orders.push_back(*order);
    }
}

} // namespace

std::vector<Order> Order::ofRequest(const QString& words) {
    static const QRegularExpression quoted(R"(["“„][^"“”„]*["”])"), sentence(R"((?:[^.!?]|\.(?=\w))+[.!?]*)");
    static const QRegularExpression polite(R"( (?:được|dc|đc) (?:không|ko|k|hông|chứ)\W*$)",
                                           QRegularExpression::UseUnicodePropertiesOption);
    auto told = QString(words).replace(quoted, "x").trimmed();
    // What stands behind a colon or on further lines is material.
    auto first = Saying(told.section('\n', 0, 0).section(": ", 0, 0));
    first.text.remove(polite);
    std::vector<Order> orders;
    for (auto found = sentence.globalMatch(first.text); found.hasNext();)
        addOrders({found.next().captured().trimmed(), first.language}, orders);
    bool hasMaterial = first.text.size() < told.size() - 2;
    // "Sort these: 3, 1, 2" asks for words.
    if (hasMaterial) std::erase_if(orders, [](const Order& order) { return !order.unknownVerb.isEmpty(); });
    // "Write to Lan: I am late, and send it."
    static const QRegularExpression behind(
        R"((?:\band|\bthen|\brồi|\bvà) ((?:(?:send|save|print|post|share|submit|mail|email) (?:it|them|this|that))"
        R"(|(?:gửi|lưu|in|đăng|nộp)(?= (?:đi|luôn|nó|cho|lại|vào|thành|lên|ra)\b))[^.!?]*))",
        QRegularExpression::UseUnicodePropertiesOption);
    if (hasMaterial) {
        Saying all(told);
        auto last = behind.match(all.text);
        auto order = last.hasMatch() ? in({last.captured(1), all.language}) : std::nullopt;
        bool isKnown = order && std::ranges::any_of(orders, [&](const Order& known) {
                           return known.name == order->name;
                       });
        if (order && !isKnown) orders.push_back(*order);
    }
    return orders;
}

WordsWanted wordsWanted(const QString& request) {
    static const Wording only(
        "translat\\w+|rephrase|reword|rewrite|paraphrase|correct|proofread|shorten|shorter|sentences?|poem|"
        "story"
        "|stories|joke|song|essay|example|diary|explain|describe|sort (?:these|this|them)"
        "|(?:what|how) (?:would|do|does) .*\\b(?:say|write|mean)|(?:in|to) "
        "(?:english|vietnamese|french|german)",
        "(?<!giao )dịch(?! vụ)|kể|câu(?! lạc| cá)|đoạn|thơ|truyện|chuyện cười|bài (?:văn|thơ|luận)|ví dụ"
        "|tiếng (?:anh|việt|pháp)");
    static const Wording written("write|draft|compose|text for|slogan|caption", "viết|soạn");
    Saying said(request);
    if (only.isIn(said)) return WordsWanted::only;
    if (written.isIn(said)) return WordsWanted::written;
    // "Sửa chính tả: …"
    bool hasMaterial = request.contains(": ") || request.trimmed().contains('\n');
    return hasMaterial && Order::ofRequest(request).empty() ? WordsWanted::only : WordsWanted::none;
}

bool asksWhatWasDone(const QString& request) {
    static const Wording past(
        R"((?:did|have|had|has) (?:you|orvane)|what (?:you|u) did|you (?:sent|did|set|made))",
        "(?:bạn|em|anh|chị|mày)\\b.*(?:chưa|đã|vừa)");
    return past.isIn(Saying(request));
}

} // namespace orvane
