// The work in other apps' windows: which app a request is about, what its window shows, and giving everything back as it
// was. What belongs to one request lies in its ScreenTask. Main thread.
//
//     auto look = co_await screen.look(scope, ScreenSession::WebContent::awaited);
//     text = look->rendered();
#pragma once

#include "base/NotificationCenter.h"
#include "screen/Pointer.h"
#include "screen/ScreenTask.h"

namespace orvane {

// Why a window could not be looked at; the model reads the description.
class ScreenFailure : public Error {
public:
    enum class Kind {
        pageNotShown,
        pageNotReadable,
        notTrusted,
        noApp,
        // That of the request. What was meant for it must not reach the one that the person has in front.
        appClosed,
        noWindow,
        notTold,
        // Some apps tell nothing while a dialog waits for an answer.
        awaitsAnswer,
        screenLocked
    };

    // `name` is the host of a page that is not shown, or the app that shows none; `window` what waits for an answer.
    explicit ScreenFailure(Kind kind, const QString& name = {}, const QString& window = {});
    Kind kind;
};

class ScreenSession {
public:
    ScreenSession(Platform computer, Clock& clock, const FocusMemory& focus,
                  NotificationCenter& notifications);

    FocusArbitrator arbitrator;
    Pointer pointer;

    // Once for each request, around all its work. `end` gives the screen back; taking back a message that was typed
    // and never sent goes on by itself.
    void beginTask(const std::optional<App>& app, const RequestScope& scope);
    void endTask(const RequestScope& scope);
    // Once the app of the request has closed, it is about the one in which the person works: for who only looks.
    void leaveClosedApp(const RequestScope& scope) const;
    // For those who keep something for the length of a request and must put it right at its end.
    Signal<RequestScope> taskEnded;

    // The app that a request is about while it runs, else the one in which the person works.
    std::optional<App> targetApp(const RequestScope& scope) const;

    // Reads the window of that app, and keeps it as the request's last look. Waits for a window that is just opening,
    // and for the page of a browser when told to. Throws ScreenFailure.
    enum class WebContent { asItIs, awaited };
    Task<SnapshotPointer> look(RequestScope scope, WebContent content = WebContent::asItIs);
    // The windows of that app, the one in front first.
    Task<std::vector<ElementHandle>> windows(RequestScope scope);
    // One of them, wherever it stands, without making it the last look; nothing when it has gone or does not answer.
    Task<SnapshotPointer> read(ElementHandle window, RequestScope scope);
    // The same with the window in front for a moment: Thunderbird tells nothing of one that is covered.
    Task<SnapshotPointer> readInFront(SnapshotPointer covered, RequestScope scope);
    // Throws when the person has gone to another tab since: what would come forward or be scrolled is theirs.
    Task<> requirePage(RequestScope scope);
    // Before each press: the windows that come with it are looked at first.
    Task<> notePress(RequestScope scope);
    // Clicks an element where it stands by then.
    Task<bool> click(UINode element, RequestScope scope, std::optional<QPointF> fromCorner = {});
    // What has the keyboard in it.
    Task<std::optional<UINode>> focusedElement(RequestScope scope);
    // After each look, with the app of the request.
    Signal<SnapshotPointer, RequestScope> looked;

    // Call it after each text typed into a field: one that is never sent is taken back at the end.
    void noteTyped(const UINode& field, const QString& text, const RequestScope& scope);

    // Before anything is typed or pressed elsewhere: one of Orvane's own windows lets go of the keyboard, and it asks for keys.
    Task<> activateTarget(RequestScope scope);
    // Where the desktop lets nobody press keys for others unasked, the person is asked, once.
    Task<> askForKeys(RequestScope scope);
    // For an app that takes no clicks or keys behind others: does the work with it in front, for a moment, once the person
    // pauses. False when they go on, and when it is not certain which of its windows is the one at the point.
    Task<bool> inFront(QString reason, std::optional<QPointF> at, std::function<Task<bool>()> work,
                       RequestScope scope);

    // The window asks the person to sign in. Told once for each request.
    Signal<App> loginWallMet;

private:
    void requireRunning(const RequestScope& scope) const;
    void followLauncher(const RequestScope& scope) const;
    Task<SnapshotPointer> patientCapture(App app, RequestScope scope);
    Task<SnapshotPointer> capture(App app, RequestScope scope);
    Task<SnapshotPointer> settled(ElementHandle window, RequestScope scope);
    Task<SnapshotPointer> whenPageShows(App app, SnapshotPointer look, int passes, RequestScope scope);
    Task<SnapshotPointer> pageInFront(App app, SnapshotPointer look, RequestScope scope);
    Task<ElementHandle> chooseWindow(App app, RequestScope scope);
    Task<std::optional<ElementHandle>> windowOfPress(std::vector<ElementHandle> windows, RequestScope scope);
    Task<bool> followLink(std::vector<ElementHandle> windows, App app, RequestScope scope);
    Task<std::optional<ElementHandle>> dialogOfService(App app);
    Task<> showBehind(App app, RequestScope scope);
    bool isOnThisDesktop(const App& app) const;
    Task<> putBack(RequestScope scope);
    Task<> takeBackUnsent(RequestScope scope);
    Task<bool> shows(ScreenTask::Typed typed);
    Task<> eraseWithKeys(ScreenTask::Typed typed, RequestScope scope);

    Platform m_computer;
    Clock& m_clock;
    const FocusMemory& m_focus;
    NotificationCenter& m_notifications;
    bool m_hasAskedForKeys = false;
    // Apps that have shown what stands in their windows.
    std::vector<App> m_told;
};

} // namespace orvane
