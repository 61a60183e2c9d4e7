#include "screen/Irreversible.h"

#include "base/Text.h"
#include "platform/ControlNumber.h"
#include "safety/ControlWords.h"
#include "safety/SendGuard.h"
#include "safety/Stakes.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>

namespace orvane {

using Element = ScreenSnapshot::Element;
using ControlWords::Effect;

namespace {

constexpr int longestSubject = 600;

// A control has its own words; what stands around it says what they mean.
bool isControl(const ElementFacts& element) {
    static const std::set<Role> controls{Role::button,   Role::menuButton,  Role::menuItem, Role::popUpButton,
                                         Role::checkBox, Role::radioButton, Role::tab};
    return controls.contains(element.role);
}

bool isAlike(const Element& one, const Element& other) {
    return one.role == other.role && one.label() == other.label();
}

using Elements = std::vector<const Element*>;

// What is written in a part of the window, in reading order: nothing of the controls in it.
Elements writtenIn(std::span<const Element> elements, const Element& control) {
    Elements written;
    for (size_t i = 0; i < elements.size();) {
        const auto& one = elements[i];
        bool isOfControl = isControl(one) || isAlike(one, control);
        if (!isOfControl && !one.isSecure() && ScreenSnapshot::says(one.name())) written.push_back(&one);
        i += isOfControl ? size_t(one.end - one.index) : 1;
    }
    return written;
}

// Each text once: a row often has the name of what stands in it.
QString joined(const Elements& elements) {
    std::vector<QString> texts;
    for (const auto* one : elements) {
        auto text = one->name().simplified();
        bool isKnown = std::ranges::any_of(texts, [&](const QString& known) { return known.contains(text); });
        if (!isKnown) texts.push_back(text);
    }
    return ScreenSnapshot::clip(Text::joined(texts, " · "), longestSubject);
}

// ---- Dialogs and forms

// The dialog in which the control stands: one in the window, or the window itself.
const Element* dialogAround(const Element& control, const ScreenSnapshot& look) {
    for (const auto* one : look.ancestors(control.index)) {
        if (one->role == Role::dialog || one->subrole == Subrole::dialog) return one;
    }
    return nullptr;
}

const Element* pageAround(const Element& control, const ScreenSnapshot& look) {
    for (const auto* one : look.ancestors(control.index)) {
        if (one->role == Role::webArea) return one;
    }
    return nullptr;
}

// Says yes to whatever the window asks.
bool agrees(const Element& control) {
    static const Phrases words{
        "yes",      "ok",        "okay",       "continue", "proceed",      "replace", "confirm",
        "accept",   "agree",     "i agree",    "apply",    "next",         "finish",  "done",
        "complete", "submit",    "do it",      "go ahead", "i understand", "got it",  "replace all",
        "có",       "đồng ý",    "tiếp tục",   "xác nhận", "thay thế",     "vâng",    "chấp nhận",
        "hoàn tất", "tiếp theo", "hoàn thành", "tôi hiểu", "thay",         "áp dụng", "gửi"};
    return !ElementRoles::editable.contains(control.role)
           && words.contains(Text::joined(Text::words(control.label()), " "));
}

// The other controls beside it in its page or dialog, with no text between.
Elements beside(const Element& control, const ScreenSnapshot& look) {
    Elements row;
    auto goesOn = [&](const Element& one) {
        if (look.isInsideControl(one)) return true;
        bool parts = ElementRoles::text.contains(one.role) || ElementRoles::editable.contains(one.role)
                     || one.role == Role::link;
        if (parts && ScreenSnapshot::says(one.name())) return false;
        if (isControl(one) && one.role != Role::checkBox && one.subrole != Subrole::windowButton)
            row.push_back(&one);
        return true;
    };
    const auto* around = dialogAround(control, look);
    if (!around) around = pageAround(control, look);
    int first = around ? around->index : 0, end = around ? around->end : int(look.elements.size());
    for (int i = control.index - 1; i > first && goesOn(look.elements[size_t(i)]);) --i;
    for (int i = control.end; i < end && goesOn(look.elements[size_t(i)]);) ++i;
    return row;
}

// What the control answers: the words of its dialog, or what is written right before it, as pages draw dialogs of their own.
QString matter(const Element& control, const ScreenSnapshot& look) {
    // A question has a few buttons; a window full of settings may speak of anything.
    constexpr int mostControls = 8;
    if (const auto* dialog = dialogAround(control, look)) {
        auto inside = look.subtree(dialog->index);
        if (std::ranges::count_if(inside, isControl) <= mostControls)
            return look.windowTitle + ". " + joined(writtenIn(inside, control));
    }
    constexpr size_t mostTexts = 4;
    const auto* page = pageAround(control, look);
    if (!page) return {};
    auto before = writtenIn(look.subtree(page->index).first(size_t(control.index - page->index)), control);
    std::erase_if(before, [](const Element* one) {
        return one->role == Role::link || one->role == Role::searchField
               || Text::isLongerThan(one->name(), 200);
    });
    if (before.size() > mostTexts) before.erase(before.begin(), before.end() - mostTexts);
    return joined(before);
}

// A field stands among the texts right before it: it takes what was written there.
bool followsField(const Element& control, const ScreenSnapshot& look) {
    int texts = 0;
    for (int i = control.index - 1; i >= 0 && texts < 3; --i) {
        const auto& one = look.elements[size_t(i)];
        if (one.role == Role::webArea) break;
        if (ElementRoles::editable.contains(one.role) && one.role != Role::searchField) return true;
        texts += ElementRoles::text.contains(one.role);
    }
    return false;
}

// What is at stake where the control's own words do not tell.
//
// Who asks before doing something leaves a way out. So whatever stands beside a "Cancel" or a "Not now" and says neither
// that it shows something nor that it leaves all as it is decides, in whatever words. Else the texts must speak of money, of
// a loss or of others.
std::optional<Irreversible::Kind> kindOfMatter(const Element& control, const ScreenSnapshot& look) {
    using enum Irreversible::Kind;
    static const std::set<Role> deciding{Role::button, Role::menuButton, Role::image};
    static const Phrases showing{"save", "open", "show", "view", "details",  "help",     "edit",
                                 "lưu",  "mở",   "hiện", "xem",  "chi tiết", "trợ giúp", "sửa"};
    static const Phrases trying{"preview",   "review",  "save draft", "test first",
                                "xem trước", "xem lại", "lưu nháp"};
    auto label = control.label();
    bool isYes = agrees(control), decides = deciding.contains(control.role) || look.isLabelledBox(control);
    if (!(decides || isYes) || look.hasAncestor(control.index, Role::toolbar)) return {};
    if (decides && ControlWords::insists(label)) return payment;

    auto row = beside(control, look);
    bool hasWayOut = std::ranges::any_of(row, [](const Element* one) {
        return ControlWords::leavesAsItIs(one->label()) || trying.contains(one->label());
    });
    constexpr size_t many = 3;
    constexpr size_t pictures = 5;
    if (decides && row.size() < pictures && ControlWords::isPictureOnly(label)) return payment;
    const auto* dialog = dialogAround(control, look);
    const auto* page = pageAround(control, look);
    auto isField = [](const Element& one) {
        return ElementRoles::editable.contains(one.role) || ControlNumber::isHeldBy(one.role);
    };
    bool asksForWords = dialog ? std::ranges::any_of(look.subtree(dialog->index), isField)
                               : page && followsField(control, look);
    bool answersApp = hasWayOut && dialog && !page && !asksForWords;
    bool isHarmless = answersApp ? ControlWords::leavesAsItIs(label) || showing.isIn(label)
                                 : ControlWords::isHarmless(label) || ControlWords::leavesAsItIs(label);
    auto answer = Stakes::answer(label);
    if (isHarmless && answer != Stakes::Answer::no) return {};

    // The colours of a shirt, the tools of an editor, what stands beside "Pay": none of them decides.
    bool isNamedBeside = std::ranges::any_of(row, [](const Element* one) {
        return SendGuard::deletes(one->label(), one->role) || SendGuard::commits(one->label(), one->role)
               || SendGuard::click(one->label(), one->role).isBlocked();
    });
    bool isAnswer = isYes || answer == Stakes::Answer::no;
    if (!isAnswer && (row.size() >= many || isNamedBeside)) return {};

    auto text = matter(control, look);
    auto stake = Stakes::in(text, answer);
    if (stake == Stakes::Kind::money) return payment;
    if (stake && (isAnswer || hasWayOut || dialog || text.contains('?')))
        return stake == Stakes::Kind::loss ? deletion : payment;
    // Every site asks for these, and they are gone with a click.
    bool isAboutCookies = page && text.contains("cookie", Qt::CaseInsensitive);
    bool isQuestion = answersApp || (hasWayOut && page && !isYes && !asksForWords && !isAboutCookies);
    return isQuestion && answer != Stakes::Answer::no && !text.isEmpty() ? std::optional(payment)
                                                                         : std::nullopt;
}

// "Total: $53.20".
bool isTotal(const QString& text) {
    static const Phrases words{"total", "amount due", "to pay",     "you pay",
                               "tổng",  "tổng cộng",  "thành tiền", "phải trả"};
    return !Text::isLongerThan(text, 120) && words.isIn(text) && Stakes::namesMoney(text);
}

// The lines of a page that name a total: a text alone, or one with its amount right behind it.
std::vector<QString> totals(const Element& page, const ScreenSnapshot& look) {
    std::vector<QString> lines;
    auto inside = look.subtree(page.index);
    for (size_t i = 0; i < inside.size(); ++i) {
        auto text = inside[i].name().simplified();
        if (!isTotal(text) && i + 1 < inside.size()) text += " " + inside[i + 1].name().simplified();
        if (isTotal(text) && !std::ranges::count(lines, text)) lines.push_back(text);
    }
    return lines;
}

bool asksForCard(const Element& page, const ScreenSnapshot& look) {
    static const Phrases cards{"card number",   "credit card", "cvv",       "cvc",
                               "security code", "số thẻ",      "mã bảo mật"};
    return std::ranges::any_of(look.subtree(page.index), [](const Element& one) {
        return ElementRoles::editable.contains(one.role) && cards.isIn(one.label());
    });
}

// ---- What it is done to

// Of a list whose rows have no frame around them: what stands level with the control, and nearer to it than to another
// that does the same; else what is read between the one before it and itself.
Elements ownPart(std::span<const Element> elements, const Element& control) {
    Elements alike;
    for (const auto& one : elements) {
        if (isAlike(one, control)) alike.push_back(&one);
    }
    auto written = writtenIn(elements, control);
    auto isLevel = [&](const Element* one) {
        if (!one->frame || !control.frame) return false;
        auto middle = control.frame->center();
        if (middle.y() < one->frame->top() || middle.y() > one->frame->bottom()) return false;
        auto away = [&](const Element* other) {
            return other->frame ? std::hypot(other->frame->center().x() - one->frame->center().x(),
                                             other->frame->center().y() - one->frame->center().y())
                                : std::numeric_limits<double>::max();
        };
        auto nearest = std::ranges::min_element(alike, {}, away);
        return (*nearest)->index == control.index;
    };
    Elements level;
    std::ranges::copy_if(written, std::back_inserter(level), isLevel);
    if (!level.empty()) return level;
    int before = -1;
    for (const auto* one : alike) {
        if (one->index < control.index) before = one->index;
    }
    std::erase_if(written,
                  [&](const Element* one) { return one->index < before || one->index > control.index; });
    return written;
}

// Mails and photos are often drawn as plain boxes, each with its tick; a setting stands alone in its own.
bool isOfEntry(const Element& tick, const ScreenSnapshot& look) {
    if (look.isListed(tick.index)) return true;
    if (!tick.parent || !look.elements[size_t(*tick.parent)].parent) return false;
    auto around = *look.elements[size_t(*tick.parent)].parent;
    return std::ranges::count_if(look.subtree(around),
                                 [&](const Element& one) {
                                     return one.role == Role::checkBox && one.parent != tick.parent
                                            && one.parent
                                            && look.elements[size_t(*one.parent)].parent == around;
                                 })
           > 0;
}

QString chosen(const ScreenSnapshot& look, const Element& control) {
    std::vector<QString> all;
    for (const auto& one : look.elements) {
        bool isTicked = one.role == Role::checkBox && one.value == "1" && isOfEntry(one, look);
        if (!one.selected && !isTicked) continue;
        const auto& entry = isTicked && one.parent ? look.elements[size_t(*one.parent)] : one;
        auto text = joined(writtenIn(look.subtree(entry.index), control));
        // A photo may have no other name.
        if (text.isEmpty()) text = one.label().simplified();
        if (!text.isEmpty() && !std::ranges::count(all, text)) all.push_back(text);
    }
    return ScreenSnapshot::clip(Text::joined(all, " · "), longestSubject);
}

} // namespace

std::optional<Irreversible::Kind> Irreversible::kind(const Element& control, const ScreenSnapshot& look) {
    auto label = control.label();
    if (SendGuard::commits(label, control.role)) return Kind::payment;
    if (SendGuard::deletes(label, control.role)) return Kind::deletion;
    if (pastes(control, look)) return Kind::payment;
    if (auto kind = kindOfMatter(control, look)) return kind;
    // A page has a "Next" and an "OK" for many things.
    static const Phrases onward{"continue", "proceed",  "confirm",  "complete", "finish",
                                "submit",   "tiếp tục", "xác nhận", "hoàn tất", "hoàn thành"};
    // A library renews for nothing, and most letters that one subscribes to cost nothing.
    static const Phrases lasting{"renew", "subscribe", "gia hạn"};
    const auto* page = pageAround(control, look);
    bool lasts = isControl(control) && lasting.firstInLabel(label).has_value();
    bool goesOn = page && (lasts || onward.contains(Text::joined(Text::words(label), " ")));
    bool pays = (goesOn && (asksForCard(*page, look) || !totals(*page, look).empty()))
                || (lasts && Stakes::namesMoney(label + " " + matter(control, look)));
    return pays ? std::optional(Kind::payment) : std::nullopt;
}

bool Irreversible::trusts(const Element& control, const ScreenSnapshot& look) {
    static const Phrases matters{
        // "news.example wants to open this application"
        "wants to",   "would like to",    "allow this site", "muốn mở",      "muốn dùng",
        "muốn biết",  "cho phép trang",   "install",         "add on",       "extension",
        "extensions", "permission",       "permissions",     "access to",    "access your",
        "know your",  "use your",         "authenticate",    "certificate",  "notifications",
        "tiện ích",   "cài đặt ứng dụng", "quyền truy cập",  "quyền",        "truy cập vào",
        "xác thực",   "chứng chỉ",        "biết vị trí",     "dùng máy ảnh", "dùng micrô"};
    // Here "Block" keeps the site out, and blocks nobody.
    static const Phrases harmless{"block", "learn more", "chặn", "tìm hiểu"};
    const auto* dialog = dialogAround(control, look);
    if (!isControl(control) || !dialog || pageAround(control, look)
        || ControlWords::leavesAsItIs(control.label()) || harmless.isIn(control.label()))
        return false;
    // A question has a few controls; the window of an app's settings speaks of everything.
    constexpr int mostControls = 8;
    auto inside = look.subtree(dialog->index);
    return std::ranges::count_if(inside, isControl) <= mostControls
           && matters.isIn(control.label() + ". " + joined(writtenIn(inside, control)));
}

bool Irreversible::pastes(const Element& control, const ScreenSnapshot& look) {
    static const Phrases verbs{"paste", "dán"};
    auto words = Text::words(control.label());
    bool isPaste = isControl(control) && !words.empty() && verbs.firstInLabel(words.front());
    return isPaste && std::ranges::none_of(look.elements, [&](const Element& one) {
               return one.role == Role::textArea && one.subrole != Subrole::terminal
                      && !look.hasAncestor(one.index, Role::webArea);
           });
}

bool Irreversible::reveals(const Element& control, const ScreenSnapshot& look) {
    static const Phrases shows{"show", "reveal", "view", "display", "unmask", "hiện", "hiển thị", "xem"};
    static const Phrases passwords{"password", "passwords", "passphrase", "mật khẩu"};
    auto label = control.label();
    if (ElementRoles::editable.contains(control.role) || !shows.isIn(label)) return false;
    return (passwords.isIn(label) && Text::words(label).size() <= 5)
           || (shows.contains(label) && std::ranges::any_of(look.elements, &Element::isSecure));
}

QString Irreversible::subject(const Element& control, const ScreenSnapshot& look) {
    static const std::set<Role> large{Role::window,  Role::webArea,    Role::toolbar,    Role::menu,
                                      Role::menuBar, Role::splitGroup, Role::scrollArea, Role::tabGroup};
    if (const auto* dialog = dialogAround(control, look)) {
        auto text = joined(writtenIn(look.subtree(dialog->index), control));
        if (!text.isEmpty()) return text;
    }
    std::vector<QString> all;
    bool isOneOfMany = false;
    for (const auto* around : look.ancestors(control.index)) {
        auto inside = look.subtree(around->index);
        isOneOfMany =
            std::ranges::count_if(inside, [&](const Element& one) { return isAlike(one, control); }) > 1;
        if (!isOneOfMany && large.contains(around->role)) break;
        auto beside =
            joined(isOneOfMany ? ownPart(inside, *look.element(control.index)) : writtenIn(inside, control));
        all.push_back(beside);
        if (isOneOfMany || !beside.isEmpty()) break;
    }
    const auto* page = pageAround(control, look);
    if (page && kind(control, look) == Kind::payment) {
        auto lines = totals(*page, look);
        all.insert(all.end(), lines.begin(), lines.end());
    } else if (!isOneOfMany && !look.isListed(control.index)) {
        all.push_back(chosen(look, control));
    }
    if (kindOfMatter(control, look)) all.push_back(matter(control, look));
    std::erase(all, QString());
    return Text::joined(all, " · ");
}

QString Irreversible::comparable(const QString& subject) {
    static const QRegularExpression times(
        R"(\b\d+\s*(?:s|secs?|seconds?|m|mins?|minutes?|h|hours?|giây|phút|giờ)\s+(?:ago|trước)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return QString(subject).remove(times);
}

} // namespace orvane
