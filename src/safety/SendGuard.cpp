#include "safety/SendGuard.h"

#include "base/Text.h"

#include <QSet>

#include <algorithm>

namespace orvane::SendGuard {

const Phrases searchWords{"search", "find",     "address and search bar", "url", "go to",
                          "tìm",    "tìm kiếm", "thanh địa chỉ"};

const Phrases guardedFieldWords{"card number",   "credit card", "cvv",        "cvc",
                                "security code", "expiry",      "expiration", "account number",
                                "iban",          "swift",       "otp",        "verification code",
                                "one-time",      "pin",         "số thẻ",     "mã bảo mật",
                                "ngày hết hạn",  "cccd",        "cmnd",       "căn cước",
                                "số tài khoản",  "mã otp",      "mã xác thực"};

namespace {

const std::initializer_list<QString> callPhrases{
    "call",        "voice call", "video call", "start a call", "start a voice call", "start a video call",
    "dial",        "ring",       "gọi",        "gọi điện",     "gọi thoại",          "gọi video",
    "bắt đầu gọi", "cuộc gọi"};

const std::initializer_list<QString> sendPhrases{"send",
                                                 "send now",
                                                 "send message",
                                                 "send email",
                                                 "press enter to send",
                                                 "reply all and send",
                                                 "gửi",
                                                 "gửi đi",
                                                 "gửi ngay",
                                                 "gửi tin",
                                                 "gửi tin nhắn",
                                                 "gửi thư",
                                                 "nhấn enter để gửi"};

const std::initializer_list<QString> postPhrases{
    "post",     "publish",  "share",        "share now", "tweet",    "comment", "allow",        "authorize",
    "confirm",  "merge",    "create issue", "đăng",      "đăng bài", "chia sẻ", "chia sẻ ngay", "bình luận",
    "cho phép", "xác nhận", "submit",       "nộp",       "nộp đơn",  "nộp bài"};

const Phrases callWords(callPhrases), sendWords(sendPhrases), postWords(postPhrases);

// A window has thousands of labels, and nearly all of them hold none of these.
const QSet<QString> firstWords = [] {
    QSet<QString> words;
    for (const auto& phrases : {callPhrases, sendPhrases, postPhrases}) {
        for (const auto& phrase : phrases) words.insert(Phrases::wordsOf(phrase).front().folded);
    }
    return words;
}();

// Whole labels that look like the above but only open a list or a setting.
const Phrases harmlessPhrases{"send feedback", "gửi phản hồi", "call log",       "nhật ký cuộc gọi",
                              "missed call",   "cuộc gọi nhỡ", "scheduled send", "sent",
                              "đã gửi",        "outbox",       "hộp thư đi"};

const Phrases deleteWords{"delete",
                          "delete forever",
                          "remove",
                          "discard",
                          "discard draft",
                          "discard drafts",
                          "trash",
                          "move to trash",
                          "empty trash",
                          "erase",
                          "unsend",
                          "xoá",
                          "xoá vĩnh viễn",
                          "gỡ bỏ",
                          "thu hồi",
                          "bỏ bản nháp",
                          "huỷ bản nháp",
                          "thùng rác",
                          "chuyển vào thùng rác",
                          "dọn sạch thùng rác",
                          "loại bỏ"};

const Phrases commitWords{
    "pay",           "pay now",         "purchase",           "buy now",  "place order",
    "checkout",      "confirm payment", "transfer",           "wire",     "authorize",
    "confirm order", "thanh toán",      "mua ngay",           "đặt hàng", "xác nhận thanh toán",
    "chuyển tiền",   "chuyển khoản",    "xác nhận giao dịch", "uỷ quyền", "ủy quyền"};

// Fields in which Return sends what is written there.
const Phrases composerWords{
    "message",  "write a message", "type a message", "aa",       "reply",        "comment",
    "chat",     "message body",    "body",           "compose",  "nhắn tin",     "tin nhắn",
    "soạn tin", "trả lời",         "bình luận",      "nội dung", "nội dung thư", "viết"};

Verdict blocked(Kind kind, const QString& reason) { return {kind, reason}; }

bool takesText(Role role) { return ElementRoles::editable.contains(role); }

// Most tick boxes only state something: "I confirm that…", "Send me a copy". One that shares or allows begins with that.
bool onlyStates(const QString& label, Role role) {
    if (role != Role::checkBox && role != Role::radioButton) return false;
    QString said;
    for (const auto& word : Text::words(label)) {
        said += said.isEmpty() ? word : " " + word;
        if (postWords.contains(said)) return false;
    }
    return !callWords.contains(said) && !sendWords.contains(said);
}

bool isIrreversible(const QString& label, Role role, const Phrases& phrases) {
    // A long label is running text and no control.
    return !takesText(role) && !Text::isLongerThan(Text::fold(label), 60) && phrases.firstInLabel(label);
}

} // namespace

static constexpr const char* kinds[] = {"email", "message", "call", "post"};

QString rawValue(Kind kind) { return kinds[int(kind)]; }

std::optional<Kind> kind(const QString& rawValue) {
    auto found = std::find(std::begin(kinds), std::end(kinds), rawValue);
    return found == std::end(kinds) ? std::nullopt : std::optional(Kind(found - std::begin(kinds)));
}

Verdict click(const QString& label, Role role) {
    // A click into a field only places the cursor.
    if (takesText(role)) return {};
    auto words = Phrases::wordsOf(label);
    if (std::ranges::none_of(words, [](const auto& word) { return firstWords.contains(word.folded); }))
        return {};
    if (harmlessPhrases.contains(Text::joined(Text::words(label), " ")) || onlyStates(label, role)) return {};
    if (auto phrase = callWords.firstInLabel(label)) {
        return blocked(Kind::call, "“" + label + "” starts a call (" + *phrase + ")");
    }
    if (auto phrase = sendWords.firstInLabel(label)) {
        return blocked(Kind::message, "“" + label + "” sends (" + *phrase + ")");
    }
    if (auto phrase = postWords.firstInLabel(label)) {
        return blocked(Kind::post, "“" + label + "” posts (" + *phrase + ")");
    }
    return {};
}

Verdict key(const QString& key, const Focus& focus) {
    auto pressed = key.toLower();
    pressed.removeIf([](QChar c) { return c.isSpace(); });
    bool isSpace = pressed == "space";
    bool isChord = pressed.contains('+');
    static const std::set<QString> submitKeys{"return",      "enter",      "cmd+return",     "cmd+enter",
                                              "ctrl+return", "ctrl+enter", "command+return", "command+enter"};
    if (!isSpace && !submitKeys.contains(pressed)) return {};

    QString name = isSpace ? "Space" : "Return";
    if (!focus.role) return blocked(Kind::message, name + " with nothing readable in focus could send");
    if (takesText(*focus.role)) {
        if (isSpace) return {};
        if (isChord) return blocked(Kind::message, key + " sends or submits");
        if (*focus.role == Role::searchField || focus.inToolbar || searchWords.isIn(focus.label)) return {};
        if (focus.typedHere) {
            return blocked(Kind::message, "Return would submit the text Orvane just typed there");
        }
        if (composerWords.isIn(focus.label)) {
            return blocked(Kind::message, "Return in “" + focus.label + "” sends what is written there");
        }
        if (focus.windowHasSendControl) {
            return blocked(Kind::message, "Return in a text box next to a send button could send it");
        }
        return {};
    }
    if (ElementRoles::actionable.contains(*focus.role)) return click(focus.label, *focus.role);
    return blocked(Kind::message, name + " with no field or button in focus (only "
                                      + ElementRoles::name(*focus.role) + ") could send");
}

bool deletes(const QString& label, Role role) { return isIrreversible(label, role, deleteWords); }
bool commits(const QString& label, Role role) { return isIrreversible(label, role, commitWords); }

} // namespace orvane::SendGuard
