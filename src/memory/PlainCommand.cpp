#include "memory/PlainCommand.h"

#include "base/Phrases.h"

#include <algorithm>

namespace orvane {

namespace {

using Words = std::span<const Phrases::Word>;

const Phrases
    courtesies("please, hey, hi, ok, okay, orvane, can you, could you, would you, will you, just, now, "
               "em ơi, này, làm ơn, giúp, giúp anh, giúp chị, giúp em, giúp tôi, giúp mình, hãy, em, bạn, "
               "nhờ em, nhờ bạn, cho anh, cho chị, cho tôi, cho mình, "
               "let's, i want to, i want you to, i'd like to, i'd like you to, "
               "anh muốn, chị muốn, tôi muốn, mình muốn");

const Phrases commands(
    "open, close, launch, start, run, quit, exit, play, pause, resume, stop, skip, mute, unmute, lock, "
    "unlock, restart, reboot, shut, sleep, log out, turn, switch, set, scroll, click, press, tap, type, "
    "minimise, minimize, maximise, maximize, zoom, copy, paste, cut, undo, redo, refresh, reload, empty, "
    "take a, wake me, remind me, increase, decrease, raise, lower, dim, crank, make it, make the, go back, "
    "go to, go home, connect, disconnect, enable, disable, show the desktop, hide, eject, rename, delete, "
    "remove, create, add, move, save, download, print, record, bring up, pull up, put on, snooze, cancel, "
    "call, show, bring, put, drag, kill, check, read, mark, rewind, fast forward, log me, "
    "mở, đóng, tắt, bật, phát, dừng, ngừng, tạm dừng, tiếp tục, tăng, giảm, vặn, chỉnh, khoá, chụp, cuộn, "
    "kéo, phóng, thu nhỏ, chuyển, đặt báo thức, đặt hẹn giờ, hẹn giờ, nhắc, khởi động, thoát, dọn thùng rác, "
    "xoá, quay lại, trở lại, sao chép, dán, bấm, nhấn, gõ, tải, lưu, tạo, đổi tên, thêm, huỷ, ngắt, kết nối, "
    "ẩn, gọi, vào trang, chạy, xem, đọc, nghe, tua, đưa, bỏ qua, kiểm tra, ghi");

// These begin other requests as well: "next train to Hue".
const Phrases
    shortCommands("next, previous, back, volume, brightness, louder, quieter, brighter, darker, full screen, "
                  "fullscreen, dark mode, light mode, screenshot, bluetooth, wifi, "
                  "bài tiếp, bài khác, bài trước, âm lượng, độ sáng, to lên, nhỏ lại, im, báo thức");
constexpr size_t mostWordsOfAShortOne = 4;

// Words that begin a question or refer to the past.
const Phrases leansOnThePast(
    "what, which, who, whose, where, when, why, how, again, usual, usually, last, yesterday, earlier, "
    "before, ago, same, favourite, favorite, we, i wrote, i made, i saw, i liked, i had, i was, "
    "gì, nào, ai, đâu, bao giờ, mấy giờ, bao nhiêu, tại sao, vì sao, như mọi khi, như cũ, hôm qua, hôm "
    "trước, tuần trước, tháng trước, lần trước, lúc nãy, vừa rồi, thích, quen");

const Phrases running("run, rerun, do, start, begin, chạy, làm, bắt đầu, thực hiện"),
    routineWords("my, the, our, routine, quy trình"),
    closings("routine, please, now, again, for me, đi, nhé, nha");

// The words after all phrases at the beginning.
Words behind(const Phrases& phrases, Words words) {
    while (auto length = phrases.lengthAt(words)) words = words.subspan(length);
    return words;
}

} // namespace

bool isPlainCommand(const QString& request) {
    auto all = Phrases::wordsOf(request);
    auto words = behind(courtesies, all);
    bool isShort = words.size() <= mostWordsOfAShortOne;
    return (commands.lengthAt(words) || (isShort && shortCommands.lengthAt(words)))
           && !leansOnThePast.isWrittenIn(request);
}

// How many words say more than "run the routine". Nothing when the request does not ask for that.
static std::optional<size_t> wordsBesideRunning(const QString& request, const QString& routine) {
    auto words = Phrases::wordsOf(request), name = Phrases::wordsOf(routine);
    // Names match regardless of case and accents.
    auto named = std::ranges::search(words, name, {}, &Phrases::Word::folded, &Phrases::Word::folded);
    if (named.empty()) return {};
    bool isCommand = false;
    for (Words before(words.begin(), named.begin()); !before.empty();) {
        auto verb = running.lengthAt(before);
        auto other = std::max(courtesies.lengthAt(before), routineWords.lengthAt(before));
        if (verb == 0 && other == 0) return {};
        isCommand |= verb > other;
        before = before.subspan(std::max(verb, other));
    }
    // Without a verb such as "run", further words are about the routine and do not start it.
    auto rest = behind(closings, Words(named.end(), words.end()));
    return isCommand || rest.empty() ? std::optional(rest.size()) : std::nullopt;
}

bool asksToRun(const QString& request, const QString& routine) {
    return wordsBesideRunning(request, routine).has_value();
}

bool asksOnlyToRun(const QString& request, const QString& routine) {
    return wordsBesideRunning(request, routine) == 0;
}

} // namespace orvane
