// The window of the settings. There is at most one: asking again brings it to the front.
#pragma once

#include "ui/settings/SettingsModel.h"
#include "ui/window/ViewWindow.h"

namespace orvane {

class SettingsWindow {
public:
    SettingsWindow(QQmlEngine& engine, SettingsServices services)
        : m_engine(engine), m_services(std::move(services)) {}

    // Services that come later, such as the voice, are added here. The window uses them when it opens the next time.
    SettingsServices& services() { return m_services; }

    // The window has become active or inactive.
    std::function<void(bool isActive)> onActive;

    // General stands for no particular pane, so an open window keeps its own.
    void show(SettingsPane pane = SettingsPane::general);
    void close();

private:
    void place();

    QQmlEngine& m_engine;
    SettingsServices m_services;
    std::unique_ptr<SettingsModel> m_model;
    std::unique_ptr<ViewWindow> m_window;
};

} // namespace orvane
