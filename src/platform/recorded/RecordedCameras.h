// Cameras that play pictures instead of taking them: recorded hands, for tests and for those who work on the gestures.
//
//     RecordedCameras cameras;
//     auto session = cameras.open("recorded", receiver);
//     cameras.show(picture);                                   // returns once the receiver has looked at it
#pragma once

#include "platform/Cameras.h"

#include <QImage>

#include <mutex>

namespace orvane {

class RecordedCameras : public Cameras {
public:
    // To everybody who has a camera open. Any thread.
    void show(const QImage& picture, Duration age = Duration(0));
    // Whether anybody watches.
    bool isOn() const;
    // Of the camera that was opened last.
    QString openCamera() const;
    void plugIn(const PhantomCameraDevice& device);
    // Ends the sessions of this one.
    void unplug(const QString& id);
    // Another program has them all, or no longer.
    void setTaken(bool taken);
    // How often somebody wanted one meanwhile.
    int refusals() const;

    std::vector<PhantomCameraDevice> all() const override;
    std::unique_ptr<CameraSession> open(const QString& id, CameraReceiver& receiver) override;

private:
    class Session;

    mutable std::recursive_mutex m_mutex;
    std::vector<PhantomCameraDevice> m_devices{{.id = "recorded", .name = "Recorded pictures"}};
    std::vector<Session*> m_sessions;
    bool m_areTaken = false;
    int m_refusals = 0;
};

// The picture as a camera gives it, on a canvas of this size.
class RecordedPicture {
public:
    explicit RecordedPicture(const QImage& picture, QSize canvas = {640, 480});

    CameraPicture picture(std::optional<Duration> age = {}) const;

private:
    QSize m_size;
    std::vector<uchar> m_pixels;
};

} // namespace orvane
