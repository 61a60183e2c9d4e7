// The rest of the simulated desktop: each port's answers are plain values that a test sets and checks.
#pragma once

#include "base/Clock.h"
#include "platform/Badges.h"
#include "platform/Clipboard.h"
#include "platform/Displays.h"
#include "platform/Fingerprint.h"
#include "platform/HandPose.h"
#include "platform/HotKeys.h"
#include "platform/LoginItem.h"
#include "platform/Memory.h"
#include "platform/Microphone.h"
#include "platform/NetworkRoute.h"
#include "platform/Permissions.h"
#include "platform/Power.h"
#include "platform/Sandbox.h"
#include "platform/ScreenPictures.h"
#include "platform/Sound.h"
#include "platform/SpeechOutput.h"
#include "platform/SystemInfo.h"
#include "platform/TextRecognition.h"
#include "platform/WiFi.h"

#include <algorithm>

namespace orvane {

struct SimulatedClipboard : Clipboard {
    QString contents;
    // Other contents beside the text.
    ClipboardForms otherForms;

    Task<QString> text() override { co_return QString(contents); }
    void setText(const QString& text) override { setForms({{"text/plain", text.toUtf8()}}); }
    // The owner does not hand over all contents.
    bool isOutOfReach = false;
    Task<std::optional<ClipboardForms>> forms() override {
        if (isOutOfReach) co_return std::nullopt;
        auto all = otherForms;
        if (!contents.isEmpty()) all["text/plain"] = contents.toUtf8();
        co_return all;
    }
    void setForms(const ClipboardForms& forms) override {
        otherForms = forms;
        contents = QString::fromUtf8(otherForms["text/plain"]);
        otherForms.erase("text/plain");
        m_seen = contents;
        ++m_changes;
    }
    int changeCount() const override {
        if (std::exchange(m_seen, contents) != contents) ++m_changes;
        return m_changes;
    }

private:
    mutable QString m_seen;
    mutable int m_changes = 0;
};

// Starts with one screen of 1440 by 900 points. Change `screens`, then send `changed`.
struct SimulatedDisplays : Displays {
    std::vector<Display> screens{
        {.id = "built-in", .bounds{0, 0, 1440, 900}, .visible{0, 24, 1440, 876}, .main = true}};
    QPointF pointerAt{720, 450};

    std::vector<Display> all() const override { return screens; }
    QPointF pointer() const override { return pointerAt; }
};

// Finds the test's hand in every picture.
struct SimulatedHandPose : HandPose {
    std::optional<HandJoints> hand;

    std::optional<HandJoints> detect(const CameraPicture&) override { return hand; }
    void forget() override {}
};

struct SimulatedFingerprint : Fingerprint {
    // The person's finger is enrolled.
    bool knowsFinger = false;
    // Whether each finger that comes is the person's. Without a value nobody comes.
    std::optional<bool> isPerson;

    Task<bool> isReady() override { co_return knowsFinger; }
    Task<bool> recognise(std::stop_token stop) override {
        Completion<bool> finger;
        if (isPerson) finger.finish(*isPerson);
        co_return co_await outcome(finger, stop);
    }
};

struct SimulatedHotKeys : HotKeys {
    // Keys that other apps hold.
    std::vector<QKeyCombination> taken;

    // The person presses or releases the key. False when the key is not ours.
    bool press(QKeyCombination key) { return tell(key, &Grab::pressed); }
    bool release(QKeyCombination key) { return tell(key, &Grab::released); }

    Subscription grab(QKeyCombination key, const QString&, std::function<void()> pressed,
                      std::function<void()> released) override {
        if (std::ranges::count(taken, key) || std::ranges::count(*m_ours, key, &Grab::key)) return {};
        m_ours->push_back({key, std::move(pressed), std::move(released)});
        return Subscription(
            [ours = m_ours, key] { std::erase_if(*ours, [&](const Grab& one) { return one.key == key; }); });
    }

private:
    struct Grab {
        QKeyCombination key;
        std::function<void()> pressed, released;
    };
    bool tell(QKeyCombination key, std::function<void()> Grab::*what) {
        auto found = std::ranges::find(*m_ours, key, &Grab::key);
        if (found == m_ours->end()) return false;
        auto function = (*found).*what;
        if (function) function();
        return true;
    }
    std::shared_ptr<std::vector<Grab>> m_ours = std::make_shared<std::vector<Grab>>();
};

struct SimulatedScreenPictures : ScreenPictures {
    struct Asked {
        quint64 window;
        QRectF part;
        QSize pixels;
        bool operator==(const Asked&) const = default;
    };

    QByteArray picture = "PNG";
    QString error;
    std::vector<Asked> asked;

    Task<QByteArray> wholeScreen() override {
        if (!error.isEmpty()) throw Error(error);
        co_return QByteArray(picture);
    }
    Task<QByteArray> window(quint64 id, QRectF part, QSize pixels) override {
        asked.push_back({id, part, pixels});
        return wholeScreen();
    }
    // Recorded as window 0.
    Task<QByteArray> region(QRectF part, QSize pixels) override { return window(0, part, pixels); }
};

// Reads the same text in every picture.
struct SimulatedTextRecognition : TextRecognition {
    std::vector<RecognisedText> lines;
    QString error;

    Task<std::vector<RecognisedText>> recognise(QByteArray, std::stop_token) override {
        if (!error.isEmpty()) throw Error(error);
        co_return std::vector<RecognisedText>(lines);
    }
};

struct SimulatedBadges : Badges {
    void set(const QString& app, int count) {
        m_counts[app] = count;
        if (count == 0) m_counts.erase(app);
        changed.send();
    }
    std::map<QString, int> all() const override { return m_counts; }

private:
    std::map<QString, int> m_counts;
};

struct SimulatedSound : Sound {
    std::optional<State> output = State{.level = 0.5};
    bool levelCanBeSet = true;
    bool canBeMuted = true;
    // Accepts the command but does nothing.
    bool stuck = false;

    Task<std::optional<State>> state() override { co_return std::optional(output); }
    Task<bool> setLevel(double level) override {
        if (output && levelCanBeSet && !stuck) output->level = level;
        co_return (output && levelCanBeSet);
    }
    Task<bool> setMuted(bool muted) override {
        if (output && canBeMuted && !stuck) output->muted = muted;
        co_return (output && canBeMuted);
    }
};

// Call `hear` with samples when somebody speaks. Send `configurationChanged` when another device is plugged in.
struct SimulatedMicrophone : Microphone {
    // Why it does not start without and with voice processing. Empty: it starts.
    QString error, processingError;
    int errorCode = 0;
    std::optional<Options> running;

    void hear(const Samples& samples) {
        if (running) m_listener(samples);
    }

    Task<bool> exists() override { co_return error.isEmpty(); }
    Task<> start(Options options, Listener listener) override {
        running.reset();
        const auto& why = options.voiceProcessing && error.isEmpty() ? processingError : error;
        if (!why.isEmpty()) throw Error("sound", errorCode, why);
        running = options;
        m_listener = std::move(listener);
        co_return;
    }
    void stop() override { running.reset(); }

private:
    Listener m_listener;
};

// Speaks until the test calls `finish`.
struct SimulatedSpeechOutput : SpeechOutput {
    std::vector<Voice> installed{{.id = "en", .name = "English", .language = "en-US"},
                                 {.id = "vi", .name = "Vietnamese", .language = "vi"}};
    // All utterances that began, and the texts that were spoken to their end.
    std::vector<Utterance> begun;
    std::vector<QString> heard;
    QString error;

    bool isSpeaking() const { return m_now && !m_now->isDone(); }
    void finish() {
        if (isSpeaking()) m_now->finish();
    }

    Task<std::vector<Voice>> voices() override { co_return std::vector(installed); }
    Task<> say(Utterance utterance, std::stop_token stop) override {
        if (!error.isEmpty()) throw Error(error);
        begun.push_back(utterance);
        Completion<> now;
        m_now = now;
        co_await outcome(now, stop);
        heard.push_back(utterance.text);
    }

private:
    std::optional<Completion<>> m_now;
};

struct SimulatedPower : Power {
    std::optional<Battery> source;
    // The current reasons why the computer may not sleep.
    std::vector<QString> awakeFor() const { return *m_awakeFor; }

    std::optional<Battery> battery() const override { return source; }
    Subscription keepAwake(const QString& reason) override {
        m_awakeFor->push_back(reason);
        return Subscription([reasons = m_awakeFor, reason] { std::erase(*reasons, reason); });
    }

private:
    std::shared_ptr<std::vector<QString>> m_awakeFor = std::make_shared<std::vector<QString>>();
};

// Send `pressed` for a memory warning.
struct SimulatedMemory : Memory {
    qint64 physical = 16LL << 30;
    std::optional<qint64> available = 8LL << 30;
    std::optional<qint64> footprint = 100 << 20;
    std::optional<qint64> swap = 0;
    std::optional<Pressure> now = Pressure::normal;

    qint64 physicalBytes() const override { return physical; }
    std::optional<qint64> availableBytes() const override { return available; }
    std::optional<qint64> footprintBytes() const override { return footprint; }
    std::optional<qint64> swapUsedBytes() const override { return swap; }
    std::optional<Pressure> pressure() const override { return now; }
};

struct SimulatedSystemInfo : SystemInfo {
    ThermalState thermal = ThermalState::nominal;
    Duration up = 1h;
    std::optional<qint64> free = 100LL << 30;

    ThermalState thermalState() const override { return thermal; }
    QString processor() const override { return "Simulated processor"; }
    Duration uptime() const override { return up; }
    std::optional<qint64> freeSpace(const QString&) const override { return free; }
};

struct SimulatedWiFi : WiFi {
    bool exists = true;
    bool on = true;
    QString error;

    Task<bool> setOn(bool wanted) override {
        if (!error.isEmpty()) throw Error(error);
        if (exists) on = wanted;
        co_return exists;
    }
};

struct SimulatedNetworkRoute : NetworkRoute {
    void set(bool available) {
        m_available = available;
        changed.send(available);
    }
    bool isAvailable() const override { return m_available; }

private:
    bool m_available = true;
};

// Everything is granted by default.
struct SimulatedPermissions : Permissions {
    std::map<SystemPermission, Status> statuses;
    // The person's answer when they are asked.
    Status answer = Status::granted;
    std::vector<SystemPermission> requested;
    std::vector<SystemPermission> settingsOpened;

    Status status(SystemPermission permission) const override {
        auto found = statuses.find(permission);
        return found == statuses.end() ? Status::granted : found->second;
    }
    QString reason(SystemPermission permission) const override {
        return status(permission) == Status::denied ? "The person said no." : QString();
    }
    Task<Status> request(SystemPermission permission) override {
        requested.push_back(permission);
        if (status(permission) == Status::notDetermined) statuses[permission] = answer;
        co_return status(permission);
    }
    void openSettings(SystemPermission permission) override { settingsOpened.push_back(permission); }
};

struct SimulatedLoginItem : LoginItem {
    Status state = Status::off;

    Status status() const override { return state; }
    void set(bool on) override { state = on ? Status::on : Status::off; }
};

// Commands with and without sandbox rules. The first script that fits answers.
struct SimulatedProcesses : Processes, Sandbox {
    struct Script {
        // The end of the program's path, and the first arguments.
        QString program;
        std::vector<QString> arguments;
        Ended ended{.status = 0};
        Duration takes{0};
    };

    explicit SimulatedProcesses(Clock& clock) : m_clock(clock) {}

    std::vector<Script> scripts;
    std::vector<Command> started;
    std::vector<SandboxRules> rules;

    Task<Ended> run(Command command, std::stop_token stop) override {
        started.push_back(command);
        for (const auto& script : scripts) {
            bool fits =
                command.program.endsWith(script.program)
                && command.arguments.size() >= script.arguments.size()
                && std::equal(script.arguments.begin(), script.arguments.end(), command.arguments.begin());
            if (fits) return play(script, command.timeLimit, stop);
        }
        throw Error("Could not start " + command.program + ": No such file or directory");
    }
    Task<Ended> run(Command command, SandboxRules under, std::stop_token stop) override {
        rules.push_back(std::move(under));
        return run(std::move(command), stop);
    }

private:
    Task<Ended> play(Script script, Duration limit, std::stop_token stop) {
        if (script.takes > Duration(0)) co_await m_clock.sleep(std::min(script.takes, limit), stop);
        if (script.takes > limit) co_return Ended{.status = 15, .timedOut = true};
        co_return script.ended;
    }

    Clock& m_clock;
};

} // namespace orvane
