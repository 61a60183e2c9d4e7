#include "HandScenes.h"

#include "foundation/L10n.h"
#include "ui/phantom/PhantomCardModel.h"

namespace orvane {

void HandScenes::takeAll(AppLanguage language, const Take& take) {
    bool vietnamese = language == AppLanguage::vi;
    SystemClock clock;
    auto show = [&](const char* name, const std::function<void(PhantomCardModel&)>& set) {
        PhantomCardModel card(clock);
        card.onAsk = [](const QString&) { return false; };
        set(card);
        take(QString("hand-card-") + name, "qt-project.org/imports/Orvane/phantom/PhantomCardView.qml",
             {{"card", QVariant::fromValue(&card)}});
    };
    auto happens = [&](PhantomCardModel& card, AgentEvent::Event event) { card.apply(event, language); };
    auto tool = std::make_shared<const Tool>(Tool{.tier = SecurityTier::dangerous});

    show("asking", [](PhantomCardModel&) {});
    show("busy", [&](PhantomCardModel& card) {
        card.setQuestion(vietnamese ? "Chuyến tàu này mấy giờ đến Huế, và còn vé nằm không?"
                                    : "When does this train arrive in Huế, and is there a berth left?");
        card.ask();
    });
    show("working", [&](PhantomCardModel& card) {
        happens(card, AgentEvent::Progress{vietnamese ? "Đang tìm trên web…" : "Searching the web…"});
    });
    show("answered", [&](PhantomCardModel& card) {
        happens(card,
                AgentEvent::Answer{vietnamese ? "Tàu SE3 đến Huế lúc 08:48. Khoang sáu còn bốn giường nằm."
                                              : "Train SE3 arrives in Huế at 08:48. Coach six has four "
                                                "berths left."});
    });
    show("approval", [&](PhantomCardModel& card) {
        happens(card, AgentEvent::AwaitingApproval{
                          {"write_file", {{"path", "~/Documents/train.md"}, {"content", "SE3, 08:48, Huế"}}},
                          QUuid::createUuid(),
                          {},
                          tool});
    });
    show("failed", [&](PhantomCardModel& card) {
        happens(card, AgentEvent::Failed{L10n::text(L10n::Key::cardNotCaptured, language)});
    });
}

} // namespace orvane
