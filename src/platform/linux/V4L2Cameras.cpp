/*
 * Finds cameras among the video files of a folder and streams pictures from one of them. A camera
 * is known by its name and port, so opening it searches the files anew for that id. A session
 * agrees on a format, maps the kernel's buffers and starts a thread, which hands the newest
 * picture to the receiver. The buffers go round: the kernel fills a queued one, the thread takes
 * it out, reads it and queues it again.
 */
#include "platform/linux/V4L2Cameras.h"

#include "base/Descriptor.h"
#include "base/Files.h"
#include "platform/linux/JpegDecoder.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <thread>

#include <fcntl.h>
#include <linux/videodev2.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace orvane {

// Asks again if a signal interrupts the call.
template <class Argument>
static bool ask(int device, unsigned long question, Argument& argument) {
    int result;
    do {
        result = ioctl(device, question, &argument);
    } while (result < 0 && errno == EINTR);
    return result == 0;
}

// The message takes its reason from errno, so nothing that may change errno should run between the
// failed call and this one.
static void demand(bool succeeded, const char* what) {
    if (!succeeded) throw Error(QString(what) + ": " + std::strerror(errno));
}

// ---- Finding cameras

static std::vector<QString> deviceFiles(const QString& folder) {
    std::vector<QString> files;
    // Device files are neither plain files nor folders. QDir lists them only with the System
    // filter.
    for (const auto& name : QDir(folder).entryList({"video*"}, QDir::System))
        files.push_back(folder + "/" + name);
    // "video10" comes after "video9".
    std::sort(files.begin(), files.end(), [](const QString& one, const QString& other) {
        return std::pair(one.size(), one) < std::pair(other.size(), other);
    });
    return files;
}

// YUYV, which nearly every camera offers, or else JPEG. 0 if the camera offers neither.
static uint32_t pictureFormat(int device) {
    uint32_t found = 0;
    // The index starts at 0, and the driver refuses the first one past its last format, which ends
    // the loop. JPEG is only remembered, because YUYV may still follow.
    v4l2_fmtdesc format{.type = V4L2_BUF_TYPE_VIDEO_CAPTURE};
    for (; ask(device, VIDIOC_ENUM_FMT, format); ++format.index) {
        if (format.pixelformat == V4L2_PIX_FMT_YUYV) return format.pixelformat;
        if (format.pixelformat == V4L2_PIX_FMT_MJPEG || format.pixelformat == V4L2_PIX_FMT_JPEG)
            found = format.pixelformat;
    }
    return found;
}

// Whether the camera is built into the computer, as the kernel knows of every USB device.
static bool isFixed(const QString& file) {
    // The kernel follows the link "device" to the USB interface before it applies "..", which
    // leads to the USB device itself. If there is no such file, the camera counts as not built in.
    auto removable =
        Files::read("/sys/class/video4linux/" + QFileInfo(file).fileName() + "/device/../removable");
    return removable && removable->trimmed() == "fixed";
}

static std::optional<PhantomCameraDevice> describe(const QString& file) {
    Descriptor device(::open(qPrintable(file), O_RDWR | O_NONBLOCK | O_CLOEXEC));
    v4l2_capability found{};
    if (device.fd < 0 || !ask(device.fd, VIDIOC_QUERYCAP, found)) return {};
    // One camera may have several files, and `capabilities` describes them together.
    // `device_caps`, where the driver fills it in, tells what this file can do, so a file that
    // carries no pictures is left out.
    auto can = found.capabilities & V4L2_CAP_DEVICE_CAPS ? found.device_caps : found.capabilities;
    if (!(can & V4L2_CAP_VIDEO_CAPTURE) || !(can & V4L2_CAP_STREAMING) || !pictureFormat(device.fd))
        return {};
    auto text = [](const auto& bytes) { return QString::fromUtf8(reinterpret_cast<const char*>(bytes)); };
    // "/dev/video0" may be another camera tomorrow, but the port that it is plugged into stays.
    return PhantomCameraDevice{.id = text(found.card) + " at " + text(found.bus_info),
                               .name = text(found.card),
                               .isBuiltIn = isFixed(file)};
}

// Some cameras appear as several files.
static std::vector<std::pair<PhantomCameraDevice, QString>> camerasWithFiles(const QString& folder) {
    // Files with the same id count as one camera. The first in the order of deviceFiles() wins, so
    // "video0" goes before "video1".
    std::vector<std::pair<PhantomCameraDevice, QString>> cameras;
    for (const auto& file : deviceFiles(folder)) {
        auto device = describe(file);
        bool isNew = device && std::none_of(cameras.begin(), cameras.end(), [&](const auto& known) {
                         return known.first.id == device->id;
                     });
        if (isNew) cameras.emplace_back(*device, file);
    }
    return cameras;
}

V4L2Cameras::V4L2Cameras(Clock& clock, const QString& folder)
    : m_folder(folder), m_devices({folder}), m_files(deviceFiles(folder)) {
    QObject::connect(&m_devices, &QFileSystemWatcher::directoryChanged, &m_devices, [this, &clock] {
        m_settling = clock.after(300ms, [this] {
            // Other devices come and go in the same folder. The signal is sent only if the list of
            // video files differs from the last one.
            auto files = deviceFiles(m_folder);
            if (std::exchange(m_files, files) != files) changed.send();
        });
    });
}

std::vector<PhantomCameraDevice> V4L2Cameras::all() const {
    std::vector<PhantomCameraDevice> devices;
    for (auto& [device, file] : camerasWithFiles(m_folder)) devices.push_back(device);
    return devices;
}

bool V4L2Cameras::mayOpen() {
    auto files = deviceFiles("/dev");
    return files.empty() || std::any_of(files.begin(), files.end(), [](const QString& file) {
               return access(qPrintable(file), R_OK | W_OK) == 0;
           });
}

// ---- Pictures

namespace {

// The constructor starts the thread last, so the format and the buffers are complete before
// watch() uses them and need no lock. The receiver is called in that thread and must outlive the
// session.
class V4L2Session : public CameraSession {
public:
    V4L2Session(const QString& file, CameraReceiver& receiver)
        : m_receiver(receiver),
          m_device(::open(qPrintable(file), O_RDWR | O_NONBLOCK | O_CLOEXEC)),
          m_stop(eventfd(0, EFD_CLOEXEC)) {
        // If a step from here on throws, the destructor does not run, but the members already made
        // are still destroyed, which unmaps the buffers.
        demand(m_device.fd >= 0, "The camera cannot be opened");
        chooseFormat();
        mapBuffers();
        int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        demand(ask(m_device.fd, VIDIOC_STREAMON, type), "The camera does not start");
        m_thread = std::thread([this] { watch(); });
    }
    ~V4L2Session() override {
        // This wakes poll() in watch(). The thread must end before the stream stops and the
        // buffers are unmapped, since it may still be reading one. The receiver must not destroy
        // the session from one of its calls: the thread would wait for itself.
        eventfd_write(m_stop.fd, 1);
        if (m_thread.joinable()) m_thread.join();
        int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        ask(m_device.fd, VIDIOC_STREAMOFF, type);
    }

private:
    // Owns one mapped buffer. A vector moves its elements when it grows, and the one moved from is
    // left with MAP_FAILED so that the memory is not unmapped twice.
    struct Memory {
        Memory(void* start, size_t size) : start(start), size(size) {}
        Memory(Memory&& other) noexcept : start(std::exchange(other.start, MAP_FAILED)), size(other.size) {}
        ~Memory() {
            if (start != MAP_FAILED) munmap(start, size);
        }
        void* start;
        size_t size;
    };

    // The driver may change the wanted size instead of refusing it. Afterwards m_format holds what
    // the camera really sends, and plain() relies on that.
    void chooseFormat() {
        m_format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        auto& picture = m_format.fmt.pix;
        picture.width = 640;
        picture.height = 480;
        auto wanted = pictureFormat(m_device.fd);
        picture.pixelformat = wanted;
        picture.field = V4L2_FIELD_ANY;
        demand(ask(m_device.fd, VIDIOC_S_FMT, m_format), "The camera is in use");
        // The driver may also put another format in place of the wanted one, which plain() could
        // not read.
        if (picture.pixelformat != wanted) throw Error("The camera gives no plain pictures.");
        // The camera takes the nearest rate. One that keeps a rate of its own is fine too.
        v4l2_streamparm rate{.type = V4L2_BUF_TYPE_VIDEO_CAPTURE};
        rate.parm.capture.timeperframe = {.numerator = 1, .denominator = 30};
        ask(m_device.fd, VIDIOC_S_PARM, rate);
    }

    void mapBuffers() {
        v4l2_requestbuffers wanted{
            .count = 4, .type = V4L2_BUF_TYPE_VIDEO_CAPTURE, .memory = V4L2_MEMORY_MMAP};
        demand(ask(m_device.fd, VIDIOC_REQBUFS, wanted), "The camera has no room for pictures");
        // The driver may grant another number of buffers than 4 and writes it into `count`.
        for (uint32_t index = 0; index < wanted.count; ++index) {
            auto buffer = emptyBuffer();
            buffer.index = index;
            demand(ask(m_device.fd, VIDIOC_QUERYBUF, buffer), "The camera has no room for pictures");
            // VIDIOC_QUERYBUF has filled in the length and the offset. The position in m_buffers
            // equals the kernel's index, by which plain() finds the memory.
            m_buffers.emplace_back(mmap(nullptr, buffer.length, PROT_READ | PROT_WRITE, MAP_SHARED,
                                        m_device.fd, buffer.m.offset),
                                   buffer.length);
            demand(m_buffers.back().start != MAP_FAILED, "The camera's pictures cannot be read");
            // The camera can fill only queued buffers, so they are handed over before the stream
            // starts.
            demand(ask(m_device.fd, VIDIOC_QBUF, buffer), "The camera takes no buffer");
        }
    }

    static v4l2_buffer emptyBuffer() {
        v4l2_buffer buffer{};
        buffer.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        buffer.memory = V4L2_MEMORY_MMAP;
        return buffer;
    }

    void watch() {
        // A camera that is silent for so long counts as gone: a gesture may be holding a mouse button down.
        constexpr int patience = 2000;
        while (true) {
            pollfd events[] = {{.fd = m_device.fd, .events = POLLIN}, {.fd = m_stop.fd, .events = POLLIN}};
            int ready = poll(events, 2, patience);
            if (ready < 0 && errno == EINTR) continue;
            // This comes before the look at the camera: a session closed by its owner returns
            // without ended(), even if the same poll() reports an error.
            if (events[1].revents) return;
            if (ready <= 0 || events[0].revents & (POLLERR | POLLHUP | POLLNVAL) || !deliver())
                return m_receiver.ended();
        }
    }

    // Delivers the newest waiting picture and drops the older ones. False if the camera is gone.
    bool deliver() {
        std::optional<v4l2_buffer> newest;
        int dropped = 0;
        while (true) {
            auto buffer = emptyBuffer();
            // The device was opened with O_NONBLOCK, so an empty queue gives EAGAIN instead of
            // waiting. With three pictures waiting, the first two go straight back to the kernel,
            // `dropped` becomes 2, and the third is delivered.
            if (!ask(m_device.fd, VIDIOC_DQBUF, buffer)) {
                if (errno == EAGAIN) break;
                return false;
            }
            if (newest) {
                ++dropped;
                ask(m_device.fd, VIDIOC_QBUF, *newest);
            }
            newest = buffer;
        }
        if (dropped > 0) m_receiver.dropped(dropped);
        if (!newest) return true;
        if (auto picture = plain(*newest)) {
            picture->age = age(*newest);
            m_receiver.picture(*picture);
        }
        // The buffer goes back only after the receiver has returned, because a YUYV picture points
        // straight into it. A receiver that needs the pixels for longer must copy them. Damaged
        // pictures go back too, or the camera would run out of buffers.
        return ask(m_device.fd, VIDIOC_QBUF, *newest);
    }

    // Nothing for a damaged picture.
    std::optional<CameraPicture> plain(const v4l2_buffer& buffer) {
        if (buffer.flags & V4L2_BUF_FLAG_ERROR || buffer.index >= m_buffers.size()) return {};
        const auto& memory = m_buffers[buffer.index];
        auto* bytes = static_cast<const uchar*>(memory.start);
        const auto& format = m_format.fmt.pix;
        if (format.pixelformat != V4L2_PIX_FMT_YUYV)
            return m_jpeg.decode({bytes, std::min<size_t>(buffer.bytesused, memory.size)});
        // A picture that was cut short lacks rows. At 640 x 480 with 1280 bytes per row, it must
        // have 614400 bytes.
        if (buffer.bytesused < format.height * format.bytesperline) return {};
        return CameraPicture{.pixels = bytes,
                             .width = int(format.width),
                             .height = int(format.height),
                             .bytesPerRow = int(format.bytesperline),
                             .age = {}};
    }

    static std::optional<Duration> age(const v4l2_buffer& buffer) {
        // Only a time from the monotonic clock can be compared with the one read below.
        if ((buffer.flags & V4L2_BUF_FLAG_TIMESTAMP_MASK) != V4L2_BUF_FLAG_TIMESTAMP_MONOTONIC) return {};
        timespec now{};
        clock_gettime(CLOCK_MONOTONIC, &now);
        // Now at 10 s and 200 ms, taken at 9 s and 900 ms: 1 s + 200 ms - 900 ms = 300 ms.
        return std::chrono::seconds(now.tv_sec - buffer.timestamp.tv_sec) + Duration(now.tv_nsec)
               - std::chrono::microseconds(buffer.timestamp.tv_usec);
    }

    CameraReceiver& m_receiver;
    const Descriptor m_device;
    const Descriptor m_stop;
    v4l2_format m_format{};
    // Declared after m_device, so the buffers are unmapped before the device is closed.
    std::vector<Memory> m_buffers;
    JpegDecoder m_jpeg;
    std::thread m_thread;
};

} // namespace

std::unique_ptr<CameraSession> V4L2Cameras::open(const QString& id, CameraReceiver& receiver) {
    // The file is looked up anew, as the camera may have another one since its id was stored.
    for (const auto& [device, file] : camerasWithFiles(m_folder)) {
        if (device.id == id) return std::make_unique<V4L2Session>(file, receiver);
    }
    throw Error("The camera is not connected.");
}

} // namespace orvane
