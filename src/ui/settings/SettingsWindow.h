// The window of the settings. There is one at most: who asks again brings it to the front.
#pragma once

#include "ui/settings/SettingsModel.h"
#include "ui/window/ViewWindow.h"

namespace orvane {

class SettingsWindow {
public:
    SettingsWindow(QQmlEngine& engine, SettingsServices services)
        : m_engine(engine), m_services(std::move(services)) {}

    // What comes later, such as the voice, is put in here; the window knows it when it opens the next time.
    SettingsServices& services() { return m_services; }

    // The person turns to it, or away from it.
    std::function<void(bool isActive)> onActive;

    // General stands for no pane in particular: the one that the person looks at stays.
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
