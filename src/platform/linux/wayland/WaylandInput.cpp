#include "platform/linux/wayland/WaylandInput.h"

#include "platform/linux/XKeys.h"

#include <algorithm>

namespace orvane {

void WaylandInput::makeEvent(uint8_t event, uint8_t detail, QPoint at) {
    // The X server's keys begin after eight others.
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

// A letter that stands on none of the person's keys would be lost without a word.
Task<bool> WaylandInput::type(QString text, Target window, std::stop_token stop) {
    if (window) co_return co_await LinuxInput::type(text, window, stop);
    auto letters = text.toUcs4();
    bool canType = std::ranges::all_of(
        letters, [&](char32_t letter) { return XKeys::keycode(m_server, XKeys::symbol(letter)) != 0; });
    if (!canType || !canFake()) co_return false;
    for (auto letter : letters) {
        throwIfStopped(stop);
        m_remote.letter(XKeys::symbol(letter), true);
        m_remote.letter(XKeys::symbol(letter), false);
        co_await m_clock.sleep(3ms);
    }
    co_await m_remote.arrived();
    co_return true;
}

} // namespace orvane
