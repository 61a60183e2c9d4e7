// Frees the model's memory: after a while without requests, and at once when the computer runs short. Main thread.
#pragma once

#include "kernel/KernelServices.h"

namespace orvane {

class ModelResidency {
public:
    struct Hooks {
        std::function<bool()> isBusy;
        // Memory is short during a request. It can continue after a warning, but must be stopped when critical.
        std::function<void()> onWarning;
        std::function<void()> onCritical;
        // The model was unloaded because nobody used it.
        std::function<void()> onIdle;
    };

    ModelResidency(const KernelServices& services, Hooks hooks);

    // Restarts the timer for unloading.
    void scheduleUnload();
    void stop();

    // In minutes. Zero or less: the model stays loaded.
    static constexpr auto unloadAfterSetting = "orvane.model.unloadAfterMinutes";
    static qint64 effectiveUnloadAfterMinutes(const Settings& settings);

private:
    void pressed(bool critical);
    Task<> makeRoom(bool critical, bool wasBusy);

    const KernelServices& m_services;
    Hooks m_hooks;
    Subscription m_timer;
    Subscription m_pressure;
};

} // namespace orvane
