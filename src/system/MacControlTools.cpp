#include "system/MacControlTools.h"

#include "base/Files.h"
#include "base/Phrases.h"
#include "foundation/OrvaneLog.h"
#include "platform/Input.h"
#include "platform/Permissions.h"
#include "platform/ScreenPictures.h"
#include "platform/Sound.h"
#include "platform/WiFi.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <set>

namespace orvane {

namespace {

constexpr double tolerance = 0.08;

Task<> setMuted(Sound& sound, bool muted) {
    auto before = co_await sound.state();
    if (!before) throw Error("No sound output found.");
    bool done = co_await sound.setMuted(muted);
    if (!done) throw Error("This output cannot be muted from here.");
    auto now = co_await sound.state();
    if (now && now->muted != muted) throw Error("Mute state readback did not match requested state.");
}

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
    // Who asks for a level wants to hear it.
    if (level > 0) co_await sound.setMuted(false);
}

// Told once in a request: a model that insists may have understood better, such as "up to half".
bool isFirstDoubt(const RequestScope& scope, const QString& tool) {
    struct Doubted {
        std::set<QString> tools;
    };
    return scope->part<Doubted>().tools.insert(tool).second;
}

// The model does not know how loud it is: "up a bit" must not make it quieter.
std::optional<QString> wrongDirection(double now, double level, const QString& words) {
    static const Phrases louder{"up",     "louder", "raise",   "increase", "tăng",
                                "to lên", "to hơn", "lớn hơn", "lớn lên"},
        quieter{"down", "quieter", "lower", "reduce", "decrease", "giảm", "nhỏ lại", "nhỏ xuống", "nhỏ hơn"};
    bool wantsMore = louder.firstInLabel(words).has_value(),
         wantsLess = quieter.firstInLabel(words).has_value();
    if (wantsMore == wantsLess || (wantsMore ? level >= now : level <= now)) return {};
    // Whoever names the level means it.
    if (words.contains(QString::number(int(std::lround(level * 100))))) return {};
    return "Not changed: they want it " + QString(wantsMore ? "louder" : "quieter") + ", and it is at "
           + QString::number(int(std::lround(now * 100))) + "% now. Call again with a level that fits.";
}

Task<ToolResult> changeSound(Sound& sound, JsonObject arguments, RequestScope scope) {
    auto mute = arguments["mute"].boolValue();
    auto level = arguments["level"].intValue();
    bool hasLevel = level.value_or(0) > 0;
    if (hasLevel && mute.value_or(false)) {
        co_return ToolResult::failed("Not changed: a level of " + QString::number(*level)
                                     + " and mute: true contradict each other. To set the level, leave out "
                                       "mute; to mute, leave out level.");
    }
    static const Phrases muting{"mute", "silence", "silent", "tắt tiếng", "im lặng"},
        sounding{"unmute", "sound on", "sound back", "bật tiếng", "mở tiếng"};
    auto words = scope->context.currentWords();
    bool wantsMute = muting.firstInLabel(words).has_value(),
         wantsSound = sounding.firstInLabel(words).has_value();
    if (mute && !hasLevel && wantsMute != wantsSound && *mute != wantsMute && isFirstDoubt(scope, "mute")) {
        co_return ToolResult::failed(QString("Not changed: they want the sound ")
                                     + (wantsMute ? "muted" : "back")
                                     + ". Call again with mute: " + (wantsMute ? "true." : "false."));
    }
    // Who sets a level wants to hear it anyway.
    if (mute && !hasLevel) {
        co_await setMuted(sound, *mute);
        co_return ToolResult::ok(*mute ? "Muted." : "Unmuted.");
    }
    if (!level) co_return ToolResult::failed("Give a level from 0 to 100, or mute.");
    auto percent = std::clamp<qint64>(*level, 0, 100);
    auto before = co_await sound.state();
    std::optional<QString> wrong;
    if (before && !before->muted)
        wrong = wrongDirection(before->level, double(percent) / 100, scope->context.currentWords());
    if (wrong && isFirstDoubt(scope, "volume")) co_return ToolResult::failed(*wrong);
    co_await setLevel(sound, double(percent) / 100);
    co_return ToolResult::ok("Volume set to " + QString::number(percent) + "%.");
}

Task<ToolResult> press(Input& input, QString action, RequestScope scope) {
    static const Phrases pausing{"pause", "stop", "resume", "dừng", "tắt", "ngừng", "tạm dừng"},
        skipping{"next", "skip",  "previous", "back", "another", "tiếp",
                 "khác", "trước", "sau",      "kế",   "bỏ qua"};
    auto words = scope->context.currentWords();
    bool isOther = action != "play_pause" && pausing.firstInLabel(words) && !skipping.firstInLabel(words);
    if (isOther && isFirstDoubt(scope, "media")) {
        co_return ToolResult::failed("Not pressed: they want the music to pause or go on. Call again with "
                                     "play_pause.");
    }
    static const std::map<QString, MediaKey> keys{
        {"play_pause", MediaKey::playPause}, {"next", MediaKey::next}, {"previous", MediaKey::previous}};
    auto key = keys.find(action);
    if (key == keys.end()) co_return ToolResult::failed("action must be play_pause, next or previous.");
    bool heard = co_await input.press(key->second);
    if (!heard) co_return ToolResult::failed("No app is open that media keys could reach.");
    co_return ToolResult::ok("Pressed " + action.replace('_', '/') + ".");
}

Task<ToolResult> takeScreenshot(Platform computer, const Clock& clock, PersonFolders folders) {
    if (computer.permissions.status(SystemPermission::screenRecording) != Permissions::Status::granted)
        throw Error("Orvane may not record the screen. Allow Screen Recording in Settings › Permissions.");
    auto picture = co_await computer.screenPictures.wholeScreen();
    if (picture.isEmpty()) throw Error("The screenshot was not saved.");
    auto name = "Orvane " + clock.now().toString(Qt::ISODate).replace(':', '.') + ".png";
    auto folder = QFileInfo(folders.desktop).isDir() ? folders.desktop : folders.home;
    auto path = folder + "/" + name;
    Files::write(path, picture);
    OrvaneLog::automation.info("[Screenshot] Saved " + QString::number(picture.size()) + " bytes to "
                               + personal(name));
    co_return ToolResult::ok("Saved the screenshot to " + path + " (tell the user this file path).");
}

L10n::Key wifiTitle(const ToolCall& call) {
    return call.arguments["on"].boolValue().value_or(true) ? L10n::Key::stepWiFiOn : L10n::Key::stepWiFiOff;
}

// A model that turns yes and no round is told before the person is asked.
Task<Tool::Preparation> prepareSwitching(JsonObject arguments, RequestScope scope) {
    // "I'm on a plane" asks for nothing.
    static const Phrases onWords{"turn on", "switch on", "wifi on",   "wi fi on", "it on", "back on",
                                 "enable",  "connect",   "reconnect", "bật",      "mở",    "kết nối"},
        offWords{"off", "disable", "disconnect", "tắt", "ngắt"};
    auto words = scope->context.currentWords();
    bool saidOn = onWords.firstInLabel(words).has_value(), saidOff = offWords.firstInLabel(words).has_value();
    auto on = arguments["on"].boolValue();
    if (on && saidOn != saidOff && *on != saidOn && isFirstDoubt(scope, "wifi")) {
        co_return Tool::Preparation::refused(QString("Not done: they want it ") + (saidOn ? "on" : "off")
                                             + ". Call again with on: " + (saidOn ? "true." : "false."));
    }
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> switchWiFi(WiFi& wifi, std::optional<bool> on) {
    if (!on) co_return ToolResult::failed("on is required.");
    bool exists = co_await wifi.setOn(*on);
    if (!exists) throw Error("This computer has no Wi-Fi.");
    co_return ToolResult::ok(*on ? "Wi-Fi is on." : "Wi-Fi is off.");
}

} // namespace

Tool MacControlTools::volume(Platform computer) {
    return {
        .name = "set_volume",
        .description = "Sets the Mac's sound: a level from 0 to 100, or mute / unmute.",
        .parameters = {{"level", JsonSchema::integer("0 to 100; leave out to mute or unmute"), false},
                       {"mute", JsonSchema::boolean("true to mute, false to unmute"), false}},
        .run = [&sound = computer.sound](JsonObject arguments,
                                         RequestScope scope) { return changeSound(sound, arguments, scope); },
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

Tool MacControlTools::wifi(Platform computer) {
    return {.name = "set_wifi",
            .description =
                "Turns Wi-Fi on or off. Off cuts the Mac from the internet until it is turned on again.",
            .parameters = {{"on", JsonSchema::boolean("true to turn Wi-Fi on, false to turn it off")}},
            .tier = SecurityTier::sensitive,
            .prepare = [](JsonObject arguments,
                          RequestScope scope) { return prepareSwitching(arguments, std::move(scope)); },
            .run =
                [&wifi = computer.wifi](JsonObject arguments, RequestScope) {
                    return switchWiFi(wifi, arguments["on"].boolValue());
                },
            .nature = {.needs = {Need::system}, .proves = {Deed::wifi}, .titleByCall = wifiTitle}};
}

std::vector<Tool> MacControlTools::all(Platform computer, const Clock& clock, const PersonFolders& folders) {
    return {volume(computer), media(computer), screenshot(computer, clock, folders), wifi(computer)};
}

} // namespace orvane
