// Pictures of the X server's screen.
#pragma once

#include "base/Worker.h"
#include "platform/ScreenPictures.h"
#include "platform/linux/XServer.h"

namespace orvane {

class LinuxScreenPictures : public ScreenPictures {
public:
    explicit LinuxScreenPictures(const XServer& server) : m_server(server) {}

    Task<QByteArray> wholeScreen() override;

private:
    const XServer& m_server;
    Worker m_worker{"pictures"};
};

} // namespace orvane
