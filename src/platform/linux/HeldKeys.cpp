#include "platform/linux/HeldKeys.h"

#include "platform/linux/XKeys.h"

#include <condition_variable>
#include <mutex>

#include <xcb/xtest.h>

namespace orvane {

// All keyboards except the one through which programs press keys.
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

static std::weak_ptr<HeldKeys> shared;

std::shared_ptr<HeldKeys> HeldKeys::held() {
    auto keys = shared.lock();
    return keys && !keys->m_isFree ? keys : nullptr;
}

std::shared_ptr<HeldKeys> HeldKeys::share() {
    auto keys = held();
    if (!keys) shared = keys = std::make_shared<HeldKeys>();
    return keys;
}

std::shared_ptr<HeldKeys> HeldKeys::hold() {
    auto keys = share();
    auto holders = keys->m_holders.lock();
    // Callers that hold the keys again and again leave a guard no time to pass any on.
    if (!holders) keys->pass();
    if (!holders) keys->m_holders = holders = std::make_shared<std::shared_ptr<HeldKeys>>(keys);
    return {holders, keys.get()};
}

std::shared_ptr<HeldKeys> HeldKeys::guard() {
    auto keys = share();
    keys->learnWindows();
    keys->m_passing.start(10ms);
    return keys;
}

Duration HeldKeys::waited() {
    auto now = std::chrono::steady_clock::now();
    m_alive = now;
    read();
    return m_firstPress ? now - *m_firstPress : Duration(0);
}

// A window manager needs this time to take the keyboard for Alt+Tab.
static constexpr auto timeForSwitching = std::chrono::milliseconds(30);

HeldKeys::HeldKeys(std::chrono::milliseconds longest) {
    if (!m_server.isConnected() || !m_server.has(xcb_input_id) || !m_server.has(xcb_test_id)) return;
    for (auto key : {Qt::Key_Alt, Qt::Key_Meta}) m_switching.insert(XKeys::keycode(m_server, key));
    m_passing.callOnTimeout([this] { pass(); });
    // See typeAgain.
    if (isSwitchingKeyDown()) std::this_thread::sleep_for(timeForSwitching);
    take();
    m_longest = std::jthread([this, longest](std::stop_token stop) {
        std::mutex mutex;
        std::condition_variable_any end;
        std::unique_lock lock(mutex);
        while (!stop.stop_requested() && std::chrono::steady_clock::now() < m_alive.load() + longest)
            end.wait_until(lock, stop, m_alive.load() + longest, [] { return false; });
        if (!stop.stop_requested()) letGo();
    });
}

bool HeldKeys::isSwitchingKeyDown() const {
    auto down = keysDown();
    return std::ranges::any_of(m_switching, [&](xcb_keycode_t key) { return down.contains(key); });
}

void HeldKeys::take() {
    auto* connection = m_server.connection();
    constexpr uint32_t strokes = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_KEY_RELEASE;
    auto all = keyboards(connection);
    m_heldModifiers.clear();
    // The keys that `letUp` finds down must be those that were down at the grab.
    xcb_grab_server(connection);
    for (auto keyboard : all) {
        auto asked = xcb_input_xi_grab_device(connection, m_server.root(), XCB_CURRENT_TIME, XCB_NONE,
                                              keyboard, XCB_INPUT_GRAB_MODE_22_ASYNC,
                                              XCB_INPUT_GRAB_MODE_22_ASYNC, false, 1, &strokes);
        XReply<xcb_input_xi_grab_device_reply_t> taken(
            xcb_input_xi_grab_device_reply(connection, asked, nullptr));
        if (taken && taken->status == XCB_GRAB_STATUS_SUCCESS) m_keyboards.push_back(keyboard);
    }
    if (!m_keyboards.empty()) letUp();
    xcb_ungrab_server(connection);
    xcb_flush(connection);
}

// Without keys that lock, such as Caps Lock: another press would unlock them.
static std::set<xcb_keycode_t> modifierKeys(const XServer& server) {
    auto* connection = server.connection();
    XReply<xcb_get_modifier_mapping_reply_t> mapping(
        xcb_get_modifier_mapping_reply(connection, xcb_get_modifier_mapping(connection), nullptr));
    if (!mapping) return {};
    const auto* keys = xcb_get_modifier_mapping_keycodes(mapping.get());
    std::set<xcb_keycode_t> held(keys, keys + xcb_get_modifier_mapping_keycodes_length(mapping.get()));
    constexpr xcb_keysym_t capsLock = 0xFFE5, numLock = 0xFF7F;
    for (auto symbol : {capsLock, numLock}) held.erase(XKeys::keycode(server, symbol));
    return held;
}

std::set<xcb_keycode_t> HeldKeys::keysDown() const {
    auto* connection = m_server.connection();
    XReply<xcb_query_keymap_reply_t> state(
        xcb_query_keymap_reply(connection, xcb_query_keymap(connection), nullptr));
    std::set<xcb_keycode_t> down;
    for (int key = 8; state && key < 256; ++key) {
        if (state->keys[key / 8] >> (key % 8) & 1) down.insert(xcb_keycode_t(key));
    }
    return down;
}

// The grab hides the release of the keys that are down now: they would repeat without end, and their next press would be
// ignored.
void HeldKeys::letUp() {
    auto* connection = m_server.connection();
    m_modifiers = modifierKeys(m_server);
    for (auto key : keysDown()) {
        if (m_modifiers.contains(key)) m_heldModifiers.insert(key);
        // The press has no effect on a key that is down: it only makes the key ours.
        press(true, key);
        lift(key);
    }
    xcb_flush(connection);
}

void HeldKeys::press(bool isDown, xcb_keycode_t key) {
    xcb_test_fake_input(m_server.connection(), isDown ? XCB_KEY_PRESS : XCB_KEY_RELEASE, key,
                        XCB_CURRENT_TIME, m_server.root(), 0, 0, 0);
}

// A key without meaning: Alt that goes down and up alone opens a menu bar, where the next letters would choose.
void HeldKeys::pressNothing() {
    // The kernel's code for unknown keys.
    constexpr xcb_keycode_t unknown = 248;
    for (bool isDown : {true, false}) press(isDown, unknown);
}

void HeldKeys::lift(xcb_keycode_t key) {
    if (m_switching.contains(key)) pressNothing();
    press(false, key);
}

void HeldKeys::read() {
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(m_server.connection())}) {
        if ((event->response_type & 0x7F) != XCB_GE_GENERIC) continue;
        const auto& stroke = reinterpret_cast<const xcb_input_key_press_event_t&>(*event);
        bool isDown = stroke.event_type == XCB_INPUT_KEY_PRESS;
        bool isRepeated = isDown && (stroke.flags & XCB_INPUT_KEY_EVENT_FLAGS_KEY_REPEAT);
        if (isDown && !m_firstPress) m_firstPress = std::chrono::steady_clock::now();
        if (isDown && m_switching.contains(xcb_keycode_t(stroke.detail))) m_switchedAt = m_server.pointer();
        // A held arrow key goes on, but not while the person cannot see how far.
        bool counts = !isRepeated || (m_passing.isActive() && m_holders.expired() && m_strokes.empty());
        if ((isDown && counts) || stroke.event_type == XCB_INPUT_KEY_RELEASE)
            m_strokes.push_back({isDown, xcb_keycode_t(stroke.detail)});
    }
}

void HeldKeys::letGo() {
    for (auto keyboard : m_keyboards)
        xcb_input_xi_ungrab_device(m_server.connection(), XCB_CURRENT_TIME, keyboard);
    m_keyboards.clear();
    xcb_flush(m_server.connection());
    m_isFree = true;
}

void HeldKeys::awaitServer() {
    auto* connection = m_server.connection();
    XReply<xcb_get_input_focus_reply_t> done(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
}

void HeldKeys::typeAgain(Modifiers after) {
    read();
    if (m_strokes.empty()) return;
    auto down = m_heldModifiers;
    const auto again = down;
    for (auto key : again) press(true, key);
    // A window manager takes the keyboard for Alt+Tab. If Alt comes up before that, the window manager waits for the release
    // until the person's next letter, and swallows that letter.
    auto isHeld = [&] {
        return std::ranges::any_of(m_switching, [&](xcb_keycode_t key) { return down.contains(key); });
    };
    // A person who has clicked another window meanwhile is where they want to be.
    bool isElsewhere = m_switchedAt && m_switchedAt != m_server.pointer();
    bool isLeftOut = false;
    int mostPauses = 20;
    // Keys that arrive meanwhile are typed after the others.
    for (; !m_strokes.empty(); read()) {
        for (auto [isDown, key] : std::exchange(m_strokes, {})) {
            // A key that was down before the grab is up already.
            if (!isDown && !down.contains(key)) continue;
            if (isElsewhere && m_switching.contains(key)) {
                isLeftOut = isDown;
                continue;
            }
            if (isLeftOut) continue;
            bool wasHeld = isHeld();
            bool isEndOfOurs = !isDown && again.contains(key);
            isEndOfOurs ? lift(key) : press(isDown, key);
            if (m_modifiers.contains(key))
                isDown ? void(m_heldModifiers.insert(key)) : void(m_heldModifiers.erase(key));
            isDown ? void(down.insert(key)) : void(down.erase(key));
            if ((wasHeld || isHeld()) && mostPauses-- > 0) {
                awaitServer();
                std::this_thread::sleep_for(timeForSwitching);
            }
        }
        awaitServer();
    }
    m_firstPress.reset();
    // The keyboard's own release of these keys reaches nobody any more.
    for (auto key : down) {
        bool stays = after == Modifiers::stayDown && m_modifiers.contains(key);
        stays ? void(m_leftDown.insert(key)) : lift(key);
    }
    // The server drops unread requests when a connection ends: a key would stay down for good.
    awaitServer();
}

static bool isDownOn(xcb_connection_t* connection, xcb_input_device_id_t keyboard, xcb_keycode_t key) {
    XReply<xcb_input_query_device_state_reply_t> state(xcb_input_query_device_state_reply(
        connection, xcb_input_query_device_state(connection, uint8_t(keyboard)), nullptr));
    if (!state) return false;
    auto all = xcb_input_query_device_state_classes_iterator(state.get());
    for (; all.rem > 0; xcb_input_input_state_next(&all)) {
        if (all.data->class_id != XCB_INPUT_INPUT_CLASS_KEY) continue;
        const auto* keys = reinterpret_cast<const xcb_input_key_state_t*>(all.data)->keys;
        return keys[key / 8] >> (key % 8) & 1;
    }
    return false;
}

// The server has forgotten that they are down: without Shift, the person's next letter would be a small one.
void HeldKeys::holdModifiersAgain(xcb_input_device_id_t keyboard) {
    auto* connection = m_server.connection();
    auto first = xcb_get_extension_data(connection, &xcb_input_id)->first_event;
    XReply<xcb_input_open_device_reply_t> opened(xcb_input_open_device_reply(
        connection, xcb_input_open_device(connection, uint8_t(keyboard)), nullptr));
    for (auto key : m_heldModifiers) {
        if (!opened || !isDownOn(connection, keyboard, key)) continue;
        for (int event : {XCB_INPUT_DEVICE_KEY_RELEASE, XCB_INPUT_DEVICE_KEY_PRESS})
            xcb_test_fake_input(connection, uint8_t(first + event), key, XCB_CURRENT_TIME, XCB_NONE, 0, 0,
                                uint8_t(keyboard));
        if (m_switching.contains(key)) pressNothing();
    }
}

bool HeldKeys::isSwitching() const {
    auto isIt = [&](xcb_keycode_t key) { return m_switching.contains(key); };
    return !m_strokes.empty()
           && (std::ranges::any_of(m_heldModifiers, isIt)
               || std::ranges::any_of(m_strokes, isIt, &Stroke::key));
}

// The outermost window with the keyboard.
xcb_window_t HeldKeys::inFront() const {
    auto* connection = m_server.connection();
    XReply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    xcb_window_t window = focus ? focus->focus : XCB_NONE;
    while (window > XCB_INPUT_FOCUS_POINTER_ROOT && window != m_server.root()) {
        XReply<xcb_query_tree_reply_t> tree(
            xcb_query_tree_reply(connection, xcb_query_tree(connection, window), nullptr));
        if (!tree) return XCB_NONE;
        if (tree->parent == m_server.root()) break;
        window = tree->parent;
    }
    return window;
}

void HeldKeys::learnWindows() {
    if (!m_server.isConnected()) return;
    auto* connection = m_server.connection();
    XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(connection, xcb_query_tree(connection, m_server.root()), nullptr));
    if (!tree) return;
    const auto* all = xcb_query_tree_children(tree.get());
    m_known = {all, all + xcb_query_tree_children_length(tree.get())};
    m_known.insert(inFront());
}

// Grabs the server, so that nobody can take the keyboard between the check and the keys.
void HeldKeys::pass() {
    if (!m_server.isConnected() || !m_holders.expired()) return;
    if (m_isAway && !isSwitchingKeyDown()) {
        m_isAway = m_isFree = false;
        take();
        m_known.insert(inFront());
    }
    if (m_isFree) return;
    // A window that stays in front so long is the person's own.
    constexpr auto longest = std::chrono::seconds(3);
    bool isLate = waited() > longest;
    if (m_strokes.empty() && m_leftDown.empty()) return;
    if (isSwitching()) {
        giveBack();
        m_isAway = true;
        return;
    }
    xcb_grab_server(m_server.connection());
    bool isMenuOpen = m_server.isKeyboardTaken();
    if (!isMenuOpen && (isLate || m_known.contains(inFront()))) {
        // `typeAgain` notes the keys that are still held.
        if (!m_strokes.empty()) m_leftDown.clear();
        typeAgain(Modifiers::stayDown);
        if (isLate) m_known.insert(inFront());
    } else {
        // Escape closes the menu only without modifiers.
        for (auto key : std::exchange(m_leftDown, {})) lift(key);
    }
    xcb_ungrab_server(m_server.connection());
    xcb_flush(m_server.connection());
}

HeldKeys::~HeldKeys() {
    m_longest = {};
    // Older typing was meant for a window that may be gone, and might be a password.
    bool isFresh = std::chrono::steady_clock::now() - m_alive.load() < std::chrono::seconds(30);
    if (m_server.isConnected() && isFresh) giveBack();
}

void HeldKeys::giveBack() {
    auto keyboards = m_keyboards;
    for (auto key : std::exchange(m_leftDown, {})) lift(key);
    // A letter that overtakes these, or loses its Shift, would be another one: so the last keys are typed with the server
    // grabbed. But that stops the window manager, which Alt+Tab needs.
    for (int tries = 5; tries > 0; --tries) {
        typeAgain();
        xcb_grab_server(m_server.connection());
        awaitServer();
        read();
        if (!isSwitching()) break;
        xcb_ungrab_server(m_server.connection());
    }
    typeAgain();
    letGo();
    // A key may have come right before the keyboard was free again.
    awaitServer();
    typeAgain();
    for (auto keyboard : keyboards) holdModifiersAgain(keyboard);
    xcb_ungrab_server(m_server.connection());
    awaitServer();
}

} // namespace orvane
