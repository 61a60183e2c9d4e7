#include "platform/linux/HeldKeys.h"

#include "platform/linux/ProcessTable.h"
#include "platform/linux/XKeys.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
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

HeldKeys::HeldKeys(std::chrono::milliseconds patience)
    : m_patience(patience), m_news(::eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {
    if (!m_server.isConnected() || !m_server.has(xcb_input_id) || !m_server.has(xcb_test_id)) return;
    for (auto key : {Qt::Key_Alt, Qt::Key_Meta}) m_switching.insert(XKeys::keycode(m_server, key));
    m_thread = std::jthread([this](std::stop_token stop) { work(stop); });
}

HeldKeys::~HeldKeys() {
    m_thread.request_stop();
    ::eventfd_write(m_news, 1);
    if (m_thread.joinable()) m_thread.join();
    ::close(m_news);
}

// ---- What the main thread asks for

HeldKeys::Wish HeldKeys::wish() const {
    std::lock_guard lock(m_mutex);
    return m_wish;
}

void HeldKeys::change(const std::function<void(Wish&)>& how) {
    m_alive = std::chrono::steady_clock::now();
    std::lock_guard lock(m_mutex);
    how(m_wish);
    ::eventfd_write(m_news, 1);
}

Subscription HeldKeys::hold() {
    change([](Wish& wish) { ++wish.holds; });
    return Subscription([this] {
        m_pointerAtEnd = m_server.pointer();
        change([](Wish& wish) { --wish.holds; });
    });
}

Task<> HeldKeys::areHeld() {
    if (!m_thread.joinable()) co_return;
    Completion<> held;
    {
        std::lock_guard lock(m_mutex);
        m_awaiting.push_back(held);
        ::eventfd_write(m_news, 1);
    }
    co_await outcome(held);
}

void HeldKeys::guard(std::optional<Guard> guard) {
    change([&](Wish& wish) { wish.guard = std::move(guard); });
}

Duration HeldKeys::waited() {
    auto now = std::chrono::steady_clock::now();
    m_alive = now;
    auto first = m_firstPress.load();
    return first == Time() ? Duration(0) : now - first;
}

// ---- The thread

void HeldKeys::sleep(std::chrono::milliseconds longest) {
    pollfd either[] = {{xcb_get_file_descriptor(m_server.connection()), POLLIN, 0}, {m_news, POLLIN, 0}};
    ::poll(either, std::size(either), int(longest.count()));
    eventfd_t count;
    ::eventfd_read(m_news, &count);
}

void HeldKeys::work(std::stop_token stop) {
    constexpr std::chrono::milliseconds forever(-1), soon(5), usual(50);
    while (!stop.stop_requested()) {
        auto wish = this->wish();
        if (!wish) {
            // An unread event, such as that of another keyboard layout, would end each sleep at once.
            read();
            sleep(forever);
            continue;
        }
        take();
        for (; wish && !stop.stop_requested(); wish = this->wish()) {
            m_isPassing = wish.holds == 0;
            read();
            m_isPassing ? pass(*wish.guard) : keep();
            sleep(m_isPassing && (m_isAway || !m_strokes.empty()) ? soon : usual);
        }
        // Older typing was meant for a window that may be gone, and might be a password.
        constexpr auto oldest = std::chrono::seconds(30);
        auto first = m_firstPress.load();
        if (first != Time() && std::chrono::steady_clock::now() - first > oldest) m_strokes.clear();
        giveBack();
    }
}

bool HeldKeys::isSwitchingKeyDown() const {
    auto down = keysDown();
    return std::ranges::any_of(m_switching, [&](xcb_keycode_t key) { return down.contains(key); });
}

void HeldKeys::take() {
    m_isAway = false;
    // The window manager needs this time to take the keyboard for Alt+Tab. See awaitSwitcher.
    if (isSwitchingKeyDown()) std::this_thread::sleep_for(std::chrono::milliseconds(30));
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

// Every key waits.
void HeldKeys::keep() {
    if (m_isAway) take();
    m_other = {};
    // Orvane's letters would get the person's Shift.
    liftLeft();
    xcb_flush(m_server.connection());
    std::unique_lock lock(m_mutex);
    for (const auto& one : std::exchange(m_awaiting, {})) one.finish();
    lock.unlock();
    if (std::chrono::steady_clock::now() - m_alive.load() > m_patience) letGo();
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
        auto kind = event->response_type & 0x7F;
        if (kind == XCB_FOCUS_IN || kind == XCB_FOCUS_OUT)
            m_isTaken =
                kind == XCB_FOCUS_OUT
                && reinterpret_cast<const xcb_focus_out_event_t&>(*event).mode == XCB_NOTIFY_MODE_GRAB;
        if (kind != XCB_GE_GENERIC) continue;
        const auto& stroke = reinterpret_cast<const xcb_input_key_press_event_t&>(*event);
        bool isDown = stroke.event_type == XCB_INPUT_KEY_PRESS;
        bool isRepeated = isDown && (stroke.flags & XCB_INPUT_KEY_EVENT_FLAGS_KEY_REPEAT);
        if (isDown && !m_isPassing && m_switching.contains(xcb_keycode_t(stroke.detail)))
            m_switchedAt = m_server.pointer();
        // A held arrow key goes on, but not while the person cannot see how far.
        if (isRepeated && !(m_isPassing && m_strokes.empty())) continue;
        if (isDown && m_firstPress.load() == Time()) m_firstPress = std::chrono::steady_clock::now();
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

// Until a program has taken the keyboard: the window manager for Alt+Tab, or an app for the menu of Alt+F. If Alt came up before
// that, the window manager would wait for the release until the person's next letter, and swallow that letter. The window that
// has the keyboard hears of it. To ask by a grab would make the window manager's own one fail.
void HeldKeys::awaitSwitcher() {
    for (int test = 0; test < 20 && !m_isTaken; ++test) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        awaitServer();
        read();
    }
}

// Returns the window that has the keyboard.
xcb_window_t HeldKeys::hearOfFocus() {
    auto window = m_server.focus();
    constexpr uint32_t events = XCB_EVENT_MASK_FOCUS_CHANGE;
    if (window) xcb_change_window_attributes(m_server.connection(), window, XCB_CW_EVENT_MASK, &events);
    m_isTaken = false;
    return window;
}

void HeldKeys::typeAgain(Modifiers after) {
    read();
    if (m_strokes.empty()) return;
    auto down = m_heldModifiers;
    const auto again = down;
    for (auto key : again) press(true, key);
    auto isHeld = [&] {
        return std::ranges::any_of(m_switching, [&](xcb_keycode_t key) { return down.contains(key); });
    };
    // A person who has clicked another window meanwhile is where they want to be.
    auto switchedAt = std::exchange(m_switchedAt, {});
    bool isElsewhere = switchedAt && switchedAt != m_pointerAtEnd.load();
    bool isLeftOut = false;
    int mostWaits = 5;
    xcb_window_t left = XCB_NONE;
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
            if (!wasHeld && isDown && m_switching.contains(key)) left = hearOfFocus();
            bool isEndOfOurs = !isDown && again.contains(key);
            isEndOfOurs ? lift(key) : press(isDown, key);
            if (m_modifiers.contains(key))
                isDown ? void(m_heldModifiers.insert(key)) : void(m_heldModifiers.erase(key));
            isDown ? void(down.insert(key)) : void(down.erase(key));
            if (wasHeld && isHeld() && !isDown && mostWaits-- > 0) awaitSwitcher();
            // The next letter is for the window that they chose.
            bool isChosen = wasHeld && !isHeld() && m_isTaken;
            for (int test = 0; isChosen && test < 20 && m_server.focus() == left; ++test)
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        awaitServer();
    }
    m_firstPress = Time();
    // The keyboard's own release of these keys reaches nobody any more. Alt comes last.
    auto isOther = [&](xcb_keycode_t key) { return !m_modifiers.contains(key); };
    bool isWithAlt = isHeld() && std::ranges::any_of(down, isOther);
    for (auto key : down) {
        if (isOther(key)) lift(key);
    }
    if (isWithAlt) awaitSwitcher();
    for (auto key : down) {
        if (isOther(key)) continue;
        after == Modifiers::stayDown ? void(m_leftDown.insert(key)) : lift(key);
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

void HeldKeys::liftLeft() {
    for (auto key : std::exchange(m_leftDown, {})) lift(key);
}

// Whether another window has had the keyboard for so long, while keys wait.
bool HeldKeys::hasHadKeyboard(xcb_window_t other, std::chrono::milliseconds longest) {
    auto now = std::chrono::steady_clock::now();
    if (m_other.window != other) m_other = {other, now};
    return now - m_other.since >= longest;
}

bool HeldKeys::isTheirs(const Guard& guard) {
    if (m_server.isKeyboardTaken()) {
        auto popups = m_server.popups();
        if (std::ranges::any_of(popups, guard.isWorks, &XWindow::pid)) {
            m_other = {};
            return false;
        }
        // An app takes the keyboard some time before its menu can be seen, and may keep it for a moment afterwards.
        return hasHadKeyboard(m_server.root(), std::chrono::milliseconds(300));
    }
    auto around = m_server.around(m_server.focus());
    auto windows = m_server.describe(around);
    if (std::ranges::count(around, guard.theirs)
        || std::ranges::any_of(windows, ProcessTable::isOrvane, &XWindow::pid)) {
        m_other = {};
        return true;
    }
    // No app keeps the person waiting for long. But one that comes forward for a moment gets no key.
    return !around.empty() && hasHadKeyboard(around.front(), std::chrono::seconds(3));
}

// Keys go to the person's window at once.
void HeldKeys::pass(const Guard& guard) {
    if (m_isAway) {
        if (isSwitchingKeyDown()) return;
        take();
    }
    if (m_strokes.empty() && m_leftDown.empty()) return;
    if (isSwitching()) {
        giveBack();
        m_isAway = true;
        return;
    }
    // Nobody can take the keyboard between the check and the keys.
    xcb_grab_server(m_server.connection());
    if (isTheirs(guard)) {
        // `typeAgain` notes the keys that are still held.
        if (!m_strokes.empty()) m_leftDown.clear();
        typeAgain(Modifiers::stayDown);
    } else {
        // Escape closes the menu only without modifiers.
        liftLeft();
    }
    xcb_ungrab_server(m_server.connection());
    xcb_flush(m_server.connection());
}

void HeldKeys::giveBack() {
    auto keyboards = m_keyboards;
    liftLeft();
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
