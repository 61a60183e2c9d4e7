#include "platform/linux/LinuxInput.h"

#include "platform/linux/Bus.h"
#include "platform/linux/XKeys.h"

#include <QRegularExpression>

#include <algorithm>
#include <map>

#include <xcb/xtest.h>

namespace orvane {

static Bus::Object player(const QString& service) {
    return {service, "/org/mpris/MediaPlayer2", "org.mpris.MediaPlayer2.Player"};
}

// The player that plays, else a paused one, else any that answers.
static Task<QString> currentPlayer(QDBusConnection bus) {
    Bus::Object names{"org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus"};
    auto answer = co_await Bus::call(bus, names, "ListNames", {});
    auto players = answer.value_or(QVariantList())
                       .value(0)
                       .toStringList()
                       .filter(QRegularExpression("^org\\.mpris\\.MediaPlayer2\\."));
    // Asks all players at once: several that hang take no longer than one.
    std::vector<Task<QVariant>> asked;
    for (const auto& name : players) asked.push_back(Bus::property(bus, player(name), "PlaybackStatus"));
    QString current;
    for (size_t i = 0; i < asked.size(); ++i) {
        auto status = co_await asked[i];
        if (status == "Playing") co_return players[i];
        if (status == "Paused" || (status.isValid() && current.isEmpty())) current = players[i];
    }
    co_return current;
}

Task<bool> LinuxInput::press(MediaKey key) {
    auto bus = QDBusConnection::sessionBus();
    auto service = co_await currentPlayer(bus);
    if (service.isEmpty()) co_return false;
    QString method = key == MediaKey::playPause ? "PlayPause" : key == MediaKey::next ? "Next" : "Previous";
    auto answer = co_await Bus::call(bus, player(service), method, {});
    co_return answer.has_value();
}

// ---- What the person does

Duration LinuxInput::idle() const { return m_server.idle(); }

Duration LinuxInput::sinceLastInput() const {
    auto idle = this->idle();
    auto now = m_clock.steady();
    std::lock_guard lock(m_mutex);
    // The server notes our event a little later than we do.
    bool wasOurs = m_ownInput && now - idle <= *m_ownInput + lateness();
    return wasOurs ? now - m_personsInput : idle;
}

// Every menu is a popup.
static bool showsPopup(const XServer& server, int process) {
    auto popups = server.popups();
    return std::ranges::count(popups, process, &XWindow::pid) > 0;
}

bool LinuxInput::menuHasKeyboard(std::optional<int> process) const {
    if (!m_server.isConnected() || !canFake() || (process && !showsPopup(m_server, *process))) return false;
    auto* connection = m_server.connection();
    // During Alt+Tab the window manager has the keyboard, and the person holds Alt down.
    constexpr uint16_t held = XCB_MOD_MASK_1 | XCB_MOD_MASK_4 | XCB_MOD_MASK_CONTROL;
    XReply<xcb_query_pointer_reply_t> state(
        xcb_query_pointer_reply(connection, xcb_query_pointer(connection, m_server.root()), nullptr));
    if (!state || state->mask & held) return false;
    return m_server.isKeyboardTaken();
}

// Grabs the server for the check and the key: if the menu closed in between, the key would go to the person's window.
bool LinuxInput::closeMenu(int process) {
    if (!m_server.isConnected() || !canFake() || !showsPopup(m_server, process)) return false;
    xcb_grab_server(m_server.connection());
    bool isOpen = menuHasKeyboard({});
    if (isOpen) strike(XKeys::keycode(m_server, Qt::Key_Escape), {});
    xcb_ungrab_server(m_server.connection());
    xcb_flush(m_server.connection());
    return isOpen;
}

// A program that inspects a click first holds the pointer, and further clicks wait in the server.
bool LinuxInput::isPointerBusy() const {
    if (!m_server.isConnected() || !canFake()) return false;
    auto* connection = m_server.connection();
    XReply<xcb_grab_pointer_reply_t> taken(
        xcb_grab_pointer_reply(connection,
                               xcb_grab_pointer(connection, true, m_server.root(), 0, XCB_GRAB_MODE_ASYNC,
                                                XCB_GRAB_MODE_ASYNC, XCB_NONE, XCB_NONE, XCB_CURRENT_TIME),
                               nullptr));
    bool isFree = taken && taken->status == XCB_GRAB_STATUS_SUCCESS;
    if (isFree) xcb_ungrab_pointer(connection, XCB_CURRENT_TIME);
    xcb_flush(connection);
    return taken && !isFree;
}

Task<Subscription> LinuxInput::holdPersonsKeys() {
    if (!canFake()) co_return Subscription();
    auto keys = std::make_shared<Subscription>(m_keys.hold());
    co_await m_keys.areHeld();
    std::unique_lock lock(m_holding);
    if (m_holds++ == 0) m_personsPlace = m_ourPlace = personsPointer();
    lock.unlock();
    auto giveBack = [this, keys] {
        keys->end();
        std::lock_guard lock(m_holding);
        if (--m_holds > 0) return;
        // The pointer returns only now: right after a click, Firefox would take the move for dragging over text, and scroll.
        if (m_personsPlace && m_ourPlace != m_personsPlace && personsPointer() == m_ourPlace)
            point(*m_personsPlace);
        m_personsPlace.reset();
    };
    co_return Subscription(giveBack);
}

Duration LinuxInput::personsKeysWait() const { return m_keys.waited(); }

// ---- The person's windows

Subscription LinuxInput::spare(std::vector<quint64> windows) {
    std::lock_guard lock(m_mutex);
    auto spared = std::make_shared<const std::vector<quint64>>(std::move(windows));
    m_spared.push_back(spared);
    return Subscription([this, spared] {
        std::lock_guard lock(m_mutex);
        std::erase(m_spared, spared);
    });
}

// Also true for a window inside a spared one.
bool LinuxInput::isSpared(xcb_window_t window) const {
    std::lock_guard lock(m_mutex);
    auto around = m_server.around(window);
    return std::ranges::any_of(m_spared, [&](const auto& windows) {
        return std::ranges::find_first_of(*windows, around) != windows->end();
    });
}

// The innermost window there.
static xcb_window_t windowAt(const XServer& server, QPoint at) {
    auto* connection = server.connection();
    auto window = server.root();
    while (true) {
        XReply<xcb_translate_coordinates_reply_t> inside(xcb_translate_coordinates_reply(
            connection,
            xcb_translate_coordinates(connection, server.root(), window, int16_t(at.x()), int16_t(at.y())),
            nullptr));
        if (!inside || inside->child == XCB_NONE) return window;
        window = inside->child;
    }
}

bool LinuxInput::onlyWhereItMay(std::optional<QPoint> at, const std::function<void()>& act) {
    std::unique_lock lock(m_mutex);
    bool isAnySpared = !m_spared.empty();
    lock.unlock();
    if (!isAnySpared) {
        act();
        return true;
    }
    auto* connection = m_server.connection();
    xcb_grab_server(connection);
    auto reached = at ? windowAt(m_server, *at) : m_server.focus();
    bool mayAct = !isSpared(reached);
    if (mayAct) act();
    xcb_ungrab_server(connection);
    xcb_flush(connection);
    return mayAct;
}

// ---- What Orvane does

bool LinuxInput::canFake() const { return m_server.has(xcb_test_id); }

void LinuxInput::makeEvent(uint8_t event, uint8_t detail, QPoint at) {
    xcb_test_fake_input(m_server.connection(), event, detail, XCB_CURRENT_TIME, m_server.root(),
                        int16_t(at.x()), int16_t(at.y()), 0);
    xcb_flush(m_server.connection());
}

void LinuxInput::fake(uint8_t event, uint8_t detail, QPoint at) {
    asOurs([=, this] { makeEvent(event, detail, at); });
}

void LinuxInput::asOurs(const std::function<void()>& make) {
    auto personsInput = m_clock.steady() - sinceLastInput();
    make();
    std::lock_guard lock(m_mutex);
    m_personsInput = personsInput;
    m_ownInput = m_clock.steady();
}

bool LinuxInput::hears(quint64 window, uint32_t events) const {
    if (!m_server.isConnected()) return false;
    auto* connection = m_server.connection();
    XReply<xcb_get_window_attributes_reply_t> found(xcb_get_window_attributes_reply(
        connection, xcb_get_window_attributes(connection, xcb_window_t(window)), nullptr));
    if (!found || !(found->all_event_masks & events)) return false;
    // Apps built on Chromium drop sent keys while another app has the keyboard: only their windows name no leader. Firefox drops
    // buttons that no pointer pressed: only windows of GTK, which it uses, have two counters.
    auto id = xcb_window_t(window);
    return events & XCB_EVENT_MASK_KEY_PRESS
               ? !m_server.numbers(id, "WM_CLIENT_LEADER").empty()
               : m_server.numbers(id, "_NET_WM_SYNC_REQUEST_COUNTER").size() < 2;
}

void LinuxInput::send(uint8_t event, uint8_t detail, uint16_t state, quint64 window, QPoint at) {
    auto* connection = m_server.connection();
    auto id = xcb_window_t(window);
    XReply<xcb_translate_coordinates_reply_t> inside(xcb_translate_coordinates_reply(
        connection,
        xcb_translate_coordinates(connection, m_server.root(), id, int16_t(at.x()), int16_t(at.y())),
        nullptr));
    // Key and button events have the same layout.
    xcb_key_press_event_t told{.response_type = event,
                               .detail = detail,
                               .time = XCB_CURRENT_TIME,
                               .root = m_server.root(),
                               .event = id,
                               .root_x = int16_t(at.x()),
                               .root_y = int16_t(at.y()),
                               .event_x = inside ? inside->dst_x : int16_t(0),
                               .event_y = inside ? inside->dst_y : int16_t(0),
                               .state = state,
                               .same_screen = 1};
    xcb_send_event(connection, false, id, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&told));
    xcb_flush(connection);
}

void LinuxInput::strike(xcb_keycode_t key, const std::vector<xcb_keycode_t>& held) {
    for (auto modifier : held) fake(XCB_KEY_PRESS, modifier);
    fake(XCB_KEY_PRESS, key);
    fake(XCB_KEY_RELEASE, key);
    for (auto modifier : held) fake(XCB_KEY_RELEASE, modifier);
}

bool LinuxInput::press(QKeyCombination key, Target window) {
    auto code = XKeys::keycode(m_server, key.key());
    if (code == 0) return false;
    if (window) {
        if (!hears(*window, XCB_EVENT_MASK_KEY_PRESS)) return false;
        auto state = XKeys::modifiers(key.keyboardModifiers());
        send(XCB_KEY_PRESS, code, state, *window);
        send(XCB_KEY_RELEASE, code, state, *window);
        return true;
    }
    if (!canFake()) return false;
    std::vector<xcb_keycode_t> held;
    for (auto [modifier, name] :
         {std::pair(Qt::ShiftModifier, Qt::Key_Shift), std::pair(Qt::ControlModifier, Qt::Key_Control),
          std::pair(Qt::AltModifier, Qt::Key_Alt), std::pair(Qt::MetaModifier, Qt::Key_Meta)}) {
        if (key.keyboardModifiers() & modifier) held.push_back(XKeys::keycode(m_server, name));
    }
    return onlyWhereItMay({}, [&] { strike(code, held); });
}

// The person may move the pointer while Orvane works. Their click must land where they aim, and ours could land anywhere.
bool LinuxInput::isPersonPointing() const {
    auto now = m_personsPlace ? personsPointer() : std::nullopt;
    return now && now != m_personsPlace && now != m_ourPlace;
}

void LinuxInput::point(QPoint at) {
    fake(XCB_MOTION_NOTIFY, 0, at);
    m_ourPlace = at;
}

bool LinuxInput::button(bool down, QPointF at, Target window) {
    auto pixel = m_displays.toPixels(at);
    constexpr uint8_t first = 1;
    // A click sent to a window would bring it to the front, and take the keyboard from the person.
    if (window || !canFake()) return false;
    std::lock_guard lock(m_holding);
    if (down && !m_heldButton && isPersonPointing()) return false;
    if (!down && !m_heldButton) return false;
    if (down && !m_heldButton) m_heldButton.emplace();
    auto act = [&] {
        point(pixel);
        fake(down ? XCB_BUTTON_PRESS : XCB_BUTTON_RELEASE, first);
    };
    if (down && !onlyWhereItMay(pixel, act)) {
        m_heldButton.reset();
        return false;
    }
    if (down) return true;
    act();
    m_heldButton.reset();
    return true;
}

LinuxInput::~LinuxInput() {
    if (m_heldButton) fake(XCB_BUTTON_RELEASE, 1);
}

bool LinuxInput::movePointer(QPointF to) {
    if (!canFake()) return false;
    std::lock_guard lock(m_holding);
    point(m_displays.toPixels(to));
    return true;
}

bool LinuxInput::scroll(int lines, std::optional<QPointF> at, Target window) {
    // Each notch of the wheel is a button press, and moves about three lines.
    constexpr uint8_t up = 4, down = 5;
    auto notch = lines > 0 ? up : down;
    int count = (std::abs(lines) + 2) / 3;
    auto pixel = at ? m_displays.toPixels(*at) : QPoint();
    if (window ? !hears(*window, XCB_EVENT_MASK_BUTTON_PRESS) : !canFake()) return false;
    std::lock_guard lock(m_holding);
    if (!window && isPersonPointing()) return false;
    if (window) {
        for (int i = 0; i < count; ++i) {
            send(XCB_BUTTON_PRESS, notch, 0, *window, pixel);
            send(XCB_BUTTON_RELEASE, notch, 0, *window, pixel);
        }
        return true;
    }
    auto before = at ? personsPointer() : std::nullopt;
    auto turn = [&] {
        if (at) point(pixel);
        for (int i = 0; i < count; ++i) {
            fake(XCB_BUTTON_PRESS, notch);
            fake(XCB_BUTTON_RELEASE, notch);
        }
        if (before) point(*before);
    };
    return onlyWhereItMay(at ? pixel : m_server.pointer(), turn);
}

// ---- Typing

bool LinuxInput::stroke(xcb_keycode_t key, Target window) {
    auto press = [&] {
        for (uint8_t event : {XCB_KEY_PRESS, XCB_KEY_RELEASE})
            window ? send(event, key, 0, *window) : fake(event, key);
    };
    if (!window) return onlyWhereItMay({}, press);
    press();
    return true;
}

// Keys that exist on no keyboard and have no meaning yet.
std::vector<xcb_keycode_t> LinuxInput::spareKeys() const {
    auto* connection = m_server.connection();
    const auto* setup = xcb_get_setup(connection);
    uint8_t first = setup->min_keycode, count = uint8_t(setup->max_keycode - first + 1);
    XReply<xcb_get_keyboard_mapping_reply_t> mapping(xcb_get_keyboard_mapping_reply(
        connection, xcb_get_keyboard_mapping(connection, first, count), nullptr));
    std::vector<xcb_keycode_t> spare;
    if (!mapping) return spare;
    const auto* symbols = xcb_get_keyboard_mapping_keysyms(mapping.get());
    for (int key = 0; key < count; ++key) {
        const auto* begin = symbols + key * mapping->keysyms_per_keycode;
        if (std::all_of(begin, begin + mapping->keysyms_per_keycode, [](auto symbol) { return symbol == 0; }))
            spare.push_back(xcb_keycode_t(first + key));
    }
    return spare;
}

static void map(const XServer& server, xcb_keycode_t key, xcb_keysym_t symbol) {
    // The same symbol with Shift, which the person may be holding.
    xcb_keysym_t both[] = {symbol, symbol};
    xcb_change_keyboard_mapping(server.connection(), 1, key, 2, both);
}

// Gives every letter its own key before typing: apps learn new keys slowly, and letters would be lost.
Task<bool> LinuxInput::type(QString text, Target window, std::stop_token stop) {
    if (!(window ? hears(*window, XCB_EVENT_MASK_KEY_PRESS) : canFake())) co_return false;
    // If the person switches windows, the rest of the text would follow them.
    auto inFront = m_server.activeWindow();
    auto mayGoOn = [=, this] { return window || m_server.activeWindow() == inFront; };
    auto spare = spareKeys();
    auto letters = text.toUcs4();
    std::map<xcb_keysym_t, xcb_keycode_t> keys;
    auto forget = [&server = m_server](const std::map<xcb_keysym_t, xcb_keycode_t>& keys) {
        for (auto [symbol, key] : keys) map(server, key, 0);
        xcb_flush(server.connection());
    };
    if (spare.empty()) co_return false;

    for (qsizetype at = 0; at < letters.size();) {
        auto end = at;
        keys.clear();
        for (; end < letters.size(); ++end) {
            auto symbol = XKeys::symbol(letters[end]);
            if (keys.contains(symbol)) continue;
            if (keys.size() == spare.size()) break;
            auto key = spare[keys.size()];
            keys.emplace(symbol, key);
            map(m_server, key, symbol);
        }
        xcb_flush(m_server.connection());
        co_await m_clock.sleep(100ms);
        for (; at < end && !stop.stop_requested() && mayGoOn(); ++at) {
            if (!stroke(keys[XKeys::symbol(letters[at])], window)) break;
            co_await m_clock.sleep(3ms);
        }
        // The app may still be reading.
        co_await m_clock.sleep(100ms);
        forget(keys);
        throwIfStopped(stop);
        if (at < end) co_return false;
    }
    co_return true;
}

} // namespace orvane
