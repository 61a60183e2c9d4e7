/*
 * Draws the settings for hand gestures and passes the person's choices on. form() collects stored
 * settings, the permission, the cameras and the live state of the controls into a State, which
 * draw() turns into sections. act() writes plain choices to the settings but leaves switching
 * gestures, the windows and the shortcut to the application's controls. The constructor follows
 * these sources, since the pane keeps no copy of their values.
 */
#include "ui/settings/GesturesSettingsPane.h"

#include "phantom/GestureShortcut.h"
#include "phantom/PhantomCameraSelection.h"
#include "phantom/PhantomConfig.h"
#include "ui/settings/KeyNames.h"
#include "ui/settings/PermissionsSettingsPane.h"

namespace orvane {

using Key = L10n::Key;

namespace {

using State = GesturesSettingsPane::State;

// The first option has an empty id, which matches an empty chosenCamera and so means automatic.
Form::Choice cameras(const State& now, const Words& words) {
    Form::Choice choice{now.chosenCamera, {{"", words(Key::stCameraAutomatic)}}};
    bool isThere = now.chosenCamera.isEmpty();
    for (const auto& camera : now.cameras) {
        auto name = camera.isPhone ? words(Key::stCameraContinuityTag, {camera.name}) : camera.name;
        choice.options.push_back({camera.id, name});
        isThere |= camera.id == now.chosenCamera;
    }
    // A stored camera that is not connected stays in the list, marked as unavailable; otherwise no
    // option would match the choice. With "b" stored and only "a" connected, the ids are "", "a"
    // and "b".
    if (!isThere) choice.options.push_back({now.chosenCamera, words(Key::stCameraUnavailable)});
    return choice;
}

Form::Section keys(const State& now, const Words& words) {
    Form::Choice choice{.chosen = now.shortcut};
    for (const auto& one : GestureShortcut::all)
        choice.options.push_back({one.name, KeyNames::ofStored(one.name)});
    choice.options.push_back({GestureShortcut::none, words(Key::stShortcutNone)});
    Form::Section section{.rows = {words.row(Key::stShortcut, choice),
                                   words.value(Key::stVoiceCommands, words(Key::stVoiceCommandsExample))}};
    // Without a key there is nothing to report, so the section has no footer.
    if (now.shortcut == GestureShortcut::none) return section;
    // The stored key and the working one can differ. If they are equal, the footer names the
    // active key; if another key works, it says that the chosen one is taken and then names the
    // other; if none works, it says only that the key is taken.
    bool isTaken = now.shortcutInForce != now.shortcut;
    if (isTaken) section.footer = words(Key::stShortcutTaken);
    if (!now.shortcutInForce.isEmpty()) {
        section.footer +=
            (isTaken ? " " : "") + words(Key::stShortcutActive, {KeyNames::ofStored(now.shortcutInForce)});
    }
    return section;
}

} // namespace

Form GesturesSettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form::Section toggle{.rows = {words.toggle(Key::stGesturesToggle, now.isOn)},
                         .footer = words(Key::stGesturesFooter)};
    // The row for the permission appears only while the camera is not granted.
    if (now.camera != Permissions::Status::granted)
        toggle.rows.push_back(permissionRow(SystemPermission::camera, now.camera, words));
    // The picture is shown inside the hand's window, so its toggle reads off while the window is
    // hidden, even if showsPicture is true.
    auto window = words.toggle(Key::stHandWindow, now.showsWindow),
         picture = words.toggle(Key::stCameraPreview, now.showsWindow && now.showsPicture);
    // Both toggles keep their state but cannot be used while gestures are off.
    window.enabled = picture.enabled = now.isOn;
    return {.sections = {
                toggle,
                {.rows = {words.row(Key::stCamera, cameras(now, words)),
                          words.row(Key::stPointerFeel,
                                    Form::Choice{now.feel,
                                                 {{"steady", words(Key::stPointerFeelSteady)},
                                                  {"balanced", words(Key::stPointerFeelBalanced)},
                                                  {"responsive", words(Key::stPointerFeelResponsive)}}})},
                 .footer = words(Key::stCameraFooter)},
                keys(now, words),
                {.rows = {window, picture}}}};
}

GesturesSettingsPane::GesturesSettingsPane(Services services) : m_services(std::move(services)) {
    follow(m_services.settings);
    follow(*m_services.controls.shortcut);
    follow(*m_services.controls.showsPicture);
    follow(*m_services.controls.showsWindow);
    // The cameras announce changes by a signal rather than an observable value, so it is passed on
    // as the pane's own.
    watch(m_services.cameras.changed.connect([this] { changed.send(); }));
}

Form GesturesSettingsPane::form() const {
    const auto& settings = m_services.settings;
    State now{.isOn = settings.boolean(PhantomConfig::enabledSetting).value_or(false),
              .camera = m_services.permissions.status(SystemPermission::camera),
              .chosenCamera = PhantomCameraSelection::preferredID(settings),
              .feel = rawValue(storedPhantomFeel(settings)),
              .shortcut = GestureShortcut::stored(settings),
              .shortcutInForce = m_services.controls.shortcut->get(),
              .showsPicture = m_services.controls.showsPicture->get(),
              .showsWindow = m_services.controls.showsWindow->get()};
    for (const auto& camera : PhantomCameraSelection::availableDevices(m_services.cameras))
        now.cameras.push_back({camera.id, camera.name, camera.isContinuity});
    // A granted permission without a single camera is treated as denied in this State, which makes
    // draw() add the permission row.
    if (now.cameras.empty() && now.camera == Permissions::Status::granted)
        now.camera = Permissions::Status::denied;
    return draw(now, m_services.language.language());
}

// The permission is taken by value because the coroutine may still run after act() has returned.
// Permissions is a reference and must live until the request ends.
static Task<> request(SystemPermission permission, Permissions& permissions) {
    co_await permissions.request(permission);
}

void GesturesSettingsPane::act(const Act& act) {
    auto& settings = m_services.settings;
    const auto& controls = m_services.controls;
    // Acts of the permission row are handled first; for others permission() gives nothing and the
    // switch decides.
    if (auto wanted = permission(act))
        return spawn(request(*wanted, m_services.permissions), "Asking for the camera");
    switch (act.key) {
    case Key::stGesturesToggle:
        // `turn` itself checks whether gestures can be used.
        return controls.turn(act.on());
    case Key::stCamera:
        // Choosing automatic stores an empty text, the id of the first option.
        return settings.set(PhantomCameraSelection::setting, act.text());
    case Key::stPointerFeel:
        return settings.set(PhantomConfig::feelSetting, act.text());
    case Key::stShortcut:
        // The choice is stored first, because takeShortcut() is given no key.
        settings.set(GestureShortcut::setting, act.text());
        return controls.takeShortcut();
    case Key::stCameraPreview:
        return controls.showPicture(act.on());
    case Key::stHandWindow:
        return controls.showWindow(act.on());
    default:
        return;
    }
}

} // namespace orvane
