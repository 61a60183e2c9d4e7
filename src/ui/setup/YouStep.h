// The person's details for the emails that Orvane writes for them.
#pragma once

#include "foundation/LanguageMode.h"
#include "ui/settings/Pane.h"
#include "ui/settings/Signature.h"

namespace orvane {

// Draws the signature form from the stored details on each call and hands every action to
// Signature, so it keeps no copy of the details that could go stale.
class YouStep : public Pane {
public:
    YouStep(Signature::Services services, const LanguageMode& language)
        : m_services(std::move(services)), m_language(language) {
        // Uses the member, because `services` has been moved from by now.
        follow(m_services.settings);
        follow(*m_services.isUnknown);
    }
    Form form() const override {
        const Words words{m_language.language()};
        return {.sections = {Signature::stored(m_services).draw(words)}};
    }
    void act(const Act& act) override { Signature::act(act, m_services); }

private:
    const Signature::Services m_services;
    const LanguageMode& m_language;
};

} // namespace orvane
