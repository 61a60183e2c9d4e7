// Another app's window, lent to Orvane for a moment. What the person types meanwhile never reaches it, and afterwards their
// window, keyboard and pointer are as before. A person who types on gets all of it back at once. Main thread.
//
//     auto mail = co_await Borrowed::take(screen, {.app = app}, stop);
//     if (mail && mail->isOurs()) computer.input.press(Qt::Key_Return);
//     if (mail) co_await mail->giveBack();
#pragma once

#include "base/Activity.h"
#include "platform/Apps.h"
#include "platform/ElementTree.h"
#include "platform/Platform.h"

#include <set>

namespace orvane {

class Borrowed : public std::enable_shared_from_this<Borrowed> {
public:
    struct Loan {
        App app;
        // Which of the app's windows (Window::id) to bring forward.
        std::optional<quint64> window{};
        // The app stays behind, but the work may open a menu or a window that takes the keyboard.
        bool staysBehind = false;
        // The menu bar's entry that the work presses. A second press closes its menu.
        std::optional<ElementHandle> menu{};
    };
    struct Screen {
        Platform computer;
        Clock& clock;
        // The windows that are lent.
        Activity lent{};
        // Nothing here is touched after this.
        std::stop_token end{};
    };
    // Nothing if the person has gone on: then nothing was lent.
    static Task<std::shared_ptr<Borrowed>> take(Screen screen, Loan loan, std::stop_token stop);

    // False once the person has everything back.
    bool isOurs() const { return bool(m_isOurs); }
    // The app's other windows from before. The person may go there.
    const std::set<quint64>& others() const { return m_others; }

    Task<> giveBack();

    // Whether the app is in front, with the given window, if any, above its others.
    static bool isInFront(const Platform& computer, const App& app, std::optional<quint64> window);
    static std::optional<quint64> topWindow(const Platform& computer, const App& app);

private:
    Borrowed(Screen screen, Loan loan) : m_screen(std::move(screen)), m_loan(std::move(loan)) {}

    struct Place {
        std::optional<App> app;
        std::optional<quint64> window;
    };
    Place placeIn(const std::optional<App>& app) const;
    Task<bool> begin(std::stop_token stop);
    Task<bool> bringForward(std::stop_token stop);
    std::set<quint64> windowsBeside() const;
    Subscription sparePersons() const;
    void notePerson(const App& inFront, Duration begun);
    bool isDialogOfApp(const App& front) const;
    bool hasPersonGoneElsewhere(const std::optional<App>& previous) const;
    bool doKeysGoAstray() const;
    static Task<> watch(std::weak_ptr<Borrowed> lent, Screen screen);
    Task<> giveWay();
    Task<> bringBack();
    Task<> closeMenus();
    static Task<> closeLateMenus(std::shared_ptr<Borrowed> lent, std::stop_token end);

    Screen m_screen;
    Platform& m_computer = m_screen.computer;
    Clock& m_clock = m_screen.clock;
    Loan m_loan;
    // Where the person goes on afterwards. They may leave for elsewhere during the work.
    Place m_persons;
    std::set<quint64> m_others;
    Subscription m_isOurs, m_keys, m_behind, m_spared, m_watching;
};

} // namespace orvane
