/*
 * Collects raw key events from the X server and replays them on request to tell whether a
 * switching key was released after a combination. The queue is only emptied in wereJustUsed(), and
 * the two flags carry the state from one call to the next.
 */
#include "platform/linux/SwitchingKeys.h"

#include "platform/linux/XKeys.h"

#include <xcb/xinput.h>

namespace orvane {

SwitchingKeys::SwitchingKeys() {
    if (!m_server.isConnected() || !m_server.has(xcb_input_id)) return;
    for (auto key : {Qt::Key_Alt, Qt::Key_Meta}) m_keys.insert(XKeys::keycode(m_server, key));
    auto* connection = m_server.connection();
    // Whoever has the keyboard: the window manager has it while the person chooses.
    XReply<xcb_input_xi_query_version_reply_t> version(
        xcb_input_xi_query_version_reply(connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
    struct {
        xcb_input_event_mask_t head{XCB_INPUT_DEVICE_ALL_MASTER, 1};
        uint32_t events = XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_KEY_RELEASE;
    } wanted;
    xcb_input_xi_select_events(connection, m_server.root(), 1, &wanted.head);
    xcb_flush(connection);
}

bool SwitchingKeys::wereJustUsed() {
    if (m_keys.empty()) return false;
    // All that has happened so far.
    m_server.idle();
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(m_server.connection())}) {
        // The top bit only marks events sent by another client.
        if ((event->response_type & 0x7F) != XCB_GE_GENERIC) continue;
        const auto& stroke = reinterpret_cast<const xcb_input_raw_key_press_event_t&>(*event);
        bool isDown = stroke.event_type == XCB_INPUT_RAW_KEY_PRESS;
        bool isSwitching = m_keys.contains(xcb_keycode_t(stroke.detail));
        if (isDown) {
            // Alt down clears both flags, Tab down sets m_hasOther, Tab up changes nothing, and
            // Alt up then sets m_wereUsed. Alt pressed alone leaves it false.
            m_wereUsed = false;
            m_hasOther = !isSwitching;
        } else if (isSwitching) {
            m_wereUsed = m_hasOther;
        }
    }
    return m_wereUsed;
}

} // namespace orvane
