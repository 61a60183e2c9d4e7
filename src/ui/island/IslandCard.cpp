#include "ui/island/IslandCard.h"

#include "base/Text.h"
#include "foundation/L10n.h"
#include "ui/theme/OrvaneTheme.h"

#include <QMetaEnum>

namespace orvane {

using L10n::Key;

StepItem StepItem::of(const IslandState::Step& step) {
    struct Look {
        const char* icon;
        QColor color;
    };
    // In the order of the statuses: running, done, failed, waiting.
    static const Look looks[] = {
        {"circle.dotted", OrvaneTheme::thinkingB},
        {"checkmark", OrvaneTheme::success},
        {"xmark", OrvaneTheme::danger},
        {"hand.raised.fill", OrvaneTheme::approval},
    };
    const Look& look = looks[int(step.status)];
    return {step.title, step.detail.value_or(QString()), look.icon, look.color,
            step.status == IslandState::Step::Status::running};
}

QVariantList StepItem::listOf(const std::vector<IslandState::Step>& steps) {
    QVariantList items;
    for (const auto& step : steps) items.append(QVariant::fromValue(of(step)));
    return items;
}

QString StepItem::summary(const std::vector<IslandState::Step>& steps, AppLanguage language) {
    auto done = std::count_if(steps.begin(), steps.end(), [](const IslandState::Step& step) {
        return step.status == IslandState::Step::Status::done;
    });
    return L10n::format(Key::stepsDone, language, {qint64(done)});
}

ApprovalItem ApprovalItem::of(const IslandState::Approval& approval, AppLanguage language) {
    const QString& tool = approval.call.name;
    const QString waiting = L10n::text(Key::awaitingApproval, language);
    ApprovalItem item;
    item.id = approval.id;
    item.tool = tool;
    item.subtitle = approval.dangerous ? L10n::text(Key::uiRunsOnYourMac, language) : waiting;
    if (tool == "type_text") {
        item.title = L10n::text(Key::willType, language);
    } else if (tool == "run_shell") {
        item.title = L10n::text(Key::uiWillRunCommand, language);
    } else {
        // The preview alone may not say it: "Firefox" can be opened and closed.
        item.title = StepTexts::title(approval.call, language);
        if (item.title == tool) std::tie(item.title, item.subtitle) = std::pair(waiting, tool);
    }
    item.icon = approval.dangerous    ? "exclamationmark.triangle.fill"
                : tool == "type_text" ? "keyboard.fill"
                                      : "hand.raised.fill";
    item.tint = approval.dangerous ? OrvaneTheme::danger : OrvaneTheme::approval;
    item.title = Text::revealed(item.title);
    item.preview = Text::revealed(StepTexts::preview(approval.call));
    item.isCommand = tool == "run_shell";
    item.isReadWhole = StepTexts::isCarriedOut(tool);
    item.approvesHere = !isApprovedInPreview(tool);
    item.readyAt = approval.readyAt;
    return item;
}

QString IslandCard::kindName() const { return QMetaEnum::fromType<Kind>().valueToKey(kind); }

} // namespace orvane
