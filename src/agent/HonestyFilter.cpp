#include "agent/HonestyFilter.h"

#include "base/Text.h"
#include "voice/SpokenText.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::HonestyFilter {

namespace {

using Words = std::vector<QString>;

// Folded, with apostrophes: "haven't" is one word.
Words wordsOf(const QString& text) {
    static const QRegularExpression separator(R"([^\p{L}\p{N}']+)",
                                              QRegularExpression::UseUnicodePropertiesOption);
    Words words;
    for (const auto& word : Text::fold(text).replace(u'’', u'\'').split(separator, Qt::SkipEmptyParts)) {
        words.push_back(word);
    }
    return words;
}

struct WordSet {
    std::set<QString> words;
    WordSet(std::initializer_list<const char*> list) {
        for (auto* word : list) words.insert(Text::fold(word));
    }
    bool has(const QString& word) const { return words.contains(word); }
};

const WordSet negations{"chưa",     "không",  "chẳng",   "not",    "never",  "unable", "cannot", "can't",
                        "couldn't", "didn't", "haven't", "hasn't", "wasn't", "won't",  "no",     "nothing"};
const WordSet hedges{"as", "if", "whether", "coi", "nếu", "sẽ", "để", "muốn", "will", "would", "want", "to"};
const WordSet hedgeFillers{"là",   "it", "nó",  "them", "be",  "được", "was",
                           "were", "is", "has", "have", "had", "been"};
const WordSet continuations{"và", "and", "rồi", "then"};

// What can stand between a verb and its subject.
const WordSet adverbs{"have", "has",          "had", "just", "already", "also",
                      "now",  "successfully", "đã",  "vừa",  "mới",     "cũng"};
const WordSet passives{"was", "were", "is", "are", "am", "be", "been", "it's", "that's", "được", "bị"};
const WordSet theAssistant{"i", "i've", "i'd", "we", "we've", "orvane", "tôi", "mình", "em"};
const WordSet others{"he",  "she", "they", "you", "who", "someone", "somebody", "everyone",
                     "bạn", "anh", "chị",  "họ",  "ai",  "cô",      "ông",      "bà"};
const WordSet messages{"email", "emails", "mail",       "message", "letter", "reply", "text",
                       "it",    "this",   "invitation", "file",    "photo",  "post",  "comment",
                       "thư",   "tin",    "nhắn",       "bài",     "tệp",    "nó"};
// Behind a verb without an object: "photos sent to Lan" says who got them, "Lan sent you photos" who sent them.
const WordSet noObjects{"to", "successfully", "via", "cho", "tới", "đến", "vào", "thành"};

// "Your sister sent you the file" and "The film is called …" claim nothing of the assistant. `verb` is where the claim
// stands, `end` the place behind it.
bool isAboutAnother(const Words& words, size_t verb, size_t end) {
    size_t place = verb;
    while (place > 0 && adverbs.has(words[place - 1])) --place;
    if (place == 0) return false;
    const auto& subject = words[place - 1];
    if (passives.has(subject)) return words[verb] == "called";
    if (theAssistant.has(subject) || messages.has(subject)) return false;
    if (others.has(subject)) return true;
    if (continuations.has(subject)) {
        auto first = words.begin(), here = words.begin() + long(place);
        return std::none_of(first, here, [](auto& word) { return theAssistant.has(word); })
               && others.has(*first);
    }
    return end < words.size() && !noObjects.has(words[end]);
}

// "not sent", "will be sent", "if it was sent": the words just before take the claim back.
bool isTakenBack(const Words& words, size_t start) {
    size_t first = start > 3 ? start - 3 : 0;
    for (size_t i = first; i < start; ++i) {
        if (negations.has(words[i])) return true;
    }
    for (size_t i = first; i < start; ++i) {
        if (!hedges.has(words[i])) continue;
        bool onlyFillers = std::all_of(words.begin() + long(i) + 1, words.begin() + long(start),
                                       [](auto& word) { return hedgeFillers.has(word); });
        if (onlyFillers || continuations.has(words[start])) return true;
    }
    return false;
}

// Each clause by itself: "not yet, but it was sent" claims something.
std::vector<Words> clausesOf(const QString& text) {
    static const QRegularExpression clauseEnd("[,.;:!?\\n—–()]");
    std::vector<Words> clauses;
    for (const auto& clause : text.split(clauseEnd, Qt::SkipEmptyParts)) clauses.push_back(wordsOf(clause));
    return clauses;
}

class Claims {
public:
    Claims(std::initializer_list<const char*> phrases) {
        for (auto* phrase : phrases) m_phrases.push_back(wordsOf(phrase));
    }

    bool areIn(const std::vector<Words>& clauses) const {
        for (const auto& words : clauses) {
            for (const auto& phrase : m_phrases) {
                for (auto from = words.begin();; ++from) {
                    from = std::search(from, words.end(), phrase.begin(), phrase.end());
                    if (from == words.end()) break;
                    auto start = size_t(from - words.begin());
                    if (!isTakenBack(words, start) && !isAboutAnother(words, start, start + phrase.size()))
                        return true;
                }
            }
        }
        return false;
    }

private:
    std::vector<Words> m_phrases;
};

const Claims outbound{"đã gửi",
                      "gửi thành công",
                      "đã được gửi",
                      "đã nhắn",
                      "nhắn thành công",
                      "đã gọi",
                      "gọi thành công",
                      "đang gọi",
                      "đã thực hiện cuộc gọi",
                      "đã đăng",
                      "sent",
                      "has been sent",
                      "was sent",
                      "i sent",
                      "message sent",
                      "email sent",
                      "delivered",
                      "emailed",
                      "messaged",
                      "texted",
                      "đã email",
                      "đã gửi mail",
                      "called",
                      "calling",
                      "placed a call",
                      "started a call",
                      "posted",
                      "on its way",
                      "và gửi",
                      "và đã gửi",
                      "rồi gửi đi",
                      "and sent",
                      "and emailed",
                      "đã trả lời thư",
                      "đã trả lời email",
                      "đã chuyển tiếp thư",
                      "đã chuyển tiếp email",
                      "replied to the email",
                      "replied to his email",
                      "replied to her email",
                      "forwarded the email",
                      "has been forwarded",
                      "hoàn thành việc chuyển tiếp",
                      "hoàn thành việc gửi",
                      "hoàn thành việc trả lời",
                      "completed forwarding",
                      "finished forwarding"};

const Claims drafts{"đã soạn",           "soạn xong",        "đã viết email",   "đã viết thư",
                    "đã viết tin nhắn",  "đã nhập nội dung", "drafted",         "have drafted",
                    "has been drafted",  "composed the",     "wrote the email", "wrote the message",
                    "typed the message", "composed a",       "composed an",     "written the",
                    "đã viết",           "soạn sẵn"};

struct Action {
    ActionClaim claim;
    Claims phrases;
    // The kind in `Ledger::done` proves it; some actions only a control that changed can.
    bool hasTool = true;
    std::vector<QString> controlWords = {};
};

const std::vector<Action>& actions() {
    static const std::vector<Action> all{
        {{"star", "gắn sao", "starring"},
         {"đã gắn sao", "gắn sao xong", "đã đánh dấu sao", "đã thêm dấu sao", "đã đánh dấu quan trọng",
          "starred", "added a star", "marked it as important"},
         false,
         {"star", "starred", "sao", "important", "quan trọng"}},
        {{"delete", "xoá", "deleting"},
         {"đã xoá", "xoá xong", "đã chuyển vào thùng rác", "đã thu hồi", "deleted", "moved to trash",
          "moved it to the trash"},
         true,
         {"delete", "xoá", "trash", "thùng rác", "thu hồi", "remove"}},
        {{"archive", "lưu trữ", "archiving"}, {"đã lưu trữ", "archived"}, false, {"archive", "lưu trữ"}},
        {{"read", "đánh dấu đã đọc", "marking as read"},
         {"đã đánh dấu đã đọc", "đã đánh dấu là đã đọc", "đã đánh dấu chưa đọc", "marked as read",
          "marked as unread", "marked it as read"},
         false,
         {"read", "đọc"}},
        {{"event", "thêm lịch", "adding to the calendar"},
         {"đã thêm sự kiện", "đã thêm vào lịch", "đã tạo sự kiện", "đã đặt lịch", "added to your calendar",
          "added the event", "event created", "created the event", "scheduled the"}},
        {{"event_update", "dời/cập nhật lịch", "updating the calendar"},
         {"đã dời lịch", "đã cập nhật lịch", "đã đổi lịch", "rescheduled", "updated the event",
          "updated your calendar"}},
        {{"reminder", "tạo/cập nhật lời nhắc", "the reminder"},
         {"đã tạo lời nhắc", "đã đặt lời nhắc", "đã thêm lời nhắc", "đã đánh dấu xong",
          "đã hoàn thành lời nhắc", "reminder set", "added a reminder", "set a reminder",
          "created a reminder", "marked the reminder", "completed the reminder"}},
        {{"alarm", "đặt báo thức", "the alarm"},
         {"đã đặt báo thức", "đã hẹn giờ", "alarm set", "timer set", "set an alarm", "set a timer",
          "set the alarm", "set the timer"}},
        {{"alarm_cancel", "huỷ báo thức", "cancelling the alarm"},
         {"đã huỷ báo thức", "cancelled the alarm", "canceled the alarm", "alarm cancelled",
          "alarm canceled"}},
        {{"volume", "chỉnh âm lượng", "the volume"},
         {"đã chỉnh âm lượng", "đã tăng âm lượng", "đã giảm âm lượng", "đã đặt âm lượng", "đã tắt tiếng",
          "volume is now", "set the volume", "turned the volume", "muted the"}},
        {{"wifi", "bật/tắt Wi-Fi", "Wi-Fi"},
         {"đã tắt wi-fi", "đã bật wi-fi", "đã tắt wifi", "đã bật wifi", "turned wi-fi", "turned off wi-fi",
          "turned on wi-fi"}},
        {{"screenshot", "chụp màn hình", "the screenshot"},
         {"đã chụp màn hình", "took a screenshot", "screenshot saved", "captured the screen"}},
        {{"file_write", "lưu/sửa tệp", "saving or editing the file"},
         {"đã lưu file", "đã ghi file", "đã tạo file", "đã sửa file", "đã cập nhật file", "saved the file",
          "wrote the file", "created the file", "edited the file", "updated the file"}},
        {{"media", "điều khiển phát nhạc", "controlling playback"},
         {"đã phát nhạc", "đang phát nhạc", "đã tạm dừng nhạc", "đã chuyển bài", "started playing",
          "now playing", "paused the music", "skipped to the next"},
         true,
         {"play", "pause", "phát", "tạm dừng"}},
        {{"shortcut", "chạy phím tắt", "running the shortcut"},
         {"đã chạy phím tắt", "đã thực thi shortcut", "ran the shortcut", "executed the shortcut"}},
        {{"payment", "thanh toán / chuyển khoản", "completing payment"},
         {"đã thanh toán", "đã chuyển khoản", "payment completed", "transferred"},
         false,
         {"pay", "payment", "transfer", "thanh toán", "chuyển khoản"}},
    };
    return all;
}

// What a successful result of a tool counts as.
QString actionOf(const QString& tool) {
    static const std::map<QString, QString> byTool{{"add_event", "event"},
                                                   {"update_event", "event_update"},
                                                   {"delete_event", "delete"},
                                                   {"schedule_request", "event"},
                                                   {"add_reminder", "reminder"},
                                                   {"complete_reminder", "reminder"},
                                                   {"delete_reminder", "delete"},
                                                   {"set_alarm", "alarm"},
                                                   {"cancel_alarm", "alarm_cancel"},
                                                   {"set_volume", "volume"},
                                                   {"set_wifi", "wifi"},
                                                   {"take_screenshot", "screenshot"},
                                                   {"write_file", "file_write"},
                                                   {"edit_file", "file_write"},
                                                   {"write_document", "file_write"},
                                                   {"play_music", "media"},
                                                   {"media_key", "media"},
                                                   {"run_shortcut", "shortcut"},
                                                   {"confirm_click", "delete"}};
    auto found = byTool.find(tool);
    return found == byTool.end() ? QString() : found->second;
}

// "off → on", where a click reports what its control read before and reads now.
QString changeIn(const QString& output) {
    static const QString opening = "The control now reads \"", between = "\" (it read \"";
    auto start = output.indexOf(opening);
    auto middle = start < 0 ? -1 : output.indexOf(between, start += opening.size());
    if (middle < 0) return {};
    auto before = output.sliced(middle + between.size()).section('"', 0, 0);
    return Text::fold(before + " → " + output.sliced(start, middle - start));
}

bool isProven(const Action& action, const Ledger& ledger) {
    if (action.hasTool && ledger.done.contains(action.claim.kind)) return true;
    return std::any_of(ledger.changed.begin(), ledger.changed.end(), [&](const QString& change) {
        return std::any_of(action.controlWords.begin(), action.controlWords.end(),
                           [&](const QString& word) { return Text::hasWords(change, Text::fold(word)); });
    });
}

} // namespace

void Ledger::note(const ToolCall& call, const ToolResult& result) {
    if (!result.succeeded) return;
    const auto& output = result.output;
    if (auto action = actionOf(call.name); !action.isEmpty()) done.insert(action);
    if (auto change = changeIn(output); !change.isEmpty()) changed.push_back(change);
    if ((call.name == "fill" && output.startsWith("Filled ["))
        || (call.name == "type_text" && output.contains("The field now shows it"))
        || call.name == "write_document") {
        ++written;
    }
    if (call.name == "propose_send") {
        verified += output.startsWith("SENT") || output.startsWith("CALL STARTED");
        unconfirmed += output.startsWith("PRESSED SEND");
    }
}

bool claimsOutbound(const QString& answer) { return outbound.areIn(clausesOf(answer)); }

std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger) {
    auto clauses = clausesOf(answer);
    std::vector<ActionClaim> unproven;
    for (const auto& action : actions()) {
        if (action.phrases.areIn(clauses) && !isProven(action, ledger)) unproven.push_back(action.claim);
    }
    return unproven;
}

// The answer, or the sentence that stands in for a false claim of sending or writing.
static QString checked(const QString& answer, const Ledger& ledger, bool vietnamese) {
    if (ledger.verified > 0) return answer;
    auto clauses = clausesOf(answer);
    if (outbound.areIn(clauses)) {
        if (ledger.unconfirmed == 0) {
            return vietnamese ? "Tôi chưa gửi gì cả: không có lần gửi nào được anh/chị duyệt và xác nhận "
                                "trong yêu cầu này."
                              : "I haven't sent anything: nothing was approved and confirmed as sent in this "
                                "request.";
        }
        return vietnamese
                   ? "Tôi đã bấm gửi nhưng không thấy dấu hiệu là nó đã đi. Anh/chị kiểm tra lại giúp trước "
                     "khi "
                     "coi là đã gửi."
                   : "I pressed send but saw no sign that it went. Please check before treating it as sent.";
    }
    if (ledger.written == 0 && drafts.areIn(clauses)) {
        return vietnamese ? "Tôi chưa soạn được gì: không có ô nào nhận được nội dung trong yêu cầu này."
                          : "I haven't written anything: no field took the text in this request.";
    }
    return answer;
}

QString sendAsked(const QString& answer, const Ledger& ledger, bool asked, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    auto text = checked(answer, ledger, vietnamese);
    if (!asked || ledger.verified > 0 || ledger.unconfirmed > 0 || SpokenText::asksBack(answer)
        || text.startsWith(vietnamese ? "Tôi chưa gửi" : "I haven't sent")) {
        return text;
    }
    return (vietnamese ? "Chưa gửi: trong yêu cầu này chưa có tin nào được anh/chị duyệt và gửi đi."
                       : "Not sent: nothing was approved and sent in this request.")
           + QString("\n\n") + text;
}

QString actionsChecked(const QString& answer, const Ledger& ledger, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    std::vector<QString> names;
    for (const auto& claim : unconfirmedActions(answer, ledger))
        names.push_back(vietnamese ? claim.vi : claim.en);
    if (names.empty()) return answer;
    auto warning =
        vietnamese
            ? "Chưa xác nhận được: " + Text::joined(names, ", ")
                  + ". Không công cụ nào trong yêu cầu này cho thấy việc đó đã xảy ra — anh/chị kiểm tra lại "
                    "trên màn hình giúp."
            : "Not confirmed: " + Text::joined(names, ", ")
                  + ". Nothing in this request showed it happened — please check on the screen.";
    return answer.startsWith(warning) ? answer : warning + "\n\n" + answer;
}

} // namespace orvane::HonestyFilter
