// The other apps of this computer: the running and the installed ones, how to start one and ask it to quit. Orvane itself is
// never among them. Main thread.
#pragma once

#include "base/Signal.h"
#include "base/Task.h"

#include <QUrl>

#include <vector>

namespace orvane {

struct InstalledApp {
    // "org.gnome.TextEditor": the name of its desktop file.
    QString id;
    // In the person's language.
    QString name;
    // The path of its desktop file.
    QString file;
    // Its name in other languages, and its kind ("Text Editor").
    std::vector<QString> otherNames;
    bool operator==(const InstalledApp&) const = default;
};

// An app that was running at the time of the question; `Apps::isRunning` tells whether it still is. Texts that the app lacks
// are empty.
struct App {
    enum class Kind {
        regular,
        // Runs without windows of its own.
        background,
        // Draws the desktop: panels, wallpaper, the log-in screen. Never closed.
        desktop,
    };

    int pid = 0;
    // Distinguishes it from a later process with the same number.
    qint64 startedAt = 0;
    QString name;
    QString id;
    QString executable;
    Kind kind = Kind::regular;

    bool operator==(const App& other) const { return pid == other.pid && startedAt == other.startedAt; }
};

class Apps {
public:
    virtual ~Apps() = default;

    // In a stable order, the longest running first.
    virtual std::vector<App> running() const = 0;
    // Nothing when Orvane or no app is in front.
    virtual std::optional<App> frontmost() const = 0;
    virtual bool isRunning(const App& app) const = 0;

    // In the order in which names are looked up: the person's own apps first.
    virtual std::vector<InstalledApp> installed() const = 0;
    // The apps that can open such an address, the person's choice first.
    virtual std::vector<InstalledApp> appsFor(const QUrl& url) const = 0;

    // Starts the app behind the one in front, and returns as soon as its process runs. Its window comes later, and a launcher
    // may hand over to another process of the same id. An app that already runs is asked for a window. Throws an Error.
    virtual Task<App> launch(InstalledApp app) = 0;
    // Opens an address or a file with the app that the person has chosen for it. Throws an Error.
    virtual Task<> open(QUrl url) = 0;
    // Opens an address with this app, behind the one in front. Throws an Error.
    virtual Task<> openBehind(QUrl url, InstalledApp app) = 0;

    // Until some seconds after the subscription ends, windows of this app that come to the front go back behind the person's
    // window, and so do dialogs that the desktop shows for the app. None of them gets what the person types. Windows that the
    // person calls stay.
    virtual Subscription keepBehind(const App& app) = 0;
    // Brings the app to the front, with the given window (Window::id) or else its uppermost. Takes effect later.
    virtual void activate(const App& app, std::optional<quint64> window = {}) = 0;
    // As if the person closed its windows: the app may ask about unsaved work, behind the app in front, and keep running.
    virtual void requestQuit(const App& app) = 0;
    // Ends the process. Unsaved work is lost.
    virtual void terminate(const App& app) = 0;

    Signal<App> activated;
};

} // namespace orvane
