// The work in other apps' windows: finds a request's app, reads its window, and restores everything at the end. The state
// of a request is in its ScreenTask. Main thread.
//
//     auto look = co_await screen.look(scope, ScreenSession::WebContent::awaited);
//     text = look->rendered();
#pragma once

#include "base/NotificationCenter.h"
#include "screen/PersonsText.h"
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
        // The request's app has closed. What was meant for it must not reach the app that the person has in front.
        appClosed,
        noWindow,
        notTold,
        // Some apps tell nothing while a dialog waits for an answer.
        awaitsAnswer,
        screenLocked
    };

    // `name` is the host of a page that is not shown, else the app. `window` is the window that waits for an answer.
    explicit ScreenFailure(Kind kind, const QString& name = {}, const QString& window = {});
    Kind kind;
};

class ScreenSession {
public:
    ScreenSession(Platform computer, Clock& clock, const FocusMemory& focus,
                  NotificationCenter& notifications);

    FocusArbitrator arbitrator;
    Pointer pointer;

    // Call once for each request, around all its work. `endTask` gives the screen back. That goes on by itself, and also
    // removes messages that were typed but never sent.
    void beginTask(const std::optional<App>& app, const RequestScope& scope);
    void endTask(const RequestScope& scope);
    // If the request's app has closed, turns to the app that the person works in. Only for tools that look.
    void leaveClosedApp(const RequestScope& scope) const;
    // For code that must put something right at the end of a request.
    Signal<RequestScope> taskEnded;

    // The request's app while it runs, else the app that the person works in.
    std::optional<App> targetApp(const RequestScope& scope) const;

    // Reads the window of that app, and keeps it as the request's last look. Waits for a window that is just opening,
    // and for the page of a browser when told to. Throws ScreenFailure.
    enum class WebContent { asItIs, awaited };
    Task<SnapshotPointer> look(RequestScope scope, WebContent content = WebContent::asItIs);
    // The windows of that app, the one in front first.
    Task<std::vector<ElementHandle>> windows(RequestScope scope);
    // Reads one of them, wherever it is, without making it the last look; nothing if it is gone or does not answer.
    Task<SnapshotPointer> read(ElementHandle window, RequestScope scope);
    // The same with the window in front for a moment, because Thunderbird reports nothing about a covered window.
    Task<SnapshotPointer> readInFront(SnapshotPointer covered, RequestScope scope);
    // Call before keys and clicks. Finds out which window has the page, and throws if the person has gone to another tab since:
    // the work would bring forward or scroll their page.
    Task<> requirePage(RequestScope scope);
    // Call before each press, so that later looks begin with the windows that it opens.
    Task<> notePress(RequestScope scope);
    // Clicks an element at its current place.
    Task<bool> click(UINode element, RequestScope scope, std::optional<QPointF> fromCorner = {});
    Task<std::optional<UINode>> focusedElement(RequestScope scope);
    Signal<SnapshotPointer, RequestScope> looked;

    // Call after typing a text into a field. A message that is never sent is removed at the end.
    void noteTyped(const UINode& field, const QString& text, const RequestScope& scope);

    // Call before typing or pressing in another app: Orvane's own windows let go of the keyboard, and it asks for keys.
    Task<> activateTarget(RequestScope scope);
    // If the desktop needs permission before programs press keys, asks the person once.
    Task<> askForKeys(RequestScope scope);
    // For an app that takes no clicks or keys in the background: does the work with it in front, once the person pauses.
    // False if they go on, or if it is unclear which window is at the point.
    Task<bool> inFront(QString reason, std::optional<QPointF> at, std::function<Task<bool>()> work,
                       RequestScope scope);

    // The window asks the person to sign in. Sent once for each request.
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
    PersonsText::Known m_texts;
    // Apps that have reported the contents of a window.
    std::vector<App> m_told;
};

} // namespace orvane
