// The cameras that the kernel knows, through Video4Linux.
#pragma once

#include "platform/Cameras.h"

#include <QFileSystemWatcher>

namespace orvane {

class V4L2Cameras : public Cameras {
public:
    explicit V4L2Cameras(Clock& clock, const QString& folder = "/dev");

    std::vector<PhantomCameraDevice> all() const override;
    std::unique_ptr<CameraSession> open(const QString& id, CameraReceiver& receiver) override;

    // False if there are cameras, but this account may open none of them.
    static bool mayOpen();

private:
    const QString m_folder;
    QFileSystemWatcher m_devices;
    // A new device gets its access rights a moment after it appears.
    Subscription m_settling;
    std::vector<QString> m_files;
};

} // namespace orvane
