// Pictures of the X server's screen.
#pragma once

#include "base/Worker.h"
#include "platform/ScreenPictures.h"

namespace orvane {

class LinuxScreenPictures : public ScreenPictures {
public:
    Task<QByteArray> wholeScreen() override;
    Task<QByteArray> window(quint64 id, QRectF part, QSize pixels) override;

private:
    Worker m_worker{"pictures"};
};

} // namespace orvane
