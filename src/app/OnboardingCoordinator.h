// The first steps with Orvane: the window of the setup, what its pages ask of the application, and the mark that says that
// the person has reached its end. Main thread.
#pragma once

#include "app/OrvaneRuntime.h"
#include "ui/setup/SetupModel.h"
#include "ui/window/ViewWindow.h"

namespace orvane {

class OnboardingCoordinator {
public:
    struct Services {
        OrvaneCore& core;
        QQmlEngine& engine;
        IslandModel& island;
        ModelOffer& models;
        // Starts what the person works with, if it does not run yet.
        std::function<OrvaneRuntime&()> startRuntime;
        // The window has gone, and the runtime runs. The person has reached the end, or will come back.
        std::function<void(bool isFinished)> onClosed;
    };

    explicit OnboardingCoordinator(Services services) : m_services(std::move(services)) {}

    // Whether the person need not be led through it at the start.
    bool isCompleted() const;
    void setCompleted() const;

    // Opens the window, or brings it to the front.
    void show(OrvaneRuntime* running);
    bool isOpen() const { return bool(m_window); }
    // While it is open: the page that offers the language model.
    void showModel();
    // Orvane quits: nothing starts any more.
    void close();

private:
    void connect(OrvaneRuntime& runtime);
    void closedByPerson();
    QString mark() const { return m_services.core.paths.dataRoot + "/.onboarding_done"; }

    const Services m_services;
    std::unique_ptr<SetupModel> m_setup;
    std::unique_ptr<ViewWindow> m_window;
    bool m_isFinished = false;
    Subscription m_hand;
};

} // namespace orvane
