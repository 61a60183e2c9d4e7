/*
 * Builds four tools through which a model changes this computer's sound, presses media keys, takes
 * a screenshot or switches Wi-Fi. The public functions at the end describe each tool and bind it
 * to the platform services it needs; the coroutines above them do the work when the tool runs.
 * Volume and mute are read before the change and again after it, and a mismatch is an error. Wrong
 * arguments come back as a failed result that tells the model what to give, while a missing
 * output, permission or Wi-Fi device is thrown as Error.
 */
#include "system/MacControlTools.h"

#include "base/Files.h"
#include "foundation/OrvaneLog.h"
#include "platform/Input.h"
#include "platform/Permissions.h"
#include "platform/ScreenPictures.h"
#include "platform/Sound.h"
#include "platform/WiFi.h"
#include "screen/WorkingApp.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>

namespace orvane {

namespace {

// The largest difference allowed between the level asked for and the level read back, on a scale
// from 0 to 1. After asking for 0.50, a reading of 0.56 passes and a reading of 0.40 is an error.
constexpr double tolerance = 0.08;

// The first reading tells a missing output apart from an output that cannot be muted, so that each
// gets its own message. An absent state in the last reading is let through: a state must
// contradict the request to count as an error.
Task<> setMuted(Sound& sound, bool muted) {
    auto before = co_await sound.state();
    if (!before) throw Error("No sound output found.");
    bool done = co_await sound.setMuted(muted);
    if (!done) throw Error("This output cannot be muted from here.");
    auto now = co_await sound.state();
    if (now && now->muted != muted) throw Error("Mute state readback did not match requested state.");
}

// Expects a level from 0 to 1, to which changeSound has already clamped it. Unmuting comes last,
// so a muted output stays muted if its level could not be set. A level of 0 leaves mute as it was.
Task<> setLevel(Sound& sound, double level) {
    auto before = co_await sound.state();
    if (!before) throw Error("No sound output found.");
    bool done = co_await sound.setLevel(level);
    if (!done)
        throw Error("This output's volume cannot be set from here (an external speaker sets its own).");
    auto now = co_await sound.state();
    if (now && std::abs(now->level - level) > tolerance) {
        auto percent = [](double level) { return QString::number(int(level * 100)) + "%"; };
        throw Error("Volume readback (" + percent(now->level) + ") did not match requested level ("
                    + percent(level) + ").");
    }
    // A person who asks for a level wants to hear it.
    if (level > 0) co_await sound.setMuted(false);
}

QString percent(double level) { return QString::number(std::lround(level * 100)) + "%"; }

// Each result names the earlier state, so that a model that confused on and off, or up and down, notices its error.
Task<ToolResult> mute(Sound& sound, bool muted) {
    // Must be read before setMuted runs, because the answer compares the request with the earlier
    // state.
    auto before = co_await sound.state();
    co_await setMuted(sound, muted);
    QString done = muted ? "Muted." : "Unmuted.";
    if (before->muted == muted)
        done += QString(" It was ") + (muted ? "muted" : "not muted") + " already: nothing changed.";
    co_return ToolResult::ok(done);
}

Task<ToolResult> changeSound(Sound& sound, JsonObject arguments) {
    // Both values are absent when the model left them out. "mute: true" wins over any level.
    // "mute: false" unmutes when it comes alone or with level 0, but with level 40 it is ignored
    // and the volume is set.
    auto muted = arguments["mute"].boolValue();
    auto level = arguments["level"].intValue();
    // Some models fill in all fields. Beside a level, "mute: false" means nothing.
    if (muted && (*muted || level.value_or(0) <= 0)) co_return co_await mute(sound, *muted);
    auto before = co_await sound.state();
    // Used in the answers and also compared as text for wasSo below, so both places must build "at
    // 40%" in the same way.
    auto state = before ? "at " + percent(before->level) + (before->muted ? " and muted" : "") : QString();
    if (!level && !before) co_return ToolResult::failed("Give a level from 0 to 100, or mute.");
    // Without a level this is a question, not a change, so the result carries the deed "looking"
    // in place of the tool's usual volume deed.
    if (!level) {
        auto told =
            ToolResult::ok("It is " + state + ". To change that, give a level from 0 to 100, or mute.");
        told.deeds = {Deed::looking};
        co_return told;
    }
    // Out-of-range levels are pulled in, not refused: 250 becomes 100 and then 1.0. The cast to
    // double comes before the division, since 40 / 100 in whole numbers would be 0.
    auto wanted = double(std::clamp<qint64>(*level, 0, 100)) / 100;
    co_await setLevel(sound, wanted);
    // Muted output at the wanted level does not count as unchanged: "at 40% and muted" differs
    // from "at 40%", and setLevel has just unmuted it.
    bool wasSo = state == "at " + percent(wanted);
    co_return ToolResult::ok("Volume set to " + percent(wanted) + ". It was " + state
                             + (wasSo ? " already: nothing changed." : " before."));
}

Task<ToolResult> press(Input& input, QString action, RequestScope scope) {
    static const std::map<QString, MediaKey> keys{
        {"play_pause", MediaKey::playPause}, {"next", MediaKey::next}, {"previous", MediaKey::previous}};
    auto key = keys.find(action);
    // The parameter's choices are checked again here, so an unknown action ends in a message and
    // not in a key press.
    if (key == keys.end()) co_return ToolResult::failed("action must be play_pause, next or previous.");
    bool heard = co_await input.press(key->second);
    if (!heard) co_return ToolResult::failed("No app is open that media keys could reach.");
    // The app was opened in order to play.
    scope->part<WorkingApp>().wasOnlyOpened = false;
    // Changes action itself, so "play_pause" reads "play/pause". The iterator points into the map
    // and not at action, so key->second still holds below.
    auto done = "Pressed " + action.replace('_', '/') + ".";
    if (key->second != MediaKey::playPause) done += " To stop the music, use play_pause.";
    co_return ToolResult::ok(done);
}

Task<ToolResult> takeScreenshot(Platform computer, const Clock& clock, PersonFolders folders) {
    // Comes before the capture, so without the permission no picture is requested.
    if (computer.permissions.status(SystemPermission::screenRecording) != Permissions::Status::granted)
        throw Error("Orvane may not record the screen. Allow Screen Recording in Settings › Permissions.");
    auto picture = co_await computer.screenPictures.wholeScreen();
    if (picture.isEmpty()) throw Error("The screenshot was not saved.");
    // Colons have a special meaning in paths on some systems, so a time such as 09:30:00 is
    // written 09.30.00.
    auto name = "Orvane " + clock.now().toString(Qt::ISODate).replace(':', '.') + ".png";
    // Falls back to the home folder when the Desktop path is missing or is not a folder. The
    // answer gives the full path, so the model can name the real place.
    auto folder = QFileInfo(folders.desktop).isDir() ? folders.desktop : folders.home;
    auto path = folder + "/" + name;
    Files::write(path, picture);
    OrvaneLog::automation.info("[Screenshot] Saved " + QString::number(picture.size()) + " bytes to "
                               + personal(name));
    co_return ToolResult::ok("Saved the screenshot to " + path + " (tell the user this file path).");
}

// A call without a usable "on" gets the title for switching on, because a title is needed even
// then; switchWiFi refuses such a call when it runs.
L10n::Key wifiTitle(const ToolCall& call) {
    return call.arguments["on"].boolValue().value_or(true) ? L10n::Key::stepWiFiOn : L10n::Key::stepWiFiOff;
}

// The value stays optional so that a missing "on" is not taken for false, which would cut the
// connection.
Task<ToolResult> switchWiFi(WiFi& wifi, std::optional<bool> on) {
    if (!on) co_return ToolResult::failed("on is required.");
    bool exists = co_await wifi.setOn(*on);
    if (!exists) throw Error("This computer has no Wi-Fi.");
    co_return ToolResult::ok(*on ? "Wi-Fi is on." : "Wi-Fi is off.");
}

} // namespace

// The closure holds a reference to the Sound, not a copy, so that object must outlive the tool.
Tool MacControlTools::volume(Platform computer) {
    return {.name = "set_volume",
            .description = "Sets this computer's sound: a level from 0 to 100, or mute / unmute. "
                           "Without either, it tells the present level: ask that first for \"a bit louder\".",
            .parameters = {{"level", JsonSchema::integer("0 to 100; leave out to mute or unmute"), false},
                           {"mute", JsonSchema::boolean("true to mute, false to unmute"), false}},
            .run = [&sound = computer.sound](JsonObject arguments,
                                             RequestScope) { return changeSound(sound, arguments); },
            .nature = {.needs = {Need::system}, .proves = {Deed::volume}, .title = L10n::Key::stepVolume}};
}

Tool MacControlTools::media(Platform computer) {
    return {.name = "media_key",
            .description =
                "Plays or pauses whatever is playing, or skips to the next or previous track — in any app.",
            .parameters = {{"action", JsonSchema::choice({"play_pause", "next", "previous"},
                                                         "play_pause, next or previous")}},
            .run =
                [&input = computer.input](JsonObject arguments, RequestScope scope) {
                    return press(input, arguments.text("action"), scope);
                },
            .nature = {.needs = {Need::system}, .proves = {Deed::media}, .title = L10n::Key::stepMediaKey}};
}

// The platform and the folders are copied into the closure and again into the coroutine. The clock
// is held by reference and must outlive the tool.
Tool MacControlTools::screenshot(Platform computer, const Clock& clock, PersonFolders folders) {
    return {.name = "take_screenshot",
            .description = "Takes a picture of the whole screen and saves it on the Desktop.",
            .tier = SecurityTier::sensitive,
            .run = [computer, &clock,
                    folders](JsonObject, RequestScope) { return takeScreenshot(computer, clock, folders); },
            .nature = {.needs = {Need::system, Need::vision},
                       .taints = true,
                       .proves = {Deed::screenshot},
                       .title = L10n::Key::stepScreenshot}};
}

// The title depends on the argument, so it comes from wifiTitle for each call and not from a fixed
// key.
Tool MacControlTools::wifi(Platform computer) {
    return {
        .name = "set_wifi",
        .description =
            "Turns Wi-Fi on or off. Off cuts this computer from the internet until it is turned on again.",
        .parameters = {{"on", JsonSchema::boolean("true to turn Wi-Fi on, false to turn it off")}},
        .tier = SecurityTier::sensitive,
        .run = [&wifi =
                    computer.wifi](JsonObject arguments,
                                   RequestScope) { return switchWiFi(wifi, arguments["on"].boolValue()); },
        .nature = {.needs = {Need::system}, .proves = {Deed::wifi}, .titleByCall = wifiTitle}};
}

std::vector<Tool> MacControlTools::all(Platform computer, const Clock& clock, const PersonFolders& folders) {
    return {volume(computer), media(computer), screenshot(computer, clock, folders), wifi(computer)};
}

} // namespace orvane
