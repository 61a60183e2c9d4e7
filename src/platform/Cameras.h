// The cameras of this computer, and their pictures as they come. Any thread, but for the signal.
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
    // The same each time it is plugged in, and after a restart.
    QString id;
    // As people see it.
    QString name;
    bool isBuiltIn = false;
    // A phone that serves as a camera.
    bool isContinuity = false;
    bool operator==(const PhantomCameraDevice&) const = default;
};

// One picture, there only while it is handed over. As most cameras give it: four bytes hold two pixels, as the brightness
// of the first (16 black, 235 white), their blue, the brightness of the second, their red.
struct CameraPicture {
    const uchar* pixels = nullptr;
    int width = 0;
    int height = 0;
    int bytesPerRow = 0;
    // How long ago the camera took it; nothing when it does not say.
    std::optional<Duration> age;

    const uchar* row(int y) const { return pixels + qsizetype(y) * bytesPerRow; }
};

// Called on the camera's own thread, one call at a time.
class CameraReceiver {
public:
    virtual ~CameraReceiver() = default;

    virtual void picture(const CameraPicture& picture) = 0;
    // So many pictures came while the last one was looked at, and were dropped.
    virtual void dropped(int count) = 0;
    // The camera was unplugged, or broke. The last call.
    virtual void ended() = 0;
};

class CameraSession {
public:
    // Waits for a call that is under way. Not from such a call.
    virtual ~CameraSession() = default;
};

class Cameras {
public:
    virtual ~Cameras() = default;

    // Those that are there now, in an order that stays.
    virtual std::vector<PhantomCameraDevice> all() const = 0;
    // 640 × 480 pixels at 30 pictures a second, or what the camera has nearest to that. Takes a moment. Throws an Error.
    virtual std::unique_ptr<CameraSession> open(const QString& id, CameraReceiver& receiver) = 0;

    // One came or went. Main thread.
    Signal<> changed;
};

} // namespace orvane
