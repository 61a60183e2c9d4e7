// What speaks against a call that the model wants to make, though the tool would do it: nobody asked for that, or not now. The
// model hears of it once for each tool. Whoever insists may have understood the person better than we, and has them asked.
#pragma once

#include "agent/AnswerReview.h"

namespace orvane {

class CallReview {
public:
    struct Services {
        RequestScope scope;
        Clock& clock;
        // What the request asks for later is to be done now.
        bool isDue = false;
        // As for answers.
        std::function<QString(const HonestyFilter::Wish&)> offerTools;
        // Shows the model the tool that does something later, and gives its name.
        std::function<std::optional<QString>()> showScheduler;
    };
    explicit CallReview(Services services) : m_services(std::move(services)) {}

    using Objection = AnswerReview::Objection;
    std::optional<Objection> objection(const Tool& tool);
    // It was told, and insists: then the person decides.
    bool mustAsk(const Tool& tool) const { return m_told.contains(tool.name); }

private:
    std::optional<QString> whyUnasked(const Tool& tool, const HonestyFilter::Wish& wish) const;

    const Services m_services;
    // The tools of which the model was told.
    std::set<QString> m_told;
};

} // namespace orvane
