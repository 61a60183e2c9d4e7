// The cameras of this computer and their live pictures. Any thread, except for the signal.
//
//     auto session = cameras.open(camera.id, *this);          // `picture` is called from now on
//     session.reset();                                        // and never again
#pragma once

#include "base/Clock.h"
#include "base/Signal.h"

#include <QString>

#include <memory>
#include <vector>

namespace orvane {

struct PhantomCameraDevice {
    // Stays the same after replugging and after a restart.
    QString id;
    QString name;
    bool isBuiltIn = false;
    // A phone that serves as a camera.
    bool isContinuity = false;
    bool operator==(const PhantomCameraDevice&) const = default;
};

// One picture, valid only during the call. The format is YUYV: four bytes hold two pixels, as the first one's brightness (16
// black, 235 white), their blue, the second one's brightness, their red.
struct CameraPicture {
    const uchar* pixels = nullptr;
    int width = 0;
    int height = 0;
    int bytesPerRow = 0;
    // The time since the camera took the picture; nothing when the camera does not say.
    std::optional<Duration> age;

    const uchar* row(int y) const { return pixels + qsizetype(y) * bytesPerRow; }
};

// Called on the camera's own thread, one call at a time.
class CameraReceiver {
public:
    virtual ~CameraReceiver() = default;

    virtual void picture(const CameraPicture& picture) = 0;
    // This many pictures were dropped while the receiver was busy with the last one.
    virtual void dropped(int count) = 0;
    // The camera was unplugged or failed. This is the last call.
    virtual void ended() = 0;
};

class CameraSession {
public:
    // Waits for a running call to the receiver, so never destroy the session from within one.
    virtual ~CameraSession() = default;
};

class Cameras {
public:
    virtual ~Cameras() = default;

    // The connected cameras, in a stable order.
    virtual std::vector<PhantomCameraDevice> all() const = 0;
    // 640 × 480 pixels at 30 pictures a second, or the nearest that the camera offers. Takes a moment. Throws an Error.
    virtual std::unique_ptr<CameraSession> open(const QString& id, CameraReceiver& receiver) = 0;

    // A camera was connected or removed. Main thread.
    Signal<> changed;
};

} // namespace orvane
