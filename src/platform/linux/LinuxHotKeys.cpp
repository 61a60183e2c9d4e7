/*
 * Grabs keys on the X server's root window and turns its key events into calls to their owners. A
 * grab adds an entry to a map shared with the event handler, and ending the returned subscription
 * erases it and frees the key. A press is looked up by code and modifiers, a release by code
 * alone.
 */
#include "platform/linux/LinuxHotKeys.h"

#include "platform/linux/XKeys.h"

namespace orvane {

// To the server, a key with Caps Lock or Num Lock on is a different key.
static constexpr uint16_t locks[] = {0, XCB_MOD_MASK_LOCK, XCB_MOD_MASK_2,
                                     XCB_MOD_MASK_LOCK | XCB_MOD_MASK_2};
// Drops the lock bits: Control with Num Lock on arrives as 0x14 and finds the entry under 0x04.
static constexpr uint16_t modifierMask =
    XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;

static bool isDown(const XServer& server, xcb_keycode_t code) {
    auto cookie = xcb_query_keymap(server.connection());
    XReply<xcb_query_keymap_reply_t> map(xcb_query_keymap_reply(server.connection(), cookie, nullptr));
    // One bit per key code: code 38 is bit 6 of byte 4. Without a reply the key counts as up.
    return map && (map->keys[code / 8] >> (code % 8) & 1);
}

LinuxHotKeys::LinuxHotKeys(XEvents& events) : m_events(events) {
    m_watching = events.arrived.connect([this, grabs = m_grabs](const xcb_generic_event_t& event) {
        const auto& key = reinterpret_cast<const xcb_key_press_event_t&>(event);
        int kind = event.response_type & 0x7F;
        // The server repeats a held key as a release and a press with the same time.
        if (kind == XCB_KEY_RELEASE) {
            m_released = key.time;
            if (!isDown(m_events.server, key.detail)) release(*grabs, key.detail);
            // Waiting for the key map can move events into xcb's own queue, where the socket no
            // longer announces them.
            m_events.deliverSoon();
        } else if (kind == XCB_KEY_PRESS && key.time != m_released) {
            press(*grabs, key);
        }
    });
}

void LinuxHotKeys::press(Grabs& grabs, const xcb_key_press_event_t& event) {
    auto found = grabs.find({event.detail, uint16_t(event.state & modifierMask)});
    if (found == grabs.end()) return;
    found->second.isDown = true;
    // A copy, since the callback may end its own subscription and so erase this entry while it
    // runs.
    auto pressed = found->second.pressed;
    pressed();
}

// Ignores the modifiers: the person may have released them first.
void LinuxHotKeys::release(Grabs& grabs, xcb_keycode_t code) {
    for (auto& [grab, owner] : grabs) {
        // Of two grabs on one code, only one whose press was seen reports the release, and only
        // once.
        if (grab.first != code || !std::exchange(owner.isDown, false)) continue;
        auto released = owner.released;
        if (released) released();
        return;
    }
}

static void letGo(const XServer& server, xcb_keycode_t code, uint16_t mask) {
    for (auto lock : locks) xcb_ungrab_key(server.connection(), code, server.root(), mask | lock);
    xcb_flush(server.connection());
}

Subscription LinuxHotKeys::grab(QKeyCombination key, const QString&, std::function<void()> pressed,
                                std::function<void()> released) {
    const auto& server = m_events.server;
    if (!server.isConnected()) return {};
    auto code = XKeys::keycode(server, key.key());
    auto mask = XKeys::modifiers(key.keyboardModifiers());
    // The server accepts a second grab by the same client, and ending either subscription would
    // then free the key for both.
    if (code == 0 || m_grabs->contains({code, mask})) return {};
    bool taken = false;
    for (auto lock : locks) {
        auto cookie = xcb_grab_key_checked(server.connection(), true, server.root(), mask | lock, code,
                                           XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
        XReply<xcb_generic_error_t> error(xcb_request_check(server.connection(), cookie));
        taken |= bool(error);
    }
    m_events.deliverSoon();
    if (taken) {
        // Some of the four grabs may have succeeded. This frees only ours, not another program's.
        letGo(server, code, mask);
        return {};
    }
    m_grabs->emplace(Grab(code, mask), Owner{std::move(pressed), std::move(released)});
    return Subscription([&server, code, mask, grabs = std::weak_ptr(m_grabs)] {
        // When Orvane ends, the server itself releases the keys.
        auto alive = grabs.lock();
        if (!alive) return;
        // A key still held now gets no released call.
        alive->erase({code, mask});
        letGo(server, code, mask);
    });
}

} // namespace orvane
