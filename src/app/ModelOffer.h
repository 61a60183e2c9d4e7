// Offers to download the models, does so when the person accepts, and shows what went wrong. Main thread.
#pragma once

#include "base/Lifetime.h"
#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class ModelOffer {
public:
    ModelOffer(OrvaneCore& core, IslandModel& island);

    // Offers the language model on the island, unless it is there or on its way.
    void show();
    // The same for the models that voice needs.
    void showForVoice();
    // The person accepted: fetches the missing models and loads the language model.
    void accept() { spawn(load(), "Loading the model"); }
    // The same for the model that reads pictures. It is offered only when a picture needs describing.
    void acceptForPictures() { spawn(loadForPictures(), "Loading the model for pictures"); }

    // The model that the person waited for is ready.
    std::function<void()> onReady;

private:
    Task<> load();
    Task<> loadForPictures();
    Task<> loadLanguageModel();

    OrvaneCore& m_core;
    IslandModel& m_island;
    // The offer on the island is for the language model, not for speech models.
    bool m_isOffered = false;
    Subscription m_wantedForPictures, m_chosen;
    Lifetime m_life;
};

} // namespace orvane
