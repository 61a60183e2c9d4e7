#include "screen/BeforePress.h"

#include "base/Text.h"
#include "request/Doubts.h"
#include "request/Understanding.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/Judge.h"
#include "screen/PersonsText.h"
#include "screen/ScreenTask.h"
#include "tools/TaskPlan.h"

namespace orvane {

using Element = ScreenSnapshot::Element;

static bool isUncalled(const Element& control, const RequestScope& scope) {
    return scope->part<Understanding>().onlyAsks() && !scope->context.wasSaid(control.label());
}

// Nobody can know what "Claim" does. But where nobody is signed in, it does nothing in the person's name.
static bool mayChangePage(const Element& control, const ScreenSnapshot& look) {
    static const Phrases account{"log out",   "sign out",  "account", "profile", "inbox",
                                 "đăng xuất", "tài khoản", "hồ sơ",   "hộp thư"};
    auto isAccount = [&](const Element& one) {
        return ElementRoles::acts(one.role) && account.isIn(one.label()) && !look.siteOf(one.index).isEmpty();
    };
    return (control.role == Role::button || control.role == Role::checkBox)
           && !look.siteOf(control.index).isEmpty() && !PressWords::onlyShow(control.label())
           && !PressWords::leaveAsItIs(control.label()) && std::ranges::any_of(look.elements, isAccount);
}

// Whether a press changes a tick of the app itself: its own, or the only control in a row. In a toolbar it only changes what is
// shown.
static bool setsApp(const Element& control, const ScreenSnapshot& look) {
    auto isTick = [](const Element& one) {
        return one.role == Role::checkBox || one.role == Role::radioButton;
    };
    auto isControl = [](const Element& one) { return ElementRoles::acts(one.role); };
    auto inside = look.subtree(control.index);
    bool isTicked = control.role == Role::row ? std::ranges::count_if(inside, isControl) == 1
                                                    && std::ranges::count_if(inside, isTick) == 1
                                              : isTick(control);
    return isTicked && !look.hasAncestor(control.index, Role::toolbar)
           && (look.siteOf(control.index).isEmpty() || ComposeReader::isInPageOfApp(control, look));
}

QString BeforePress::uncalled(const Element& control, const ScreenSnapshot& look, const RequestScope& scope) {
    auto site = look.siteOf(control.index);
    return L10n::format(L10n::Key::writesForQuestion, scope->part<TaskPlan>().language,
                        {site.isEmpty() ? look.appName : site});
}

std::optional<QString> BeforePress::doubt(const Element& control, const ScreenSnapshot& look,
                                          const RequestScope& scope) {
    auto label = control.label();
    if (!mayChangePage(control, look) || !isUncalled(control, scope)
        || !scope->part<Doubts>().isNew("press " + label))
        return {};
    return "the person only asked something, and " + ScreenSnapshot::quoted(label, 60)
           + " may change something on " + look.siteOf(control.index)
           + ". Call again if it only shows what they asked about.";
}

QString BeforePress::question(const Element& control, const ScreenSnapshot& look, const RequestScope& scope) {
    static const Phrases runs{"run",   "step", "execute",  "build",    "compile",
                              "debug", "chạy", "thực thi", "biên dịch"},
        saves{"save", "lưu"}, all{"all", "tất cả"}, reloads{"reload", "refresh", "tải lại"},
        resets{"reset", "clear form", "đặt lại"};
    auto label = control.label();
    bool acts = ElementRoles::acts(control.role), isOfSite = !look.siteOf(control.index).isEmpty();
    bool isRun = acts && runs.isWrittenIn(label);
    // "Save As…" only opens a dialog, and that one asks before it replaces a file.
    bool isSaved = acts && saves.begins(label) && !label.endsWith("…") && !label.endsWith("...")
                   && !FileDialog::isIn(look);
    constexpr int mostShown = 600;
    std::vector<QString> lost, texts;
    // "Save All", and the question of a window that closes.
    bool savesAll = all.isIn(label) || look.elements.front().subrole == Subrole::dialog;
    if (isSaved) lost = PersonsText::lostBySave(look, savesAll, scope);
    bool hasText = false;
    for (const auto& one : look.elements) {
        auto text = one.value.value_or("").trimmed();
        hasText |= ElementRoles::editable.contains(one.role) && !look.hasAncestor(one.index, Role::toolbar);
        bool isOnPage = one.role == Role::textArea && !look.siteOf(one.index).isEmpty() && !text.isEmpty();
        if (acts && isOnPage && (isOfSite ? resets : reloads).begins(label)) lost.push_back(text);
    }
    if (isRun) texts = PersonsText::written(look, scope);
    for (const auto& text : lost) texts.push_back(PersonsText::replacing(text, mostShown, scope));
    if (!texts.empty()) return Text::joined(texts, "\n").trimmed();
    // A question about the page in front needs no button on another, where the person may be signed in.
    bool isOnOtherPage = scope->part<ScreenTask>().hasChangedTab && mayChangePage(control, look);
    if (isUncalled(control, scope) && (isRun || isSaved || isOnOtherPage || setsApp(control, look)))
        return uncalled(control, look, scope);
    // Some apps do not tell what their documents hold, and a file manager starts programs.
    bool isBlind = !hasText && !isOfSite && isTool(control, look) && !scope->context.wasSaid(label);
    bool hasSheet = std::ranges::count(look.elements, Role::table, &Element::role) > 0;
    bool isChanged = isSaved && !hasSheet && scope->part<PersonsText::Known>().hasActed;
    bool isHidden = isBlind && (isRun || isChanged);
    return isHidden ? L10n::text(L10n::Key::cannotSee, scope->part<TaskPlan>().language) : QString();
}

} // namespace orvane
