// The cameras that the kernel knows, through Video4Linux.
#pragma once

#include "platform/Cameras.h"

#include <QFileSystemWatcher>

namespace orvane {

class V4L2Cameras : public Cameras {
public:
    // The folder of the device files.
    explicit V4L2Cameras(Clock& clock, const QString& folder = "/dev");

    std::vector<PhantomCameraDevice> all() const override;
    std::unique_ptr<CameraSession> open(const QString& id, CameraReceiver& receiver) override;

    // False when there is a camera and all of them are closed to this account.
    static bool mayOpen();

private:
    const QString m_folder;
    QFileSystemWatcher m_devices;
    // Its rights are set a moment after a device appears.
    Subscription m_settling;
    std::vector<QString> m_files;
};

} // namespace orvane
