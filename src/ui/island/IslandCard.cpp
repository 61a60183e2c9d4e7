/*
 * Turns steps and approvals of the island's state into plain items with their texts, icons and
 * colours already chosen. IslandModel calls these functions when it describes its card, and it
 * also takes the words of a spoken approval from ApprovalItem::of. The functions keep no state
 * between calls, and the items compare by value, which lets the model see whether a card has
 * changed.
 */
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
    // The status is the index, so a new status needs a row at the same position in the table.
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
    const QString& name = approval.call.name;
    const auto& tool = natureOf(approval.tool);
    const QString waiting = L10n::text(Key::awaitingApproval, language);
    ApprovalItem item;
    item.id = approval.id;
    item.tool = name;
    item.subtitle = approval.dangerous ? L10n::text(Key::uiRunsOnYourMac, language) : waiting;
    if (tool.asks) {
        item.title = L10n::text(*tool.asks, language);
    } else {
        // The preview alone can be ambiguous: "Firefox" may be opened or closed.
        item.title = StepTexts::title(approval.call, tool, language);
        // If the title is only the tool's name, the name moves to the subtitle and the waiting
        // text becomes the title. The pair copies both strings before either is assigned.
        if (item.title == name) std::tie(item.title, item.subtitle) = std::pair(waiting, name);
    }
    // Danger comes first: a dangerous tool that also types gets the triangle, not the keyboard.
    item.icon = approval.dangerous ? "exclamationmark.triangle.fill"
                : tool.types       ? "keyboard.fill"
                                   : "hand.raised.fill";
    item.tint = approval.dangerous ? OrvaneTheme::danger : OrvaneTheme::approval;
    // Comes after the comparison with the name above, which needs the title unaltered.
    item.title = Text::revealed(item.title);
    item.preview = Text::revealed(StepTexts::preview(approval.call, tool, language));
    item.isCommand = tool.runsCommand;
    item.approvesHere = !tool.hasPreview;
    item.readyAt = approval.readyAt;
    return item;
}

QString IslandCard::kindName() const { return QMetaEnum::fromType<Kind>().valueToKey(kind); }

} // namespace orvane
