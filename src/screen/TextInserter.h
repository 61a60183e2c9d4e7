// Puts a text where the caret stands in another app. It writes into the field where the app hears of that, else the app
// comes to the front for a moment and it pastes, and types only where neither changes anything. A paste leaves the person's clipboard as it was. Main thread.
//
//     auto outcome = co_await inserter.insert("Hello", app, {.background = true}, scope);
//     if (!outcome.isConfirmed) …                       // it went out, but nobody can see it
#pragma once

#include "platform/Clipboard.h"
#include "screen/ScreenSession.h"

namespace orvane {

class TextInserter {
public:
    enum class Route { accessibility, paste, keys };
    struct Outcome {
        Route route;
        // "the app" when it has no name.
        QString appName;
        // The field shows the text now, and did not before.
        bool isConfirmed = false;
        // The field can be read, and shows that nothing came.
        bool isMissing = false;
        bool operator==(const Outcome&) const = default;
    };
    struct Options {
        // Where the app takes a written text and does nothing with it.
        bool forcePaste = false;
        // Never brings the app to the front. What it makes of a paste there is for the caller to see.
        bool background = false;
        // The text takes the place of all that stands in the field, which is selected.
        bool replacesAll = false;
        // What stands behind the caret goes on in a paragraph of its own.
        bool standsAbove = false;
    };

    // The text did not go out; the model reads the description.
    struct Failure : Error {
        enum class Kind {
            couldNotActivate,
            // They went on working in another app.
            personBusy,
            noTargetApp,
            notTrusted,
            clipboardChanged,
            nothingToType,
            disturbed,
            wouldRun,
            noField,
            // The desktop keeps the keyboard from programs, for this reason.
            noKeyboard
        };
        Failure(Kind kind, const QString& app = {}, const QString& reason = {});
        Kind kind;
    };

    TextInserter(Platform computer, Clock& clock, ScreenSession& screen)
        : m_computer(computer), m_clock(clock), m_screen(screen) {}

    // Into the app that the person works in when none is given. Throws a Failure. Line breaks at the ends are left out, and
    // none within it sends anything.
    Task<Outcome> insert(QString text, std::optional<App> app, Options options, RequestScope scope);

    // What stands in the field with the keyboard.
    Task<std::optional<QString>> focusedValue(App app) const;

    // Whole characters together, at most 20 code units in each piece unless one character is longer.
    static std::vector<QString> utf16SafeChunks(const QString& text, int mostUnits);

private:
    bool isInFront(const App& app) const;
    bool isTerminal(const App& app) const;

    // What the field showed before, and whether it shows the text since.
    struct Field {
        std::optional<ElementHandle> handle;
        std::optional<QString> before;
        bool isTerminal = false;
        // A button or a menu: it would take letters for presses.
        bool isControl = false;
    };
    enum class Landed { yes, changed, no, unknown };
    Task<Field> focusedField(App app) const;
    Task<Landed> look(Field field, QString text, Duration limit) const;

    Task<Landed> paste(QString text, App app, Field field, ClipboardForms before, bool inFront,
                       RequestScope scope);
    Task<> type(QString text, App app, RequestScope scope);
    Task<Outcome> typed(QString text, App app, RequestScope scope);
    Task<Outcome> pasteOrType(QString text, App app, Options options, RequestScope scope);
    Task<Outcome> write(QString text, App app, Options options, bool intoTerminal, bool cameForward,
                        RequestScope scope);
    Task<Outcome> inFront(QString text, App app, Options options, bool intoTerminal, RequestScope scope);

    Platform m_computer;
    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
