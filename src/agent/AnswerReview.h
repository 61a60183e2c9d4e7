// What speaks against an answer before the person sees it. The model hears of each kind of fault once, and answers again.
#pragma once

#include "agent/Deeds.h"
#include "request/RequestScope.h"

namespace orvane {

class AnswerReview {
public:
    // A remark for those who watch, and what the model is told.
    struct Objection {
        QString remark;
        QString message;
    };
    // Shows the model the tools that can do what is left, and names them in a sentence. Empty where none fits.
    using OfferTools = std::function<QString(const HonestyFilter::Wish&, const std::vector<Order>&)>;

    // `request`: the person's own words; `language`: the one they read.
    AnswerReview(RequestScope scope, const QString& request, std::optional<AppLanguage> language,
                 OfferTools offerTools);

    std::optional<Objection> objection(const QString& answer);

private:
    std::optional<Objection> whatIsNotTrue(const QString& answer);
    std::optional<Objection> whatWasNotTried(const QString& answer);
    std::optional<Objection> whatWasAddedUpByHead(const QString& answer);
    std::optional<Objection> whatCannotBeRead(const QString& answer);
    static bool isNew(bool& told) { return !std::exchange(told, true); }

    const RequestScope m_scope;
    const QString m_request;
    const std::optional<AppLanguage> m_language;
    const OfferTools m_offerTools;
    const Deeds& m_deeds;

    bool m_toldOfSendClaim = false;
    bool m_toldOfDenial = false;
    bool m_toldOfUnproven = false;
    bool m_toldThatNothingWasDone = false;
    bool m_toldToTry = false;
    bool m_toldToCalculate = false;
    int m_toldOfLanguage = 0;
};

} // namespace orvane
