// The models that Orvane needs: how much there is to download, whether that can begin, and how far it is. The download goes
// on when the person does.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/settings/Pane.h"

namespace orvane {

class ModelStep : public Pane {
public:
    struct State {
        ModelStatus::State models;
        // Why something could not be fetched, as the person reads it.
        QString failure;
        double physicalGiB = 16;
        // Still to be fetched.
        double missingGigabytes = 0;
        std::optional<qint64> freeSpace;
        NetworkState network = NetworkState::online;
    };
    static Form draw(const State& now, AppLanguage language);

    ModelStep(OrvaneCore& core, std::function<void()> load);
    Form form() const override;
    void act(const Act& act) override;

private:
    Task<> measure(std::stop_token life);
    double missingGigabytes() const;

    OrvaneCore& m_core;
    const std::function<void()> m_load;
    std::optional<qint64> m_freeSpace;
};

} // namespace orvane
