/*
 * Plays given pictures to every open session as if a camera had taken them. A picture is first
 * converted to the byte layout of a camera, then handed to each receiver while the lock is held,
 * so show() returns after all of them have had it. Sessions enter the list in open() and leave it
 * when they are destroyed. The mutex is recursive, so a receiver may call back into this class
 * from within its call.
 */
#include "platform/recorded/RecordedCameras.h"

#include <QPainter>

#include <algorithm>

namespace orvane {

// Owned by the caller of open(), while the cameras keep a bare pointer to it. The cameras and the
// receiver must both outlive it.
class RecordedCameras::Session : public CameraSession {
public:
    Session(RecordedCameras& cameras, QString id, CameraReceiver& receiver)
        : cameras(cameras), id(std::move(id)), receiver(receiver) {}
    ~Session() override {
        // Waits for a show() in another thread, so the receiver gets no picture once this is done.
        std::lock_guard lock(cameras.m_mutex);
        std::erase(cameras.m_sessions, this);
    }

    RecordedCameras& cameras;
    const QString id;
    CameraReceiver& receiver;
};

void RecordedCameras::show(const QImage& picture, Duration age) {
    RecordedPicture recorded(picture);
    std::lock_guard lock(m_mutex);
    // Walks a copy, because a receiver that closes its own session during the call changes
    // m_sessions. The pixels belong to `recorded` and last only until show() returns.
    for (auto* session : std::vector(m_sessions)) session->receiver.picture(recorded.picture(age));
}

bool RecordedCameras::isOn() const {
    std::lock_guard lock(m_mutex);
    return !m_sessions.empty();
}

QString RecordedCameras::openCamera() const {
    std::lock_guard lock(m_mutex);
    // Sessions stand in the order of opening, so when the last one closes, the one before it is
    // named again.
    return m_sessions.empty() ? QString() : m_sessions.back()->id;
}

void RecordedCameras::plugIn(const PhantomCameraDevice& device) {
    {
        std::lock_guard lock(m_mutex);
        m_devices.push_back(device);
    }
    // Sent after the lock is released, so a listener in another thread can ask for the new list
    // without blocking.
    changed.send();
}

void RecordedCameras::unplug(const QString& id) {
    {
        std::lock_guard lock(m_mutex);
        std::erase_if(m_devices, [&](const auto& device) { return device.id == id; });
        for (auto* session : std::vector(m_sessions)) {
            // Only tells the receiver; the session stays in the list, and isOn() stays true, until
            // its owner destroys it.
            if (session->id == id) session->receiver.ended();
        }
    }
    changed.send();
}

void RecordedCameras::setTaken(bool taken) {
    std::lock_guard lock(m_mutex);
    // Affects later calls of open() only; sessions that are already open go on.
    m_areTaken = taken;
}

int RecordedCameras::refusals() const {
    std::lock_guard lock(m_mutex);
    return m_refusals;
}

std::vector<PhantomCameraDevice> RecordedCameras::all() const {
    std::lock_guard lock(m_mutex);
    return m_devices;
}

std::unique_ptr<CameraSession> RecordedCameras::open(const QString& id, CameraReceiver& receiver) {
    std::lock_guard lock(m_mutex);
    // Comes before the check for a taken camera, so an unknown id does not count as a refusal.
    if (std::none_of(m_devices.begin(), m_devices.end(), [&](const auto& device) { return device.id == id; }))
        throw Error("The camera is not connected.");
    if (m_areTaken) {
        ++m_refusals;
        throw Error("The camera is in use");
    }
    auto session = std::make_unique<Session>(*this, id, receiver);
    m_sessions.push_back(session.get());
    return session;
}

RecordedPicture::RecordedPicture(const QImage& picture, QSize canvas)
    : m_size(canvas), m_pixels(size_t(canvas.width()) * size_t(canvas.height()) * 2) {
    QImage image(canvas, QImage::Format_RGB32);
    image.fill(Qt::black);
    // Keeps the proportions and leaves black bars: 1280×720 on a 640×480 canvas becomes 640×360,
    // with 60 rows free above and below.
    auto fitted = picture.scaled(canvas, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QPainter(&image).drawImage(
        QPoint((canvas.width() - fitted.width()) / 2, (canvas.height() - fitted.height()) / 2), fitted);

    auto byte = [](double value) { return uchar(std::clamp(std::lround(value), 0l, 255l)); };
    // Brightness runs from 16 for black to 235 for white, not from 0 to 255.
    auto light = [&](QRgb pixel) {
        return byte(16 + 0.257 * qRed(pixel) + 0.504 * qGreen(pixel) + 0.098 * qBlue(pixel));
    };
    auto* out = m_pixels.data();
    for (int y = 0; y < canvas.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
        // Two neighbours share one colour, the mean of both, but keep their own brightness: four
        // bytes for two pixels. A pure blue pair gives 41, 240, 41, 110.
        for (int x = 0; x + 1 < canvas.width(); x += 2) {
            double red = (qRed(row[x]) + qRed(row[x + 1])) / 2.0;
            double green = (qGreen(row[x]) + qGreen(row[x + 1])) / 2.0;
            double blue = (qBlue(row[x]) + qBlue(row[x + 1])) / 2.0;
            *out++ = light(row[x]);
            *out++ = byte(128 - 0.148 * red - 0.291 * green + 0.439 * blue);
            *out++ = light(row[x + 1]);
            *out++ = byte(128 + 0.439 * red - 0.368 * green - 0.071 * blue);
        }
    }
}

// Points into m_pixels without copying, so the result is valid only while this object lives.
CameraPicture RecordedPicture::picture(std::optional<Duration> age) const {
    return {.pixels = m_pixels.data(),
            .width = m_size.width(),
            .height = m_size.height(),
            .bytesPerRow = m_size.width() * 2,
            .age = age};
}

} // namespace orvane
