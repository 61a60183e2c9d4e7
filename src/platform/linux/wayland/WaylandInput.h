// Keyboard and pointer in a Wayland session, where the desktop sends input to the window in front. Behind others only X11
// windows can be reached, through the X server.
#pragma once

#include "platform/linux/LinuxInput.h"
#include "platform/linux/XKeys.h"
#include "platform/linux/wayland/IdleWatch.h"
#include "platform/linux/wayland/RemoteControl.h"

namespace orvane {

class WaylandInput : public LinuxInput {
public:
    WaylandInput(Clock& clock, const XServer& server, const LinuxDisplays& displays, HeldKeys& keys,
                 RemoteControl& remote)
        : LinuxInput(clock, server, displays, keys), m_remote(remote), m_idle(clock) {}

    bool menuHasKeyboard(std::optional<int>) const override { return false; }
    bool isPointerBusy() const override { return false; }
    // The person's keys cannot be held here, but the first one is noticed at once.
    Task<Subscription> holdPersonsKeys() override;
    Duration personsKeysWait() const override;
    Subscription spare(std::vector<quint64>) override { return {}; }
    Task<bool> type(QString text, Target window, std::stop_token stop) override;

    // The keys for going back to an earlier window in GNOME, and for closing a menu. Both return whether the keys were sent.
    Task<bool> goBack(int windows);
    bool leaveMenu() { return LinuxInput::press(Qt::Key_Escape, {}); }

protected:
    bool canFake() const override { return m_remote.isOpen(); }
    void makeEvent(uint8_t event, uint8_t detail, QPoint at) override;
    Duration idle() const override { return m_idle.sinceInput(); }
    // The desktop reports a rest only after a while.
    Duration lateness() const override {
        return m_idle.isClose() ? longestWay : IdleWatch::shortestRest + 100ms;
    }
    std::optional<QPoint> personsPointer() const override { return {}; }

private:
    using LinuxInput::press;
    void press(XKeys::Stroke stroke);

    // The longest time that a key takes from here to the desktop.
    static constexpr Duration longestWay = 50ms;

    RemoteControl& m_remote;
    IdleWatch m_idle;
    // How many callers hold the person's keys, and since when.
    int m_holders = 0;
    Duration m_heldSince{0};
    Subscription m_lastLook;
};

} // namespace orvane
