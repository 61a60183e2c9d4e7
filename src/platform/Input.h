// Keyboard and pointer: what the person does with them, and the events that Orvane sends. Points are global. Main thread,
// except that any thread may move and press the pointer.
//
// Keys have Qt's names: the command key is Qt::CTRL, whatever its label.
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
    // The id of a Window. Without one, an event goes to the window with the keyboard or under the point.
    using Target = std::optional<quint64>;

    virtual ~Input() = default;

    // Controls the current player, in any app. False when there is no player.
    virtual Task<bool> press(MediaKey key) = 0;

    // The time since the person last used keyboard or pointer. Orvane's own events do not count.
    virtual Duration sinceLastInput() const = 0;

    // An open menu (of the given process, if any) has the keyboard: keys go to the menu, whatever is in front.
    virtual bool menuHasKeyboard(std::optional<int> process = {}) const = 0;
    // Sends Escape to such a menu, and to nothing else even if the menu closes meanwhile. False when there is none.
    virtual bool closeMenu(int process) = 0;

    // A press or a turn of the wheel is still on its way: a window manager may inspect each first, and raise the window that
    // is under the pointer by then.
    virtual bool isPointerBusy() const = 0;

    // Holds back the person's typing until the subscription ends; it then goes to the window in front, and the pointer back to
    // where they left it. Where the desktop does not allow that, their first key is noticed.
    virtual Task<Subscription> holdPersonsKeys() = 0;
    // How long the first held key has waited; 0 when none waits. Infinite where keys cannot be held and go astray.
    virtual Duration personsKeysWait() const = 0;

    // Until the subscription ends, no key, click or turn of the wheel without a target reaches these windows: if one of them
    // comes to the front, the event is not sent.
    virtual Subscription spare(std::vector<quint64> windows) = 0;

    // Each call returns whether the event was sent; events keep the order of the calls. Some apps ignore events in the
    // background: the call returns false for those that are known to. Check the result for the others.
    virtual bool press(QKeyCombination key, Target window = {}) = 0;
    // Types any text in any language, key by key. Ends with Cancelled between two keys.
    virtual Task<bool> type(QString text, Target window, std::stop_token stop) = 0;
    // The primary button. Released when Orvane ends.
    virtual bool button(bool down, QPointF at, Target window = {}) = 0;
    // Drags while the button is down.
    virtual bool movePointer(QPointF to) = 0;
    // Positive values scroll up.
    virtual bool scroll(int lines, std::optional<QPointF> at = {}, Target window = {}) = 0;
};

} // namespace orvane
