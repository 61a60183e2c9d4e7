#include "ui/island/IslandCard.h"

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

ApprovalItem ApprovalItem::of(const IslandState::Approval& approval, AppLanguage language) {
    const QString& tool = approval.call.name;
    Key title = tool == "type_text"   ? Key::willType
                : tool == "run_shell" ? Key::uiWillRunCommand
                                      : Key::awaitingApproval;
    ApprovalItem item;
    item.id = approval.id;
    item.tool = tool;
    item.title = L10n::text(title, language);
    if (title != Key::awaitingApproval)
        item.subtitle =
            L10n::text(approval.dangerous ? Key::uiRunsOnYourMac : Key::awaitingApproval, language);
    item.icon = approval.dangerous    ? "exclamationmark.triangle.fill"
                : tool == "type_text" ? "keyboard.fill"
                                      : "hand.raised.fill";
    item.tint = approval.dangerous ? OrvaneTheme::danger : OrvaneTheme::approval;
    item.preview = StepTexts::preview(approval.call);
    item.isCommand = tool == "run_shell";
    item.approvesHere = !isApprovedInPreview(tool);
    item.readyAt = approval.readyAt;
    return item;
}

QString IslandCard::kindName() const { return QMetaEnum::fromType<Kind>().valueToKey(kind); }

} // namespace orvane
