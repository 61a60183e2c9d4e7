// Gives the model's memory back: after a while without requests, and at once when the computer runs short. Main thread.
#pragma once

#include "kernel/KernelServices.h"

namespace orvane {

class ModelResidency {
public:
    struct Hooks {
        std::function<bool()> isBusy;
        // A request runs and memory is short: it can go on, or it cannot and must be stopped.
        std::function<void()> onWarning;
        std::function<void()> onCritical;
        // The model has gone for lack of use.
        std::function<void()> onIdle;
    };

    ModelResidency(const KernelServices& services, Hooks hooks);

    // Begins the time without requests anew.
    void scheduleUnload();
    void stop();

    // Minutes; zero or less: the model stays.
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
