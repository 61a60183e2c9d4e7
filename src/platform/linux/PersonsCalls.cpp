#include "platform/linux/PersonsCalls.h"

#include "platform/linux/XKeys.h"

#include <xcb/xinput.h>

namespace orvane {

PersonsCalls::PersonsCalls() {
    if (!m_server.has(xcb_input_id)) return;
    auto* connection = m_server.connection();
    XReply<xcb_input_xi_query_version_reply_t> version(
        xcb_input_xi_query_version_reply(connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
    // These events arrive even while another program has the keyboard, such as the window manager.
    struct {
        xcb_input_event_mask_t head{XCB_INPUT_DEVICE_ALL, 1};
        uint32_t events = XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_KEY_RELEASE
                          | XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS
                          | XCB_INPUT_XI_EVENT_MASK_RAW_TOUCH_BEGIN;
    } wanted;
    xcb_input_xi_select_events(connection, m_server.root(), 1, &wanted.head);
    constexpr xcb_keysym_t leftAlt = 0xFFE9, rightAlt = 0xFFEA, leftSuper = 0xFFEB, rightSuper = 0xFFEC;
    for (auto key : {leftAlt, rightAlt, leftSuper, rightSuper})
        m_callingKeys.insert(XKeys::keycode(m_server, key));
}

void PersonsCalls::read() {
    constexpr uint32_t lastButton = 3;
    // The answer to this question comes after all events so far.
    m_server.pointer();
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(m_server.connection())}) {
        if ((event->response_type & 0x7F) != XCB_GE_GENERIC) continue;
        // All these events have the same layout.
        const auto& one = reinterpret_cast<const xcb_input_raw_key_press_event_t&>(*event);
        bool isKey = one.event_type == XCB_INPUT_RAW_KEY_PRESS || one.event_type == XCB_INPUT_RAW_KEY_RELEASE;
        bool isWheel = one.event_type == XCB_INPUT_RAW_BUTTON_PRESS && one.detail > lastButton;
        if (!isWheel) m_haveClicked = !isKey;
        m_haveUsedKeys |= isKey && m_callingKeys.contains(one.detail);
    }
}

bool PersonsCalls::haveClicked() {
    read();
    return m_haveClicked;
}

bool PersonsCalls::haveUsedKeys() {
    read();
    return m_haveUsedKeys;
}

} // namespace orvane
