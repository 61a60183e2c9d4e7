// Who the person is, for the emails that Orvane writes for them.
#pragma once

#include "ui/settings/Pane.h"
#include "ui/settings/Signature.h"

namespace orvane {

class YouStep : public Pane {
public:
    explicit YouStep(OrvaneCore& core) : m_core(core) { follow(core.settings); }
    Form form() const override {
        const Words words{m_core.kernel->languageMode().language()};
        return {.sections = {Signature::stored(m_core.settings).draw(words)}};
    }
    void act(const Act& act) override { Signature::act(act, m_core); }

private:
    OrvaneCore& m_core;
};

} // namespace orvane
