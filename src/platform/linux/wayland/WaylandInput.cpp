#include "platform/linux/wayland/WaylandInput.h"

#include "platform/linux/XKeys.h"

#include <algorithm>

namespace orvane {

void WaylandInput::makeEvent(uint8_t event, uint8_t detail, QPoint at) {
    // The X server adds 8 to the kernel's key codes.
    constexpr quint32 firstKey = 8;
    constexpr uint8_t up = 4, down = 5;
    switch (event) {
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE:
        return m_remote.key(detail - firstKey, event == XCB_KEY_PRESS);
    case XCB_MOTION_NOTIFY:
        return m_remote.movePointer(at, m_displays.pixels());
    case XCB_BUTTON_PRESS:
        if (detail == up || detail == down) return m_remote.turnWheel(detail == up ? -1 : 1);
        return m_remote.button(true);
    case XCB_BUTTON_RELEASE:
        if (detail != up && detail != down) m_remote.button(false);
    }
}

void WaylandInput::press(XKeys::Stroke stroke) {
    auto shift = XKeys::keycode(m_server, Qt::Key_Shift);
    if (stroke.withShift) fake(XCB_KEY_PRESS, shift);
    fake(XCB_KEY_PRESS, stroke.key);
    fake(XCB_KEY_RELEASE, stroke.key);
    if (stroke.withShift) fake(XCB_KEY_RELEASE, shift);
}

Task<Subscription> WaylandInput::holdPersonsKeys() {
    // Reopens the session for our own keys if a pause has closed it.
    m_remote.isOpen();
    if (m_holders++ == 0) m_heldSince = m_clock.steady();
    auto giveBack = [this, watching = std::make_shared<Subscription>(m_idle.watchClosely())] {
        --m_holders;
        // Watches for another second: otherwise the person's keys could not be told from our last ones.
        m_lastLook = m_clock.after(1s, [watching] { watching->end(); });
    };
    co_return Subscription(giveBack);
}

Task<bool> WaylandInput::goBack(int windows) {
    if (!m_remote.isOpen() && m_remote.isAllowed()) co_await m_remote.start();
    if (!m_remote.isOpen()) co_return false;
    auto alt = XKeys::keycode(m_server, Qt::Key_Alt), next = XKeys::keycode(m_server, Qt::Key_Escape);
    fake(XCB_KEY_PRESS, alt);
    for (int step = 1; step <= windows; ++step) {
        fake(XCB_KEY_PRESS, next);
        fake(XCB_KEY_RELEASE, next);
        // GNOME must notice the held Alt before the second step.
        if (step < windows) co_await m_clock.sleep(25ms);
    }
    fake(XCB_KEY_RELEASE, alt);
    co_return true;
}

Duration WaylandInput::personsKeysWait() const {
    bool hasBegun = m_holders > 0 && m_clock.steady() - sinceLastInput() > m_heldSince;
    return hasBegun ? Duration::max() : Duration(0);
}

// Refuses a text with a letter that the person's keys lack: the letter would be lost without an error.
Task<bool> WaylandInput::type(QString text, Target window, std::stop_token stop) {
    if (window) co_return co_await LinuxInput::type(text, window, stop);
    auto letters = text.toUcs4();
    auto layout = m_remote.layoutOfKeys();
    std::vector<XKeys::Stroke> strokes;
    for (auto letter : letters) {
        auto symbol = XKeys::symbol(letter);
        auto stroke = layout ? XKeys::stroke(m_server, symbol, *layout)
                             : std::optional(XKeys::Stroke{XKeys::keycode(m_server, symbol), false});
        if (!stroke || stroke->key == 0) co_return false;
        strokes.push_back(*stroke);
    }
    // No letter may mix with the person's typing or follow them to another window. So each must arrive before the next.
    auto inFront = m_server.activeWindow();
    if (!canFake() || personsKeysWait() > Duration(0)) co_return false;
    for (size_t i = 0; i < strokes.size(); ++i) {
        throwIfStopped(stop);
        if (m_server.activeWindow() != inFront) co_return false;
        if (layout) {
            press(strokes[i]);
        } else {
            asOurs([this, symbol = XKeys::symbol(letters[qsizetype(i)])] {
                m_remote.letter(symbol, true);
                m_remote.letter(symbol, false);
            });
        }
        co_await m_remote.arrived();
        co_await m_clock.sleep(3ms);
    }
    // The person's keys cannot be told from ours until ours have arrived.
    if (m_holders > 0) co_await m_clock.sleep(longestWay + 20ms);
    co_return true;
}

} // namespace orvane
