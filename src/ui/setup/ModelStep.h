// The models that Orvane needs: the size of the download, whether it can begin, and its progress. The download continues
// when the person goes on to another page.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/settings/Pane.h"

namespace orvane {

class ModelStep : public Pane {
public:
    struct State {
        ModelStatus::State models;
        // Why a download failed, in words for the person.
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
