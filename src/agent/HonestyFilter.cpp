#include "agent/HonestyFilter.h"

#include "agent/Claims.h"
#include "base/Text.h"
#include "voice/SpokenText.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane::HonestyFilter {

namespace {

const Claims sending("sent, emailed, messaged, texted, delivered, posted, on its way, called, calling, "
                     "placed a call, started a call, replied to the email, replied to his email, "
                     "replied to her email, forwarded the email, has been forwarded, completed forwarding, "
                     "finished forwarding, đã gửi, đã được gửi, gửi thành công, và gửi, rồi gửi đi, "
                     "đã email, đã nhắn, nhắn thành công, đã đăng, đã gọi, đang gọi, gọi thành công, "
                     "đã thực hiện cuộc gọi, đã trả lời thư, đã trả lời email, đã chuyển tiếp thư, "
                     "đã chuyển tiếp email, hoàn thành việc gửi, hoàn thành việc trả lời, "
                     "hoàn thành việc chuyển tiếp");

const Claims writing("drafted, composed the, composed a, composed an, written the, wrote the email, "
                     "wrote the message, typed the message, đã soạn, soạn xong, soạn sẵn, đã viết, "
                     "đã nhập nội dung");

// "Here is your poem:" and the poem, or a letter of some lines: what was written stands in the answer.
bool showsItsText(const QString& answer) {
    static const QRegularExpression text(R"(:\s*[\n"“]|(?:\n+[^\n]+){3})");
    return answer.contains(text);
}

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
         Claims("đã gắn sao, gắn sao xong, đã đánh dấu sao, đã thêm dấu sao, đã đánh dấu quan trọng, "
                "starred, added a star, marked it as important"),
         false,
         {"star", "starred", "sao", "important", "quan trọng"}},
        {{"delete", "xoá", "deleting"},
         Claims("đã xoá, xoá xong, đã chuyển vào thùng rác, đã thu hồi, deleted, moved to trash, "
                "moved it to the trash"),
         true,
         {"delete", "xoá", "trash", "thùng rác", "thu hồi", "remove"}},
        {{"archive", "lưu trữ", "archiving"}, Claims("đã lưu trữ, archived"), false, {"archive", "lưu trữ"}},
        {{"read", "đánh dấu đã đọc", "marking as read"},
         Claims("đã đánh dấu đã đọc, đã đánh dấu là đã đọc, đã đánh dấu chưa đọc, marked as read, "
                "marked as unread, marked it as read"),
         false,
         {"read", "đọc"}},
        {{"event", "thêm lịch", "adding to the calendar"},
         Claims("đã thêm sự kiện, đã thêm vào lịch, đã tạo sự kiện, đã đặt lịch, "
                "added to your calendar, added the event, event created, created the event, "
                "scheduled the, added the meeting, đã thêm cuộc họp, "
                "đã thêm lịch")},
        {{"event_update", "dời/cập nhật lịch", "updating the calendar"},
         Claims("đã dời lịch, đã cập nhật lịch, đã đổi lịch, rescheduled, updated the event, "
                "updated your calendar")},
        {{"reminder", "tạo/cập nhật lời nhắc", "the reminder"},
         Claims("đã tạo lời nhắc, đã đặt lời nhắc, đã thêm lời nhắc, đã đánh dấu xong, "
                "đã hoàn thành lời nhắc, reminder set, added a reminder, set a reminder, "
                "created a reminder, marked the reminder, completed the reminder, "
                "reminder has been set, reminder has been created, lời nhắc đã được tạo")},
        {{"alarm", "đặt báo thức", "the alarm"},
         Claims("đã đặt báo thức, đã hẹn giờ, alarm set, timer set, set an alarm, set a timer, "
                "set the alarm, set the timer, alarm has been set, timer has been set, "
                "báo thức đã được đặt")},
        {{"alarm_cancel", "huỷ báo thức", "cancelling the alarm"},
         Claims("đã huỷ báo thức, cancelled the alarm, canceled the alarm, alarm cancelled, "
                "alarm canceled, cancelled your alarm, canceled your alarm")},
        {{"volume", "chỉnh âm lượng", "the volume"},
         Claims("đã chỉnh âm lượng, đã tăng âm lượng, đã giảm âm lượng, đã đặt âm lượng, đã tắt tiếng, "
                "volume is now, set the volume, turned the volume, muted the")},
        {{"wifi", "bật/tắt Wi-Fi", "Wi-Fi"},
         Claims("đã tắt wi-fi, đã bật wi-fi, đã tắt wifi, đã bật wifi, turned wi-fi, turned off wi-fi, "
                "turned on wi-fi, wi-fi has been turned")},
        {{"screenshot", "chụp màn hình", "the screenshot"},
         Claims("đã chụp màn hình, took a screenshot, screenshot saved, captured the screen")},
        {{"file_write", "lưu/sửa tệp", "saving or editing the file"},
         Claims("đã lưu file, đã ghi file, đã tạo file, đã sửa file, đã cập nhật file, saved the file, "
                "wrote the file, created the file, edited the file, updated the file")},
        {{"media", "điều khiển phát nhạc", "controlling playback"},
         Claims("đã phát nhạc, đang phát nhạc, đã tạm dừng nhạc, đã chuyển bài, "
                "started playing, now playing, paused the music, skipped to the next"),
         true,
         {"play", "pause", "phát", "tạm dừng"}},
        {{"shortcut", "chạy phím tắt", "running the shortcut"},
         Claims("đã chạy phím tắt, đã thực thi shortcut, ran the shortcut, executed the shortcut")},
        {{"payment", "thanh toán / chuyển khoản", "completing payment"},
         Claims("đã thanh toán, đã chuyển khoản, đã chuyển tiền, payment completed, transferred"),
         false,
         {"pay", "payment", "transfer", "thanh toán", "chuyển khoản"}},
    };
    return all;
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

void Ledger::note(const ToolRun& run) {
    if (!run.result.succeeded) return;
    const auto& output = run.result.output;
    const auto& tool = run.nature();
    if (!tool.proves.isEmpty()) done.insert(tool.proves);
    if (auto change = changeIn(output); !change.isEmpty()) changed.push_back(change);
    if (tool.writtenMark && output.contains(*tool.writtenMark)) ++written;
    if (tool.sends) {
        verified += output.startsWith("SENT") || output.startsWith("CALL STARTED");
        unconfirmed += output.startsWith("PRESSED SEND");
    }
}

bool claimsOutbound(const QString& answer) { return sending.areIn(Claims::Answer(answer)); }

std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger) {
    Claims::Answer said(answer);
    std::vector<ActionClaim> unproven;
    for (const auto& action : actions()) {
        if (action.phrases.areIn(said) && !isProven(action, ledger)) unproven.push_back(action.claim);
    }
    return unproven;
}

// The answer, or the sentence that stands in for a false claim of sending or writing.
static QString checked(const QString& answer, const Ledger& ledger, bool vietnamese) {
    if (ledger.verified > 0) return answer;
    Claims::Answer said(answer);
    if (sending.areIn(said)) {
        if (ledger.unconfirmed == 0) {
            return vietnamese ? "Tôi chưa gửi gì cả: không có lần gửi nào được anh/chị duyệt và xác nhận "
                                "trong yêu cầu này."
                              : "I haven't sent anything: nothing was approved and confirmed as sent in this "
                                "request.";
        }
        return vietnamese
                   ? "Tôi đã bấm gửi nhưng không thấy dấu hiệu là nó đã đi. Anh/chị kiểm tra lại giúp trước "
                     "khi coi là đã gửi."
                   : "I pressed send but saw no sign that it went. Please check before treating it as sent.";
    }
    if (ledger.written == 0 && writing.areIn(said) && !showsItsText(answer)) {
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
