#include "platform/linux/HeldKeys.h"

#include <set>

#include <xcb/xtest.h>

namespace orvane {

// Every keyboard but the one through which programs press keys.
static std::vector<xcb_input_device_id_t> keyboards(xcb_connection_t* connection) {
    std::vector<xcb_input_device_id_t> found;
    XReply<xcb_input_xi_query_version_reply_t> version(
        xcb_input_xi_query_version_reply(connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
    if (!version) return found;
    XReply<xcb_input_xi_query_device_reply_t> devices(xcb_input_xi_query_device_reply(
        connection, xcb_input_xi_query_device(connection, XCB_INPUT_DEVICE_ALL), nullptr));
    if (!devices) return found;
    for (auto one = xcb_input_xi_query_device_infos_iterator(devices.get()); one.rem > 0;
         xcb_input_xi_device_info_next(&one)) {
        auto name = QByteArray(xcb_input_xi_device_info_name(one.data), one.data->name_len);
        if (one.data->type == XCB_INPUT_DEVICE_TYPE_SLAVE_KEYBOARD && !name.contains("XTEST"))
            found.push_back(one.data->deviceid);
    }
    return found;
}

HeldKeys::HeldKeys() {
    if (!m_server.isConnected() || !m_server.has(xcb_input_id) || !m_server.has(xcb_test_id)) return;
    auto* connection = m_server.connection();
    constexpr uint32_t strokes = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_KEY_RELEASE;
    for (auto keyboard : keyboards(connection)) {
        auto asked = xcb_input_xi_grab_device(connection, m_server.root(), XCB_CURRENT_TIME, XCB_NONE,
                                              keyboard, XCB_INPUT_GRAB_MODE_22_ASYNC,
                                              XCB_INPUT_GRAB_MODE_22_ASYNC, false, 1, &strokes);
        XReply<xcb_input_xi_grab_device_reply_t> taken(
            xcb_input_xi_grab_device_reply(connection, asked, nullptr));
        if (taken && taken->status == XCB_GRAB_STATUS_SUCCESS) m_keyboards.push_back(keyboard);
    }
    m_longest.setSingleShot(true);
    m_longest.callOnTimeout([this] { letGo(); });
    m_longest.start(std::chrono::seconds(10));
}

void HeldKeys::read() {
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(m_server.connection())}) {
        if ((event->response_type & 0x7F) != XCB_GE_GENERIC) continue;
        const auto& stroke = reinterpret_cast<const xcb_input_key_press_event_t&>(*event);
        bool isDown = stroke.event_type == XCB_INPUT_KEY_PRESS;
        bool isRepeated = isDown && (stroke.flags & XCB_INPUT_KEY_EVENT_FLAGS_KEY_REPEAT);
        if ((isDown && !isRepeated) || stroke.event_type == XCB_INPUT_KEY_RELEASE)
            m_strokes.push_back({isDown, xcb_keycode_t(stroke.detail)});
    }
}

void HeldKeys::letGo() {
    for (auto keyboard : m_keyboards)
        xcb_input_xi_ungrab_device(m_server.connection(), XCB_CURRENT_TIME, keyboard);
    m_keyboards.clear();
    xcb_flush(m_server.connection());
}

void HeldKeys::awaitServer() {
    auto* connection = m_server.connection();
    XReply<xcb_get_input_focus_reply_t> done(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
}

void HeldKeys::typeAgain() {
    auto* connection = m_server.connection();
    auto press = [&](bool isDown, xcb_keycode_t key) {
        xcb_test_fake_input(connection, isDown ? XCB_KEY_PRESS : XCB_KEY_RELEASE, key, XCB_CURRENT_TIME,
                            m_server.root(), 0, 0, 0);
    };
    std::set<xcb_keycode_t> down;
    // What comes while this is typed comes after it.
    for (read(); !m_strokes.empty(); read()) {
        for (auto [isDown, key] : std::exchange(m_strokes, {})) {
            // One that was down before was let go there.
            if (!isDown && !down.contains(key)) continue;
            press(isDown, key);
            isDown ? void(down.insert(key)) : void(down.erase(key));
        }
        awaitServer();
    }
    // The keyboard itself tells nobody any more that these come up.
    for (auto key : down) press(false, key);
    // The server drops what it has not read when a connection ends: a key would stay down for good.
    awaitServer();
}

HeldKeys::~HeldKeys() {
    if (!m_server.isConnected()) return;
    typeAgain();
    letGo();
    // One may have come right before the keyboard was free again.
    awaitServer();
    typeAgain();
}

} // namespace orvane
