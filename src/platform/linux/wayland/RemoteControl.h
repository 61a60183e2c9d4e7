// Keys and pointer of a Wayland session. The desktop asks the person once, and gives a word by which it knows later that
// they agreed. It shows them all the while that somebody may press keys, so that ends when nothing was pressed for a minute.
//
//     bool mayPress = co_await remote.start();             // asks, where nobody has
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
    // The word is kept in the folder.
    RemoteControl(Portal& portal, Clock& clock, const QString& folder);

    // The person has agreed, now or earlier. Main thread.
    bool isAllowed() const;
    // Gives whether keys can be pressed now. Who asks while the person is being asked waits for the same answer. Main thread.
    Task<bool> start();

    // From here on any thread.

    // Whether what is pressed now arrives. After a pause it does not, but the way is opened for what follows.
    bool isOpen();
    // As the kernel numbers them.
    void key(quint32 code, bool down);
    // By what stands on it; where the desktop takes only keys, it says which of the person's layouts is on.
    void letter(quint32 symbol, bool down);
    std::optional<int> layoutOfKeys() const;
    void button(bool down);
    // Among these displays, as the X server sees them.
    void movePointer(QPointF to, const std::vector<QRectF>& displays);
    // Towards the person when positive.
    void turnWheel(int notches);
    // All of it so far.
    Task<> arrived();

private:
    // A screen, and the number under which the desktop takes places on it.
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
    // Where the desktop has a socket for it.
    std::unique_ptr<EmulatedInput> m_emulated;
    Duration m_lastUse{0};
    bool m_isHolding = false;
    // Tells the desktop one thing after the other, and nobody waits for it.
    Worker m_worker{"remote"};
};

} // namespace orvane
