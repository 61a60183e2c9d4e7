// The other apps of this computer: which run, which are installed, how one is started and asked to quit.
// Orvane itself is never among them. Main thread.
#pragma once

#include "base/Signal.h"
#include "base/Task.h"

#include <QUrl>

#include <vector>

namespace orvane {

// An app on the disk.
struct InstalledApp {
    // "org.gnome.TextEditor": the name of its desktop file.
    QString id;
    // As people see it, in their language.
    QString name;
    // Its desktop file.
    QString file;
    // What else they call it: its name in another language, or what it is ("Text Editor").
    std::vector<QString> otherNames;
    bool operator==(const InstalledApp&) const = default;
};

// An app that was running when it was asked for; `Apps::isRunning` tells whether it still is. A text that the
// app does not have is empty.
struct App {
    enum class Kind {
        // One that people open and close.
        regular,
        // Runs without windows of its own.
        background,
        // Draws the desktop: panels, wallpaper, the log-in screen. Never closed.
        desktop,
    };

    int pid = 0;
    // Tells it from a later process with the same number.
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
    // The one in front; nothing when that is Orvane or nobody.
    virtual std::optional<App> frontmost() const = 0;
    virtual bool isRunning(const App& app) const = 0;

    // In the order in which names are looked up: the person's own first.
    virtual std::vector<InstalledApp> installed() const = 0;
    // Those that offer to open such an address, the person's choice first.
    virtual std::vector<InstalledApp> appsFor(const QUrl& url) const = 0;

    // Starts the app behind the one in front, and gives it as soon as its process runs; its window comes
    // later, and a launcher may hand over to another process of the same id. An app that runs already is
    // asked for a window. Throws an Error.
    virtual Task<App> launch(InstalledApp app) = 0;
    // Opens an address or a file with the app that the person has chosen for it. Throws an Error.
    virtual Task<> open(QUrl url) = 0;
    // Opens an address with this app, behind the one in front. Throws an Error.
    virtual Task<> openBehind(QUrl url, InstalledApp app) = 0;

    // For some seconds from now on, whatever new window this app brings to the front goes back behind the one that is there
    // now, and so does a dialog that the desktop shows for it. What the person brings there stays.
    virtual void keepBehind(const App& app) = 0;
    // Brings it to the front, with this one of its windows (Window::id), else with the uppermost. Takes effect later.
    virtual void activate(const App& app, std::optional<quint64> window = {}) = 0;
    // As if the person closed its windows: it may ask what to do with unsaved work, and stay. It asks behind the app in
    // front.
    virtual void requestQuit(const App& app) = 0;
    // Ends the process. Unsaved work is lost.
    virtual void terminate(const App& app) = 0;

    // Another app came to the front.
    Signal<App> activated;
};

} // namespace orvane
