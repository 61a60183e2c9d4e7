// Pictures of the X server's screen and of its windows.
#pragma once

#include "base/Worker.h"
#include "platform/ScreenPictures.h"
#include "platform/linux/LinuxDisplays.h"

namespace orvane {

class LinuxScreenPictures : public ScreenPictures {
public:
    explicit LinuxScreenPictures(const LinuxDisplays& displays) : m_displays(displays) {}

    Task<QByteArray> wholeScreen() override;
    Task<QByteArray> window(quint64 id, QRectF part, QSize pixels) override;
    Task<QByteArray> region(QRectF part, QSize pixels) override;

private:
    const LinuxDisplays& m_displays;
    Worker m_worker{"pictures"};
};

} // namespace orvane
