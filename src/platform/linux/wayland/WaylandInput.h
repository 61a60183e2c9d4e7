// Keys and pointer in a Wayland session, where the desktop brings them to whatever is in front. Windows behind others are
// reached only where they belong to old apps, by the X server.
#pragma once

#include "platform/linux/LinuxInput.h"
#include "platform/linux/XKeys.h"
#include "platform/linux/wayland/IdleWatch.h"
#include "platform/linux/wayland/RemoteControl.h"

namespace orvane {

class WaylandInput : public LinuxInput {
public:
    WaylandInput(Clock& clock, const XServer& server, const LinuxDisplays& displays, RemoteControl& remote)
        : LinuxInput(clock, server, displays), m_remote(remote), m_idle(clock) {}

    bool menuHasKeyboard(std::optional<int>) const override { return false; }
    bool isPointerBusy() const override { return false; }
    // They cannot be held. But from then on the person's first one is known at once.
    Subscription holdPersonsKeys() override;
    Subscription guardPersonsKeys() override { return holdPersonsKeys(); }
    Duration personsKeysWait() const override;
    Subscription spare(std::vector<quint64>) override { return {}; }
    Task<bool> type(QString text, Target window, std::stop_token stop) override;

    // The keys by which GNOME's people go back to an earlier window, and out of a menu. Both say whether they went out.
    Task<bool> goBack(int windows);
    bool leaveMenu() { return LinuxInput::press(Qt::Key_Escape, {}); }

protected:
    bool canFake() const override { return m_remote.isOpen(); }
    void makeEvent(uint8_t event, uint8_t detail, QPoint at) override;
    Duration idle() const override { return m_idle.sinceInput(); }
    // The desktop tells of a rest only when it has lasted for a while.
    Duration lateness() const override {
        return m_idle.isClose() ? longestWay : IdleWatch::shortestRest + 100ms;
    }
    std::optional<QPoint> personsPointer() const override { return {}; }

private:
    using LinuxInput::press;
    void press(XKeys::Stroke stroke);

    // From here to the desktop, for a key.
    static constexpr Duration longestWay = 50ms;

    RemoteControl& m_remote;
    IdleWatch m_idle;
    // How many hold the person's keys, and since when.
    int m_holders = 0;
    Duration m_heldSince{0};
    Subscription m_lastLook;
};

} // namespace orvane
