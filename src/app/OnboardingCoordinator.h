// Runs the setup: its window, what its pages need from the application, and the mark that it was completed. Main thread.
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
        // Starts the runtime if it does not run yet.
        std::function<OrvaneRuntime&()> startRuntime;
        // The window has closed and the runtime runs. An unfinished setup opens again at the next start.
        std::function<void(bool isFinished)> onClosed;
    };

    explicit OnboardingCoordinator(Services services) : m_services(std::move(services)) {}

    bool isCompleted() const;
    void setCompleted() const;

    // Opens the window, or brings it to the front.
    void show(OrvaneRuntime* running);
    bool isOpen() const { return bool(m_window); }
    // Shows the page that offers the language model, if the setup is open.
    void showModel();
    // Closes the setup when Orvane quits, without starting the runtime.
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
