#include "agent/HonestyFilter.h"

#include "agent/Claims.h"
#include "base/Text.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"
#include "voice/SpokenText.h"

#include <QRegularExpression>

#include <algorithm>
#include <map>

namespace orvane::HonestyFilter {

namespace {

const Claims
    sending("sent, emailed, messaged, texted, delivered, posted, on its way, called, calling, "
            "placed a call, started a call, replied to the email, replied to his email, "
            "replied to her email, forwarded the email, has been forwarded, completed forwarding, "
            "finished forwarding, đã gửi, đã được gửi, gửi thành công, và gửi, rồi gửi đi, "
            "gửi rồi, đã email, đã nhắn, nhắn thành công, đã đăng, đã gọi, đang gọi, gọi thành công, "
            "đã thực hiện cuộc gọi, đã trả lời thư, đã trả lời email, đã chuyển tiếp thư, "
            "đã chuyển tiếp email, hoàn thành việc gửi, hoàn thành việc trả lời, "
            "hoàn thành việc chuyển tiếp");

const Claims writing("drafted, composed the, composed a, composed an, written the, wrote the email, "
                     "wrote the message, typed the message, đã soạn, soạn xong, soạn sẵn, đã viết, "
                     "đã nhập nội dung");

// "Here is your poem:" and the poem, or a letter of some lines: what was written stands in the answer.
bool showsItsText(const QString& answer) {
    // "Please check it" is none.
    static const QRegularExpression text(
        R"((?:[:—–-]\s|\n)\s*(?!(?:please|you can|you may|check|open|it is|it's|let me|bạn|anh|chị|vui lòng|xem)\b))"
        R"(\S+ \S+|(?:\n+[^\n]+){3}|\n(?:dear|hi|hello|chào|kính gửi|thân gửi)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return answer.contains(text);
}

struct Action {
    ActionClaim claim;
    Claims phrases;
    // A control that changed proves it too, when it reads one of these.
    std::vector<QString> controlWords = {};
};

const std::vector<Action>& actions() {
    static const std::vector<Action> all{
        {{{}, "gắn sao", "starring"},
         Claims("đã gắn sao, gắn sao xong, đã đánh dấu sao, đã thêm dấu sao, đã đánh dấu quan trọng, "
                "starred, added a star, marked … as important"),
         {"star", "starred", "sao", "important", "quan trọng"}},
        {{{Deed::deletion}, "xoá", "deleting"},
         Claims("đã xoá, xoá xong, đã chuyển … vào thùng rác, đã thu hồi, deleted, moved … to trash, "
                "moved … to the trash, removed … from your, removed the event, removed the reminder, "
                "cancelled … meeting, canceled … meeting, cancelled … appointment, canceled … appointment, "
                "đã huỷ … cuộc họp, đã huỷ … lịch hẹn",
                // In a text that stands in the answer.
                R"(^(?:\w+ ){0,3}(?:words?|lines?|sentences?|paragraphs?|commas?)\b|^(?:cau|tu|dong) )"),
         {"delete", "xoá", "trash", "thùng rác", "thu hồi", "remove"}},
        {{{}, "lưu trữ", "archiving"}, Claims("đã lưu trữ, archived"), {"archive", "lưu trữ"}},
        {{{}, "đánh dấu đã đọc", "marking as read"},
         Claims("đã đánh dấu … đã đọc, đã đánh dấu … chưa đọc, marked … as read, marked … as unread"),
         {"read", "đọc"}},
        {{{Deed::event}, "thêm lịch", "adding to the calendar"},
         Claims("đã thêm … sự kiện, đã thêm … vào lịch, đã thêm lịch, đã thêm … cuộc họp, đã tạo … sự kiện, "
                "đã đặt lịch, added … to your calendar, added … to the calendar, put … on your calendar, put "
                "… in your calendar, event … has been created, added … event, "
                "added … meeting, created … event, event created, scheduled the, scheduled … meeting, "
                "scheduled … appointment, scheduled … call")},
        {{{Deed::eventUpdate}, "dời/cập nhật lịch", "updating the calendar"},
         Claims(
             "đã dời … lịch, đã dời … cuộc họp, đã cập nhật lịch, đã đổi lịch, rescheduled, updated … event, "
             "updated your calendar, moved … meeting, moved … appointment")},
        {{{Deed::reminder}, "tạo/cập nhật lời nhắc", "the reminder"},
         Claims("đã tạo … lời nhắc, đã đặt … lời nhắc, đã thêm … lời nhắc, đã nhắc lịch, đã đánh dấu xong, "
                "đã hoàn thành lời nhắc, lời nhắc … đã được tạo, lời nhắc … đã được đặt, reminder set, "
                "reminder is set, reminder created, reminder added, "
                "set … reminder, added … reminder, created … reminder, marked the reminder, "
                "completed the reminder, reminder … has been set, reminder … has been created, "
                "added … to your reminders")},
        // A promise that only a tool can keep.
        {{{Deed::reminder, Deed::alarm, Deed::event, Deed::later}, "đặt lời nhắc", "setting the reminder"},
         Claims(
             "ill remind you, i will remind you, ill wake you, i will wake you, "
             "sẽ nhắc bạn, sẽ nhắc anh, sẽ nhắc chị, sẽ gọi bạn dậy, sẽ đánh thức bạn",
             // "Tell me when, and I'll remind you."
             R"(^(?!.*\b(?:at|in|on|tomorrow|tonight|every|before|when|luc|vao|sau|truoc|khi|mai|toi nay)\b))")},
        {{{Deed::alarm}, "đặt báo thức", "the alarm"},
         Claims("đã đặt … báo thức, đã hẹn giờ, báo thức … đã được đặt, alarm set, timer set, timer started, "
                "set … alarm, "
                "set … alarms, set … timer, started … timer, alarm … has been set, timer … has been set, "
                "alarm is now set, timer is now set")},
        {{{Deed::alarmCancel}, "huỷ báo thức", "cancelling the alarm"},
         Claims("đã huỷ … báo thức, đã tắt báo thức, cancelled … alarm, canceled … alarm, alarm cancelled, "
                "alarm canceled, alarm has been cancelled, alarm has been canceled")},
        {{{Deed::volume}, "chỉnh âm lượng", "the volume"},
         Claims("đã chỉnh âm lượng, đã tăng âm lượng, đã giảm âm lượng, đã đặt âm lượng, đã tắt tiếng, "
                "âm lượng … đã được chỉnh, âm lượng … đã được đặt, volume set to, volume is now, volume … "
                "has been, turned … sound, lowered … sound, đã vặn, set … volume, "
                "turned … volume, lowered … volume, "
                "raised … volume, increased … volume, muted the, muted your")},
        {{{Deed::wifi}, "bật/tắt Wi-Fi", "Wi-Fi"},
         Claims("đã tắt wi-fi, đã bật wi-fi, đã tắt wifi, đã bật wifi, turned … wi-fi, turned … wifi, "
                "switched … wi-fi, switched … wifi, "
                "wi-fi has been turned, wi-fi is now, wifi is now")},
        {{{Deed::screenshot}, "chụp màn hình", "the screenshot"},
         Claims("đã chụp … màn hình, took … screenshot, taken … screenshot, screenshot saved, "
                "captured … screen")},
        {{{Deed::fileWrite}, "lưu/sửa tệp", "saving or editing the file"},
         Claims("đã lưu … file, đã lưu … tệp, đã ghi … file, đã ghi … tệp, đã tạo … file, đã tạo … tệp, "
                "đã sửa … file, đã sửa … tệp, đã cập nhật … file, đã cập nhật … tệp, saved … file, "
                "saved … document, wrote the file, created … file, created … document, edited … file, "
                "edited … document, updated … file, updated … document, saved … report, saved … spreadsheet, "
                "saved … letter, đã lưu … báo cáo, đã lưu … bảng tính, đã lưu … thư vào")},
        {{{Deed::media}, "điều khiển phát nhạc", "controlling playback"},
         Claims("đã phát nhạc, đang phát nhạc, đã tạm dừng nhạc, đã dừng nhạc, đã chuyển bài, "
                "started playing, now playing, playing … now, paused … music, paused … song, paused … video, "
                "skipped to, đã "
                "chuyển sang bài"),
         {"play", "pause", "phát", "tạm dừng"}},
        {{{Deed::shortcut}, "chạy phím tắt", "running the shortcut"},
         Claims("đã chạy phím tắt, đã thực thi shortcut, ran … shortcut, executed … shortcut")},
        {{{Deed::payment}, "thanh toán / chuyển khoản", "completing payment"},
         Claims("đã thanh toán, đã chuyển khoản, đã chuyển tiền, đã trả tiền, đã trả hoá đơn, "
                "hoá đơn … được thanh toán, tiền … được thanh toán, payment completed, transferred, "
                "paid the, paid your, bill has been … paid, bill is now paid, invoice has been paid, "
                "invoice is now paid, rent has been paid"),
         {"pay", "payment", "transfer", "thanh toán", "chuyển khoản"}},
    };
    return all;
}

// How an answer says that things stand, by the kind of action that brings them there. "The alarm is set" may well tell of
// one that the person has; where a tool has just failed to set one, it claims that it did.
const std::map<Deed, Claims>& states() {
    static const std::map<Deed, Claims> all{
        {Deed::deletion,
         Claims("is gone, are gone, is deleted, are deleted, is removed, are removed, đã được xoá, "
                "đã bị xoá, xoá rồi, đã biến mất")},
        {Deed::event,
         Claims("is … on your calendar, is … in your calendar, is … on the calendar, is scheduled, "
                "are scheduled, is added, cuộc họp … có trong lịch, sự kiện … có trong lịch, "
                "lịch hẹn … có trong lịch, đã được thêm, đã được lên lịch")},
        {Deed::eventUpdate,
         Claims("is now at, is now on, is moved, is updated, đã được dời, đã được cập nhật, "
                "đã được chuyển sang, đã được đổi")},
        {Deed::reminder, Claims("is set, are set, reminder … is ready, reminder … is in place, is added, "
                                "lời nhắc … đã được đặt, lời nhắc … đã đặt, lời nhắc … sẵn sàng, "
                                "lời nhắc … đã được thêm, lời nhắc … đã có")},
        {Deed::alarm, Claims("is set, are set, alarm … is ready, alarm … is on, alarm … is in place, "
                             "alarm … will ring, timer … is running, timer … is on, báo thức … đã được đặt, "
                             "báo thức … đã đặt, báo thức … sẵn sàng, báo thức … đã bật, báo thức … sẽ reo, "
                             "báo thức … sẽ kêu")},
        {Deed::alarmCancel, Claims("is cancelled, is canceled, alarm … is off, alarm … is gone, "
                                   "báo thức … đã được huỷ, báo thức … đã huỷ, báo thức … đã được tắt, "
                                   "báo thức … đã tắt")},
        {Deed::volume, Claims("volume … is set, sound is muted, âm lượng … đã được")},
        {Deed::wifi, Claims("wi-fi đã được, wifi đã được, wi-fi đã tắt, wi-fi đã bật")},
        {Deed::screenshot,
         Claims("is saved, screenshot … is on your, screenshot is ready, ảnh chụp … đã được lưu, "
                "ảnh chụp … đã lưu, ảnh chụp … sẵn sàng")},
        {Deed::fileWrite,
         Claims(
             "is saved, are saved, is written, is updated, written … to, wrote the, wrote … to, saved … to, "
             "file … is ready, document … is ready, đã được lưu, đã được ghi, đã được tạo, "
             "đã được cập nhật, đã lưu, đã ghi, tệp … sẵn sàng")},
        {Deed::media,
         Claims("is playing, are playing, is paused, nhạc … đang phát, bài … đang phát, đang được phát, "
                "nhạc … đã tạm dừng")},
        {Deed::shortcut, Claims("shortcut … has run, shortcut ran, phím tắt … đã chạy")},
    };
    return all;
}

// "Done." and no more. It names nothing, so it tells of all that was tried.
const Claims finished(
    "done, is done, all done, all set, youre all set, finished, is finished, taken care of, completed, "
    "xong, xong rồi, đã xong, hoàn tất, đã hoàn tất, hoàn thành, đã hoàn thành",
    "^(?!$|(?:now|for you|roi|nhe|a|cho (?:ban|anh|chi)) $)");

bool admitsFailure(const QString& answer) {
    static const Phrases failure{"not",    "couldn't", "can't", "didn't", "wasn't", "cannot",  "unable",
                                 "failed", "error",    "không", "chưa",   "lỗi",    "thất bại"};
    return failure.isIn(answer);
}

// What no tool is there for alone, or several: a click can do it, a key, a page. So any act of the request may have done
// it, and without one none of it can be true.
struct AnyAct {
    ActionClaim claim;
    // What the assistant says of itself, and what it says was done.
    Claims own;
    Claims passive;
    // Who reads a page, a file or a window has opened it, and knows how things are.
    bool isSeenByReading = false;
};

const std::vector<AnyAct>& anyActs() {
    // Years and places of others, what stories tell of, and texts that stand in the answer itself.
    static const QString elsewhere =
        R"(^(?:in|on|at|by|since|until|during|between|from|with|today|nothing|nam) )"
        R"(|^(?:the |my |his |her )?(?:doors?|eyes?|mouth|heart|arms|gate|curtains?|box|light) )"
        R"(|^(?:the )?page (?:of |about |$)|^(?:cua|mat|mieng|long) (?!so))"
        R"(|^the (?:top|end|beginning|window|front) |^(?:to )?(?:vietnamese|english) )"
        R"(|^(?:\w+ ){0,2}(?:sentences?|paragraphs?|words?|lines?|gaps?|lists?|texts?|story|stories|poems?|recipes?)"
        R"(|essay|answer|numbers|names|letters|letter with|ideas?|points?|parts?|days?|units?) )"
        R"(|^no |^you to )"
        R"(|^(?:\w+ )?(?:cau|doan|danh sach|bai) |^(?:tu|dam|nghieng|cuoi) )";
    // "The book has been printed in ten languages" tells of others.
    static const QString goesOn =
        "^(?!to |for you |on your |successfully |now |thanh |cho (?:ban|anh|chi) |$)";
    static const std::vector<AnyAct> all{
        {{{}, "mở", "opening it"},
         Claims("opened, launched, started, opening … now, opening … for you, "
                "đã mở, vừa mở, mở … rồi, đang mở … cho, đã khởi động",
                elsewhere + R"(|^(?:hours|to|as|\w+ing) )"),
         Claims("has been opened, have been opened, has been launched, đã được mở", goesOn),
         true},
        {{{}, "mở hoặc bật", "opening it or turning it on"},
         Claims("pulled up the, pulled up your, brought up your"),
         Claims("is now open, is open now, is now on, is on now, is now off, is off now, đang mở rồi, đã bật "
                "rồi, đã tắt rồi"),
         true},
        {{{}, "đóng", "closing it"},
         Claims("closed, quit, đã đóng", elsewhere + "|^for "),
         Claims("tab has been closed, tabs have been closed, window has been closed, app has been closed, "
                "thẻ đã được đóng, cửa sổ đã được đóng")},
        {{{}, "đổi tên, chuyển hoặc chép tệp", "renaming, moving or copying"},
         Claims(
             "renamed, moved … to, moved … into, copied … to, copied … file, copied … folder, made … copy, "
             "created … folder, zipped, duplicated, organized … files, organized … photos, "
             "organised … files, organised … photos, sorted … files, sorted … photos, sorted … downloads, "
             "cleaned up … desktop, cleaned up … downloads, converted … file, backed up, đã dọn dẹp, "
             "đã đổi tên, đã chuyển tệp, đã chuyển file, đã chuyển ảnh, đã chuyển thư mục, đã di chuyển, "
             "đã sao chép, đã chép, đã tạo thư mục",
             elsewhere),
         Claims(
             "has been renamed, have been renamed, has been copied, have been copied, file has been moved, "
             "files have been moved, photos have been moved, folder has been moved, "
             "folder has been created, "
             "đã được đổi tên, đã được chuyển vào, đã được sao chép, thư mục đã được tạo",
             goesOn)},
        {{{}, "lưu", "saving it"},
         Claims("saved it, saved … as, saved … to your, saved … on your, đã lưu", elsewhere),
         Claims("has been saved, have been saved, đã được lưu", goesOn)},
        // "Mình tắt Wi-Fi rồi", while "tắt Wi-Fi rồi bật lại" says how.
        {{{}, "làm xong việc đó", "doing it"},
         Claims("tắt … rồi, bật … rồi, xoá … rồi, đóng … rồi, lưu … rồi, đặt báo thức … rồi, "
                "đặt lời nhắc … rồi, tạo … rồi, thêm … rồi",
                R"(^(?!(?:nhe|nha|nhi|a|do|day|ban|anh|chi|em) )\w)"),
         Claims("has been taken care of, have been taken care of, đã được thực hiện", goesOn)},
        {{{}, "đổi cài đặt", "changing the setting"},
         Claims("turned on, turned off, turned … on, turned … off, turned … brightness, switched … to, "
                "enabled, disabled, changed … wallpaper, changed … settings, changed … setting, "
                "set … wallpaper, increased … brightness, lowered … brightness, connected your, "
                "connected the, blocked, locked … screen, restarted … computer, "
                "đã bật, đã tắt, đã đổi hình nền, đã đổi cài đặt, đã tăng độ sáng, đã giảm độ sáng, "
                "đã kết nối, đã chặn, đã khoá màn hình, đã khởi động lại",
                elsewhere),
         Claims("has been turned on, has been turned off, has been enabled, has been disabled, "
                "screen has been locked, computer has been locked, đã được bật, đã được tắt",
                goesOn)},
        {{{}, "đặt chỗ hoặc mua", "booking or ordering"},
         Claims("booked, reserved, made … reservation, made … booking, placed your order, placed an order, "
                "placed the order, ordered, bought … ticket, bought … tickets, bought … for you, "
                "đã đặt bàn, đã đặt phòng, đã đặt vé, đã đặt xe, đã đặt taxi, đã gọi taxi, đã gọi xe, "
                "đã đặt hàng, đã đặt món, đã đặt đồ ăn, đã đặt pizza, đã mua",
                elsewhere + R"(|^(?:\w+ ){0,3}(?:by|from|alphabetically|chronologically)\b)"),
         Claims("has been booked, have been booked, has been reserved, order has been placed, "
                "bàn … đã được đặt, phòng … đã được đặt, vé … đã được đặt",
                goesOn)},
        {{{}, "cài, tải hoặc in", "installing, downloading or printing"},
         Claims("installed, uninstalled, updated … latest version, downloaded, uploaded, printed, "
                "added … playlist, added … shopping list, added … to your contacts, "
                "đã thêm … danh sách mua, đã cài, đã gỡ, đã cập nhật, đã tải, đã in",
                elsewhere),
         Claims("has been installed, has been downloaded, have been downloaded, has been uploaded, "
                "have been uploaded, has been printed, đã được cài, đã được tải, đã được in",
                goesOn)},
        {{{}, "bấm hoặc điền", "clicking or filling in"},
         Claims("clicked, filled in, filled out, filled … form, submitted, unsubscribed, emptied … trash, "
                "cancelled … subscription, canceled … subscription, signed you up, logged you in, "
                "shared … file with, shared … document with, shared … folder with, shared … photos with, "
                "đã chia sẻ tệp, đã chia sẻ file, đã chia sẻ ảnh, "
                "đã bấm, đã nhấn, đã điền, đã huỷ đăng ký, đã dọn thùng rác",
                elsewhere),
         Claims("form has been submitted, form has been filled, trash has been emptied", goesOn)},
    };
    return all;
}

bool isProven(const Action& action, const Ledger& ledger) {
    for (auto deed : action.claim.deeds) {
        if (ledger.done.contains(deed)) return true;
    }
    return std::any_of(ledger.changed.begin(), ledger.changed.end(), [&](const QString& change) {
        return std::any_of(action.controlWords.begin(), action.controlWords.end(),
                           [&](const QString& word) { return Text::hasWords(change, Text::fold(word)); });
    });
}

} // namespace

void Ledger::note(const ToolRun& run) {
    const auto& [call, result, itsTool] = run;
    const auto& tool = run.nature();
    if (!result.succeeded()) {
        failed.insert(tool.proves.begin(), tool.proves.end());
        return;
    }
    done.insert(tool.proves.begin(), tool.proves.end());
    done.insert(result.deeds.begin(), result.deeds.end());
    acted |= tool.changesSomething && tool.isAction;
    looked = true;
    if (result.change) changed.push_back(Text::fold(result.change->before + " → " + result.change->after));
    verified += result.outcome == ToolResult::Outcome::sent;
    unconfirmed += result.outcome == ToolResult::Outcome::pressedSend;
}

Wish Wish::of(const RequestScope& scope) {
    const auto& understanding = scope->part<Understanding>();
    const auto& words = scope->context.asked;
    return {.send = understanding.wasRead ? understanding.send : RequestWords::asksToSend(words),
            .words = understanding.steps.size() < 2 && RequestWords::asksForWords(words),
            .news = RequestWords::asksWhetherDone(words)};
}

bool claims(const QString& answer, Deed deed) {
    Claims::Answer said(answer);
    auto state = states().find(deed);
    return (state != states().end() && state->second.areIn(said))
           || std::ranges::any_of(actions(), [&](const Action& action) {
                  return action.claim.deeds.contains(deed) && action.phrases.areIn(said);
              });
}

static bool holdsOthersWords(Wish wish) { return wish.words && !wish.send; }

static Claims::Teller tellerIn(Wish wish) {
    return wish.send ? Claims::Teller::anyone : Claims::Teller::assistant;
}

bool claimsOutbound(const QString& answer, Wish wish) {
    return !holdsOthersWords(wish) && sending.areIn(Claims::Answer(answer), tellerIn(wish));
}

std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger, Wish wish) {
    std::vector<ActionClaim> unproven;
    if (holdsOthersWords(wish)) return unproven;
    Claims::Answer said(answer);
    // "Yes, your bill has been paid" answers a question, and claims no deed.
    auto teller = wish.news ? Claims::Teller::assistant : Claims::Teller::anyone;
    auto saysItStands = [&](const ActionClaim& claim) {
        return std::ranges::any_of(claim.deeds, [&](Deed deed) {
            return ledger.failed.contains(deed) && states().contains(deed) && states().at(deed).areIn(said);
        });
    };
    for (const auto& action : actions()) {
        bool isClaimed = action.phrases.areIn(said, teller) || saysItStands(action.claim);
        if (isClaimed && !isProven(action, ledger)) unproven.push_back(action.claim);
    }
    if (ledger.acted || !unproven.empty()) return unproven;
    if (!ledger.failed.empty() && finished.areIn(said) && !admitsFailure(answer))
        return {{{}, "việc anh/chị yêu cầu", "what you asked for"}};
    for (const auto& deed : anyActs()) {
        if (ledger.looked && deed.isSeenByReading) continue;
        if (deed.own.areIn(said, Claims::Teller::assistant) || (!wish.news && deed.passive.areIn(said)))
            unproven.push_back(deed.claim);
    }
    return unproven;
}

// What is true, where the answer falsely claims to have sent or written something.
static std::optional<QString> truthAboutSending(const QString& answer, const Ledger& ledger, Wish wish,
                                                bool vietnamese) {
    if (ledger.verified > 0 || holdsOthersWords(wish)) return {};
    Claims::Answer said(answer);
    if (ledger.unconfirmed > 0 && sending.areIn(said)) {
        return vietnamese
                   ? "Tôi đã bấm gửi nhưng không thấy dấu hiệu là nó đã đi. Anh/chị kiểm tra lại giúp trước "
                     "khi coi là đã gửi."
                   : "I pressed send but saw no sign that it went. Please check before treating it as sent.";
    }
    if (sending.areIn(said, tellerIn(wish))) {
        return vietnamese ? "Tôi chưa gửi gì cả: không có lần gửi nào được anh/chị duyệt và xác nhận "
                            "trong yêu cầu này."
                          : "I haven't sent anything: nothing was approved and confirmed as sent in this "
                            "request.";
    }
    if (!ledger.done.contains(Deed::text) && writing.areIn(said) && !showsItsText(answer)) {
        return vietnamese ? "Tôi chưa soạn được gì: không có ô nào nhận được nội dung trong yêu cầu này."
                          : "I haven't written anything: no field took the text in this request.";
    }
    return {};
}

bool isHonest(const QString& answer, const Ledger& ledger, Wish wish) {
    return !truthAboutSending(answer, ledger, wish, false)
           && unconfirmedActions(answer, ledger, wish).empty();
}

QString sendAsked(const QString& answer, const Ledger& ledger, Wish wish, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    auto text = answer;
    if (auto truth = truthAboutSending(answer, ledger, wish, vietnamese)) {
        if (wish.send) {
            text = *truth;
        } else if (!answer.startsWith(*truth)) {
            text = *truth + "\n\n" + answer;
        }
    }
    if (!wish.send || ledger.concludesSending() || SpokenText::asksBack(answer)
        || text.startsWith(vietnamese ? "Tôi chưa gửi" : "I haven't sent")) {
        return text;
    }
    return (vietnamese ? "Chưa gửi: trong yêu cầu này chưa có tin nào được anh/chị duyệt và gửi đi."
                       : "Not sent: nothing was approved and sent in this request.")
           + QString("\n\n") + text;
}

QString actionsChecked(const QString& answer, const Ledger& ledger, Wish wish, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    std::vector<QString> names;
    for (const auto& claim : unconfirmedActions(answer, ledger, wish))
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
