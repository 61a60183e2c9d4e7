// The hand in front of the camera: on or off, which camera, how the pointer feels, and the key for it.
#pragma once

#include "ui/settings/Pane.h"
#include "ui/settings/SettingsServices.h"

namespace orvane {

class GesturesSettingsPane : public Pane {
public:
    struct Camera {
        QString id, name;
        bool isPhone = false;
    };
    struct State {
        bool isOn = false;
        Permissions::Status camera = Permissions::Status::granted;
        std::vector<Camera> cameras;
        // Empty for an automatic choice.
        QString chosenCamera;
        // "steady", "balanced" or "responsive".
        QString feel = "balanced";
        // As it is stored: "⌥⇧P" or "none". The one in force is empty where there is none.
        QString shortcut = "⌥⇧P", shortcutInForce;
    };
    static Form draw(const State& now, AppLanguage language);

    explicit GesturesSettingsPane(SettingsServices services);
    Form form() const override;
    void act(const Act& act) override;

private:
    // Stores a choice, then tells those who go by it.
    void choose(const char* key, const QString& value, const char* announcement);

    SettingsServices m_services;
    OrvaneCore& m_core;
};

} // namespace orvane
