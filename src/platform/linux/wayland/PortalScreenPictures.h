// Screenshots of a Wayland session. The desktop asks the person once, and gives only the whole screen: the wanted part is cut
// out, and Orvane's own windows fade for that moment.
#pragma once

#include "base/Clock.h"
#include "base/Worker.h"
#include "platform/ScreenPictures.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxDisplays.h"
#include "platform/linux/wayland/Portal.h"

namespace orvane {

class PortalScreenPictures : public ScreenPictures {
public:
    // The folder stores the person's consent.
    PortalScreenPictures(Portal& portal, Clock& clock, const XServer& server, const LinuxDisplays& displays,
                         const QString& folder);

    bool isAllowed() const { return m_isAllowed; }
    // Takes a picture, which makes the desktop ask the person.
    Task<bool> ask();

    Task<QByteArray> wholeScreen() override;
    Task<QByteArray> window(quint64 id, QRectF part, QSize pixels) override;
    Task<QByteArray> region(QRectF part, QSize pixels) override;

private:
    Task<> tryOne();
    void requireConsent() const;
    Task<QByteArray> take(std::chrono::milliseconds patience);
    Task<QByteArray> cut(QRectF part, QSize pixels, Qt::AspectRatioMode shape);

    Portal& m_portal;
    Clock& m_clock;
    const XServer& m_server;
    const LinuxDisplays& m_displays;
    FileSecrets m_kept;
    bool m_isAllowed;
    Worker m_worker{"pictures"};
};

} // namespace orvane
