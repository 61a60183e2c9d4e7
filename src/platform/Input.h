// Keys and pointer: what the person does with them, and what Orvane presses in their place. Points are global.
// Main thread, but for the pointer, which any thread may move and press.
//
// Keys are named as Qt names them: the key that gives commands is Qt::CTRL, whatever stands on it.
//
//     input.press(Qt::CTRL | Qt::Key_A);                // as if the person did it, in whatever is in front
//     input.press(Qt::Key_Return, window.id);           // in a window behind others
#pragma once

#include "base/Clock.h"
#include "base/Subscription.h"

#include <QKeyCombination>
#include <QPointF>

namespace orvane {

enum class MediaKey { playPause, next, previous };

class Input {
public:
    // The id of a Window. Without one, an event goes to whatever has the keyboard or lies under the point.
    using Target = std::optional<quint64>;

    virtual ~Input() = default;

    // For whatever plays now, in any app. False when there is no player.
    virtual Task<bool> press(MediaKey key) = 0;

    // Since the person last touched keyboard or pointer. What Orvane presses does not count.
    virtual Duration sinceLastInput() const = 0;

    // An open menu, of this process where one is given, has the keyboard: keys go to it, whatever is in front.
    virtual bool menuHasKeyboard(std::optional<int> process = {}) const = 0;
    // Escape for such a menu, and for nothing else, whatever closes meanwhile. False when there is none.
    virtual bool closeMenu(int process) = 0;

    // A press or a turn of the wheel is still on its way: a window manager may look at each first, and bring forward whatever
    // lies there by then.
    virtual bool isPointerBusy() const = 0;

    // What the person types waits until this ends, and goes to whatever is in front then. Without effect where the desktop
    // lets no program do that.
    virtual Subscription holdPersonsKeys() = 0;
    // For work behind the person's window. What they type goes there at once, and waits only while a menu or a new window has
    // the keyboard: neither gets any of it, however late it comes.
    virtual Subscription guardPersonsKeys() = 0;
    // How long the first of them has waited; 0 when none does. Without end where none can wait: it has gone astray.
    virtual Duration personsKeysWait() const = 0;

    // Until this ends, no key, click or turn of the wheel that goes to whatever is in front reaches one of these windows,
    // however fast somebody brings it forward: it does not go out then.
    virtual Subscription spare(std::vector<quint64> windows) = 0;

    // Each of these says whether the event went out, in the order of the calls. Not every app takes events while it is in
    // the background: some are known to and say no here, of others look at what became of it.
    virtual bool press(QKeyCombination key, Target window = {}) = 0;
    // Any letters of any language, as key after key. Ends with Cancelled between two of them.
    virtual Task<bool> type(QString text, Target window, std::stop_token stop) = 0;
    // The first button. One that is down when Orvane ends comes up.
    virtual bool button(bool down, QPointF at, Target window = {}) = 0;
    // With the button down, it drags.
    virtual bool movePointer(QPointF to) = 0;
    // Up when positive.
    virtual bool scroll(int lines, std::optional<QPointF> at = {}, Target window = {}) = 0;
};

} // namespace orvane
