// Inserts a text at the caret of another app. Writes into the field directly if the app notices that. Else it brings the
// app to the front and pastes, or types if nothing changes. Restores the person's clipboard. Main thread.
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
        // For apps that accept a written text but do nothing with it.
        bool forcePaste = false;
        // Never brings the app to the front. The caller checks whether a paste had any effect.
        bool background = false;
        // The text replaces the whole field, which is already selected.
        bool replacesAll = false;
        // The text behind the caret moves to a paragraph of its own.
        bool standsAbove = false;
    };

    // The text did not go out; the model reads the description.
    struct Failure : Error {
        enum class Kind {
            couldNotActivate,
            // The person went on working in another app.
            personBusy,
            noTargetApp,
            notTrusted,
            clipboardChanged,
            nothingToType,
            disturbed,
            wouldRun,
            noField,
            // The desktop does not let programs type, for the given reason.
            noKeyboard
        };
        Failure(Kind kind, const QString& app = {}, const QString& reason = {});
        Kind kind;
    };

    TextInserter(Platform computer, Clock& clock, ScreenSession& screen)
        : m_computer(computer), m_clock(clock), m_screen(screen) {}

    // Without `app`, uses the request's app. Throws a Failure. Line breaks send nothing; those at the ends only go into text areas.
    Task<Outcome> insert(QString text, std::optional<App> app, Options options, RequestScope scope);

    Task<std::optional<QString>> focusedValue(App app) const;

    // Whole characters together, at most 20 code units in each piece unless one character is longer.
    static std::vector<QString> utf16SafeChunks(const QString& text, int mostUnits);

private:
    bool isInFront(const App& app) const;
    bool isTerminal(const App& app) const;

    // The focused field, and its text from before.
    struct Field {
        std::optional<ElementHandle> handle;
        std::optional<QString> before;
        bool isTerminal = false;
        // Has several lines.
        bool isArea = false;
        // A button or a menu, which would take letters for presses.
        bool isControl = false;
        // A text that nobody can write, such as a calculator's number. The app takes keys all the same.
        bool isDisplay = false;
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
