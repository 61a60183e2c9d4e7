// Keys and pointer through the X server's own test extension, or sent to one window; media keys for the players on the
// session bus.
#pragma once

#include "platform/Input.h"
#include "platform/linux/ButtonGuard.h"
#include "platform/linux/HeldKeys.h"
#include "platform/linux/LinuxDisplays.h"

#include <mutex>

namespace orvane {

class LinuxInput : public Input {
public:
    LinuxInput(Clock& clock, const XServer& server, const LinuxDisplays& displays, HeldKeys& keys)
        : m_clock(clock), m_server(server), m_displays(displays), m_keys(keys) {}
    ~LinuxInput() override;

    Task<bool> press(MediaKey key) override;
    Duration sinceLastInput() const override;
    bool menuHasKeyboard(std::optional<int> process) const override;
    bool closeMenu(int process) override;
    bool isPointerBusy() const override;
    Task<Subscription> holdPersonsKeys() override;
    Duration personsKeysWait() const override;
    Subscription spare(std::vector<quint64> windows) override;

    bool press(QKeyCombination key, Target window) override;
    Task<bool> type(QString text, Target window, std::stop_token stop) override;
    bool button(bool down, QPointF at, Target window) override;
    bool movePointer(QPointF to) override;
    bool scroll(int lines, std::optional<QPointF> at, Target window) override;

protected:
    // Whether Orvane can make keys and clicks that look like the person's.
    virtual bool canFake() const;
    // Makes an event as a device would: XCB_KEY_PRESS and its siblings.
    virtual void makeEvent(uint8_t event, uint8_t detail, QPoint at);
    // The time since the last input, by the person or by Orvane.
    virtual Duration idle() const;
    // How much later than Orvane the server may record an event.
    virtual Duration lateness() const { return 50ms; }
    virtual std::optional<QPoint> personsPointer() const { return m_server.pointer(); }
    // Makes the event and records it as Orvane's own.
    void fake(uint8_t event, uint8_t detail, QPoint at = {});
    void asOurs(const std::function<void()>& make);

    Clock& m_clock;
    const XServer& m_server;
    const LinuxDisplays& m_displays;
    HeldKeys& m_keys;

private:
    // False for GTK and others, which read the devices directly and ignore events sent to their windows.
    bool hears(quint64 window, uint32_t events) const;
    void send(uint8_t event, uint8_t detail, uint16_t state, quint64 window, QPoint at = {});
    // Acts unless that would reach a spared window. The server is grabbed meanwhile, so that nothing can change.
    bool onlyWhereItMay(std::optional<QPoint> at, const std::function<void()>& act);
    bool isSpared(xcb_window_t window) const;
    void strike(xcb_keycode_t key, const std::vector<xcb_keycode_t>& held);
    bool stroke(xcb_keycode_t key, Target window);
    bool isPersonPointing() const;
    void point(QPoint at);
    std::vector<xcb_keycode_t> spareKeys() const;

    // The server counts our events as the person's, so we remember when ours was, and the person's before it.
    mutable std::mutex m_mutex;
    std::optional<Duration> m_ownInput;
    Duration m_personsInput{0};
    // While our button is down.
    std::mutex m_holding;
    std::optional<ButtonGuard> m_heldButton;
    // The spared windows of each subscription.
    std::vector<std::shared_ptr<const std::vector<quint64>>> m_spared;
    // While the person's keys are held: where they left the pointer, and where we did.
    int m_holds = 0;
    std::optional<QPoint> m_personsPlace, m_ourPlace;
};

} // namespace orvane
