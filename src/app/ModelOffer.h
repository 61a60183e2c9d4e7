// The models as the person gets them: the offer to download it, the download that they accepted, and what went
// wrong with it. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class ModelOffer {
public:
    ModelOffer(OrvaneCore& core, IslandModel& island);

    // Stands on the island until there is a model, but while one is on its way.
    void show();
    // The same for what is needed to talk with Orvane.
    void showForVoice();
    // Fetches what is missing and loads the model: the person wants it.
    void accept() { spawn(load(), "Loading the model"); }
    // The same for the model that reads pictures. It is offered when one was to be described, and never before.
    void acceptForPictures() { spawn(loadForPictures(), "Loading the model for pictures"); }

    // The model that the person waited for is there.
    std::function<void()> onReady;

private:
    Task<> load();
    Task<> loadForPictures();
    Task<> loadLanguageModel();

    OrvaneCore& m_core;
    IslandModel& m_island;
    // It stands there for want of a language model.
    bool m_isOffered = false;
    Subscription m_wantedForPictures, m_chosen;
    Lifetime m_life;
};

} // namespace orvane
