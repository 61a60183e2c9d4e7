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

    bool menuHasKeyboard() const override { return false; }
    bool isPointerBusy() const override { return false; }
    Subscription holdPersonsKeys() override { return {}; }
    Task<bool> type(QString text, Target window, std::stop_token stop) override;

protected:
    bool canFake() const override { return m_remote.isOpen(); }
    void makeEvent(uint8_t event, uint8_t detail, QPoint at) override;
    Duration idle() const override { return m_idle.sinceInput(); }
    // The desktop tells of a rest only when it has lasted for a while.
    Duration lateness() const override { return IdleWatch::shortestRest + 100ms; }
    std::optional<QPoint> personsPointer() const override { return {}; }

private:
    using LinuxInput::press;
    void press(XKeys::Stroke stroke);

    RemoteControl& m_remote;
    IdleWatch m_idle;
};

} // namespace orvane
