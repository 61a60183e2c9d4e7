// Media keys for the players on the session bus, and the server's own count of the person's idle time.
#pragma once

#include "platform/Input.h"
#include "platform/linux/XServer.h"

namespace orvane {

class LinuxInput : public Input {
public:
    explicit LinuxInput(const XServer& server) : m_server(server) {}

    Task<bool> press(MediaKey key) override;
    Duration sinceLastInput() const override;

private:
    const XServer& m_server;
};

} // namespace orvane
