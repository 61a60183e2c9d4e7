#include "memory/PlainCommand.h"

#include "base/Phrases.h"

#include <QStringList>

#include <algorithm>

namespace orvane {

namespace {

using Words = std::vector<Phrases::Word>;
using Place = Words::const_iterator;

class Beginnings {
public:
    explicit Beginnings(const char* phrases) {
        for (const auto& phrase : QString(phrases).split(',')) m_phrases.push_back(Phrases::wordsOf(phrase));
    }

    // The number of words in the longest phrase that begins at `place`.
    ptrdiff_t lengthAt(Place place, Place end) const {
        auto means = [](const Phrases::Word& claimed, const Phrases::Word& word) {
            return word.means(claimed);
        };
        ptrdiff_t longest = 0;
        for (const auto& phrase : m_phrases) {
            auto size = std::ssize(phrase);
            if (size <= longest || size > end - place) continue;
            if (std::equal(phrase.begin(), phrase.end(), place, means)) longest = size;
        }
        return longest;
    }

private:
    std::vector<Words> m_phrases;
};

const Beginnings
    courtesies("please, hey, hi, ok, okay, orvane, can you, could you, would you, will you, just, now, "
               "em ơi, này, làm ơn, giúp, giúp anh, giúp chị, giúp em, giúp tôi, giúp mình, hãy, em, bạn, "
               "nhờ em, nhờ bạn, cho anh, cho chị, cho tôi, cho mình, "
               "let's, i want to, i want you to, i'd like to, i'd like you to, anh muốn, chị muốn, tôi muốn, "
               "mình muốn");

const Beginnings commands(
    "open, close, launch, start, run, quit, exit, play, pause, resume, stop, skip, mute, unmute, lock, "
    "unlock, restart, "
    "reboot, shut, sleep, log out, turn, switch, set, scroll, click, press, tap, type, minimise, minimize, "
    "maximise, "
    "maximize, zoom, copy, paste, cut, undo, redo, refresh, reload, empty, take a, wake me, remind me, "
    "increase, decrease, "
    "raise, lower, dim, crank, make it, make the, go back, go to, go home, connect, disconnect, enable, "
    "disable, "
    "show the desktop, "
    "hide, eject, rename, delete, remove, create, add, move, save, download, print, record, bring up, pull "
    "up, put on, "
    "snooze, cancel, call, show, bring, put, drag, kill, check, read, mark, rewind, fast forward, log me, "
    "mở, đóng, tắt, bật, phát, dừng, ngừng, tạm dừng, tiếp tục, tăng, giảm, vặn, chỉnh, khoá, chụp, cuộn, "
    "kéo, phóng, "
    "thu nhỏ, chuyển, đặt báo thức, đặt hẹn giờ, hẹn giờ, nhắc, khởi động, thoát, dọn thùng rác, xoá, quay "
    "lại, trở lại, "
    "sao chép, dán, bấm, nhấn, gõ, tải, lưu, tạo, đổi tên, thêm, huỷ, ngắt, kết nối, ẩn, gọi, vào trang, "
    "chạy, xem, đọc, nghe, tua, đưa, bỏ qua, kiểm tra, ghi");

// These begin other requests as well: "next train to Hue".
const Beginnings
    shortCommands("next, previous, back, volume, brightness, louder, quieter, brighter, darker, full screen, "
                  "fullscreen, dark mode, light mode, screenshot, bluetooth, wifi, "
                  "bài tiếp, bài khác, bài trước, âm lượng, độ sáng, to lên, nhỏ lại, im, báo thức");
constexpr ptrdiff_t mostWordsOfAShortOne = 4;

// Words that begin a question or refer to the past.
const Beginnings leansOnThePast("what, which, who, whose, where, when, why, how, again, usual, usually, "
                                "last, yesterday, earlier, before, ago, same, "
                                "favourite, favorite, we, i wrote, i made, i saw, i liked, i had, i was, "
                                "gì, nào, ai, đâu, bao giờ, mấy giờ, bao nhiêu, tại sao, vì sao, như mọi "
                                "khi, như cũ, hôm qua, hôm trước, tuần trước, "
                                "tháng trước, lần trước, lúc nãy, vừa rồi, thích, quen");

const Beginnings running("run, rerun, do, start, begin, chạy, làm, bắt đầu, thực hiện"),
    routineWords("my, the, our, routine, quy trình"),
    closings("routine, please, now, again, for me, đi, nhé, nha");

} // namespace

bool isPlainCommand(const QString& request) {
    auto words = Phrases::wordsOf(request);
    auto first = words.cbegin(), end = words.cend();
    while (auto length = courtesies.lengthAt(first, end)) first += length;
    bool isShort = end - first <= mostWordsOfAShortOne;
    if (!commands.lengthAt(first, end) && !(isShort && shortCommands.lengthAt(first, end))) return false;
    for (; first != end; ++first) {
        if (leansOnThePast.lengthAt(first, end)) return false;
    }
    return true;
}

// How many words say more than "run the routine". Nothing when the request does not ask for that.
static std::optional<ptrdiff_t> wordsBesideRunning(const QString& request, const QString& routine) {
    auto words = Phrases::wordsOf(request), name = Phrases::wordsOf(routine);
    // Names match regardless of case and accents.
    auto named = std::ranges::search(words, name, {}, &Phrases::Word::folded, &Phrases::Word::folded);
    if (named.empty()) return {};
    bool isCommand = false;
    for (auto next = words.cbegin(); next != named.begin();) {
        auto verb = running.lengthAt(next, named.begin());
        auto other =
            std::max(courtesies.lengthAt(next, named.begin()), routineWords.lengthAt(next, named.begin()));
        if (verb == 0 && other == 0) return {};
        isCommand |= verb > other;
        next += std::max(verb, other);
    }
    // Without a verb such as "run", further words are about the routine and do not start it.
    Place next = named.end(), end = words.cend();
    while (auto length = closings.lengthAt(next, end)) next += length;
    return isCommand || next == end ? std::optional(end - next) : std::nullopt;
}

bool asksToRun(const QString& request, const QString& routine) {
    return wordsBesideRunning(request, routine).has_value();
}

bool asksOnlyToRun(const QString& request, const QString& routine) {
    return wordsBesideRunning(request, routine) == 0;
}

} // namespace orvane
