// The hand in front of the camera: on or off, which camera, how the pointer feels, and the key for it.
#pragma once

#include "base/Observable.h"
#include "base/Settings.h"
#include "foundation/LanguageMode.h"
#include "platform/Cameras.h"
#include "platform/Permissions.h"
#include "ui/settings/Pane.h"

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
        // `shortcut` is the stored one: "⌥⇧P" or "none". `shortcutInForce` is empty if no key works.
        QString shortcut = "⌥⇧P", shortcutInForce;
        bool showsPicture = true, showsWindow = true;
    };
    static Form draw(const State& now, AppLanguage language);

    // The application's controls for gestures.
    struct Controls {
        // The name of the key that turns gestures on and off; empty if no key is free.
        const Observable<QString>* shortcut = nullptr;
        // The hand's window, and the camera's picture in it.
        const Observable<bool>*showsPicture = nullptr, *showsWindow = nullptr;
        std::function<void(bool on)> turn;
        // The person has chosen a key, perhaps the same one again.
        std::function<void()> takeShortcut;
        std::function<void(bool shows)> showPicture, showWindow;
    };
    struct Services {
        Settings& settings;
        const LanguageMode& language;
        Cameras& cameras;
        Permissions& permissions;
        Controls controls;
    };
    explicit GesturesSettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    const Services m_services;
};

} // namespace orvane
