#include "safety/SendGuard.h"

#include "base/Text.h"
#include "safety/ControlWords.h"
#include "safety/Stakes.h"

#include <QRegularExpression>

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

using ControlWords::Effect;

// Whole labels that look like the above but only open a list or a setting.
const Phrases harmlessPhrases{"send feedback", "gửi phản hồi", "call log",       "nhật ký cuộc gọi",
                              "missed call",   "cuộc gọi nhỡ", "scheduled send", "sent",
                              "đã gửi",        "outbox",       "hộp thư đi"};

// Fields in which Return sends what is written there.
const Phrases composerWords{
    "message",  "write a message", "type a message", "aa",       "reply",        "comment",
    "chat",     "message body",    "body",           "compose",  "nhắn tin",     "tin nhắn",
    "soạn tin", "trả lời",         "bình luận",      "nội dung", "nội dung thư", "viết"};

Verdict blocked(Kind kind, const QString& reason) { return {kind, reason}; }

bool takesText(Role role) { return ElementRoles::editable.contains(role); }

// What a control does by its words. The longer a kind of control's labels are in other apps, the less a single word in
// them says: a row of a mailbox quotes whole sentences.
std::vector<ControlWords::Found> effects(const QString& label, Role role) {
    using enum Role;
    // A click into a field only places the cursor, and one on a tab only shows what is there.
    if (takesText(role) || role == tab) return {};
    // "Allow:" before a list names what is chosen there; some apps have a switch for the list.
    static const std::set<Role> lists{checkBox, popUpButton, menuButton};
    if (lists.contains(role) && label.trimmed().endsWith(':')) return {};
    auto found = ControlWords::in(label);
    constexpr size_t fewWords = 4;
    bool isShort = !found.empty() && Text::words(label).size() <= fewWords;
    std::erase_if(found, [&](const ControlWords::Found& one) {
        switch (role) {
        case row:
        case cell:
            return !(one.isWhole || (one.isFirst && isShort)) || one.isButtonOnly
                   || (one.isWhole && one.effect == Effect::call);
        // Most tick boxes only state something: "I confirm that…", "Send me a copy". One that shares or allows begins
        // with that.
        case checkBox:
        case radioButton:
            return !one.isWhole && !(one.begins && one.effect == Effect::post && one.wording != "allow");
        case group:
        case heading:
        case image:
        case link:
        case staticText:
            return !one.isFirst || one.isButtonOnly;
        default:
            return false;
        }
    });
    return found;
}

std::optional<QString> wording(const std::vector<ControlWords::Found>& found, Effect effect) {
    auto one = std::ranges::find(found, effect, &ControlWords::Found::effect);
    return one == found.end() ? std::nullopt : std::optional(one->wording);
}

bool isIrreversible(const QString& label, Role role, Effect effect) {
    // A long label is running text and no control.
    return !Text::isLongerThan(Text::fold(label), 60) && wording(effects(label, role), effect);
}

// "$4.99" on a button of an app store, "Join now for $9", "Get · ₸ 4 990".
bool isPrice(const QString& label) {
    static const Phrases bounds{"under", "over", "from", "up to", "dưới", "trên", "từ", "đến"};
    static const QRegularExpression word(R"((?<!\p{L})\p{L}+)"),
        deed(R"(\bfor[^\p{L}]*$)", QRegularExpression::CaseInsensitiveOption);
    auto rest = Stakes::withoutMoney(label);
    return rest != label && (rest.contains(deed) || (rest.count(word) <= 1 && !bounds.isIn(label)));
}

} // namespace

static constexpr const char* kinds[] = {"email", "message", "call", "post"};

QString rawValue(Kind kind) { return kinds[int(kind)]; }

std::optional<Kind> kind(const QString& rawValue) {
    auto found = std::find(std::begin(kinds), std::end(kinds), rawValue);
    return found == std::end(kinds) ? std::nullopt : std::optional(Kind(found - std::begin(kinds)));
}

Verdict click(const QString& label, Role role) {
    auto found = effects(label, role);
    if (found.empty() || harmlessPhrases.contains(Text::joined(Text::words(label), " "))) return {};
    if (auto word = wording(found, Effect::call))
        return blocked(Kind::call, "“" + label + "” starts a call (" + *word + ")");
    if (auto word = wording(found, Effect::send))
        return blocked(Kind::message, "“" + label + "” sends (" + *word + ")");
    // "Confirm and pay" is about the money.
    bool isMore = wording(found, Effect::pay) || wording(found, Effect::remove);
    if (auto word = wording(found, Effect::post); word && !isMore)
        return blocked(Kind::post, "“" + label + "” posts (" + *word + ")");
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
    // Mail programs send by it from any button or list in the window.
    if (isChord) return blocked(Kind::message, key + " sends or submits");
    if (takesText(*focus.role)) {
        if (isSpace) return {};
        // "Message #job-search" is none.
        bool searches = focus.searches || searchWords.contains(focus.label.trimmed());
        if (*focus.role == Role::searchField || focus.inToolbar || searches) return {};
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

bool deletes(const QString& label, Role role) { return isIrreversible(label, role, Effect::remove); }
bool commits(const QString& label, Role role) {
    bool isButton = role == Role::button && !Text::isLongerThan(label, 60);
    return isIrreversible(label, role, Effect::pay) || (isButton && isPrice(label));
}

} // namespace orvane::SendGuard
