// Presses keys and moves the pointer in a Wayland session. The desktop asks the person once, and gives a token that proves
// their consent later. It shows a notice while the session is open, so the session closes after a minute without input.
//
//     bool mayPress = co_await remote.start();             // asks the person if needed
//     remote.key(code, true); remote.key(code, false);     // from any thread
#pragma once

#include "base/Clock.h"
#include "base/Worker.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/wayland/EmulatedInput.h"
#include "platform/linux/wayland/Portal.h"

#include <QRectF>

#include <mutex>

namespace orvane {

class RemoteControl : public QObject {
    Q_OBJECT

public:
    // The folder stores the token.
    RemoteControl(Portal& portal, Clock& clock, const QString& folder);

    // The person has agreed, now or earlier. Main thread.
    bool isAllowed() const;
    // Returns whether keys can be pressed now. Calls during the question to the person wait for the same answer. Main thread.
    Task<bool> start();

    // Any thread may call the functions below.

    // Whether input arrives now. After a pause it does not, but this call reopens the session for later input.
    bool isOpen();
    // Codes are those of the Linux kernel.
    void key(quint32 code, bool down);
    // By its symbol; where the desktop takes only key codes, `layoutOfKeys` gives the person's active layout.
    void letter(quint32 symbol, bool down);
    std::optional<int> layoutOfKeys() const;
    void button(bool down);
    // The displays are those of the X server.
    void movePointer(QPointF to, const std::vector<QRectF>& displays);
    // Positive values turn it towards the person.
    void turnWheel(int notches);
    // Returns once all input so far has arrived.
    Task<> arrived();

private:
    // A screen, and the desktop's number for it.
    struct Screen {
        uint number = 0;
        QRectF place;
    };

    Task<bool> open();
    Task<Portal::Answer> ask(QString session, bool sharesScreens);
    Task<std::unique_ptr<EmulatedInput>> openSocket(QString session);
    void begin(const QString& session, const QVariantMap& answer, std::unique_ptr<EmulatedInput> emulated);
    Task<> openAgain();
    void forgetWord();
    void closeWhenIdle();
    void forget(const QString& session);
    static std::vector<Screen> screens(const QVariant& streams);
    EmulatedInput* emulated();
    void tell(const QString& method, QVariantList arguments);

    Portal& m_portal;
    Clock& m_clock;
    FileSecrets m_kept;
    QByteArray m_word;
    bool m_canShareScreens = true;
    std::vector<Completion<bool>> m_waiting;
    Subscription m_idle;

    mutable std::mutex m_mutex;
    QString m_session;
    std::vector<Screen> m_screens;
    // Only where the desktop takes input over a socket.
    std::unique_ptr<EmulatedInput> m_emulated;
    Duration m_lastUse{0};
    bool m_isHolding = false;
    // Sends the calls in order, without making the callers wait.
    Worker m_worker{"remote"};
};

} // namespace orvane
