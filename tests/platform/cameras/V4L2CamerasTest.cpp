// A camera that is driven by this file in place of the kernel: its device is a pipe, which wakes who waits for a picture.
#include "platform/linux/V4L2Cameras.h"

#include "platform/recorded/RecordedCameras.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QBuffer>
#include <QFile>

#include <gtest/gtest.h>

#include <cstdarg>
#include <cstring>
#include <deque>

#include <linux/videodev2.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace orvane {

// Known before anything else is: the system's functions are called long before `main`.
static constinit std::atomic<int> cameraDevice = -1;

// Plays the kernel's part for one camera. The program queues an empty buffer, a test fills it
// through show, and the program takes it out again. The pipe holds one byte for each filled
// buffer, which is what makes the device readable. The lock is needed because tests and the code
// under test may come from different threads.
struct Driver {
    std::recursive_mutex mutex;
    uint32_t format = V4L2_PIX_FMT_YUYV;
    bool isTaken = false, isGone = false;
    // Filled by the mmap below in the order of mapping, so the buffer with number n has to be the
    // one mapped as n-th, counted from 0.
    std::vector<void*> memory;
    // Buffers by their numbers: those that wait for a picture, and those that have one.
    std::deque<uint32_t> empty, full;
    std::map<uint32_t, uint32_t> sizes;

    // YUYV takes two bytes a pixel: 640 * 480 * 2 = 614,400.
    static constexpr uint32_t width = 640, height = 480, length = width * height * 2;

    // Needs a buffer that is waiting, so a camera must have been opened before. The bytes must fit
    // into one buffer, as the copy does not check their number.
    void show(QByteArrayView bytes) {
        std::lock_guard lock(mutex);
        ASSERT_FALSE(empty.empty());
        auto index = empty.front();
        empty.pop_front();
        std::memcpy(memory[index], bytes.data(), size_t(bytes.size()));
        sizes[index] = uint32_t(bytes.size());
        full.push_back(index);
        wake();
    }
    // The byte wakes a waiting reader, whose next question is then answered with ENODEV.
    void unplug() {
        std::lock_guard lock(mutex);
        isGone = true;
        wake();
    }
    void wake() { ASSERT_EQ(::write(cameraDevice, "!", 1), 1); }

    // 0, or what is wrong.
    int answer(int from, unsigned long question, void* argument) {
        std::lock_guard lock(mutex);
        if (isGone) return ENODEV;
        switch (question) {
        case VIDIOC_QUERYCAP: {
            auto& found = *static_cast<v4l2_capability*>(argument);
            std::strcpy(reinterpret_cast<char*>(found.card), "Driven camera");
            found.capabilities = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
            return 0;
        }
        case VIDIOC_ENUM_FMT: {
            auto& offered = *static_cast<v4l2_fmtdesc*>(argument);
            offered.pixelformat = format;
            // An error at index 1 ends the enumeration, so one format is all the camera offers.
            return offered.index == 0 ? 0 : EINVAL;
        }
        case VIDIOC_S_FMT: {
            auto& picture = static_cast<v4l2_format*>(argument)->fmt.pix;
            // A row of YUYV is 1280 bytes. Compressed pictures have no fixed row length and report
            // 0.
            picture.bytesperline = picture.pixelformat == V4L2_PIX_FMT_YUYV ? width * 2 : 0;
            return isTaken ? EBUSY : 0;
        }
        case VIDIOC_REQBUFS:
            // The first moment at which the device is remembered. Mapping follows this request, so
            // the mmap below can recognise the camera by it.
            cameraDevice = from;
            memory.clear();
            empty.clear();
            full.clear();
            return 0;
        case VIDIOC_QUERYBUF:
            static_cast<v4l2_buffer*>(argument)->length = length;
            return 0;
        case VIDIOC_QBUF:
            empty.push_back(static_cast<v4l2_buffer*>(argument)->index);
            return 0;
        case VIDIOC_DQBUF: {
            // With no picture ready the answer is to try again, as from a device opened without
            // blocking.
            if (full.empty()) return EAGAIN;
            char woken = 0;
            // Takes the byte that came with this picture. Left in the pipe, it would keep waking
            // the reader for nothing.
            EXPECT_EQ(::read(cameraDevice, &woken, 1), 1);
            auto& buffer = *static_cast<v4l2_buffer*>(argument);
            buffer.index = full.front();
            buffer.bytesused = sizes[buffer.index];
            full.pop_front();
            return 0;
        }
        default:
            return 0;
        }
    }
};
// One for all tests: the fixture resets format and flags, and the buffers start afresh with each
// request for them.
static Driver driver;

} // namespace orvane

// In place of the system's: everything but the camera goes on to the kernel.
extern "C" int ioctl(int device, unsigned long question, ...) noexcept {
    std::va_list arguments;
    va_start(arguments, question);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    // Requests to video devices carry the letter V. The rest goes through the raw system call,
    // since calling ioctl by name would end up here again.
    if (_IOC_TYPE(question) != 'V') return int(::syscall(SYS_ioctl, device, question, argument));
    // The driver gives an error number, which becomes the usual pair: EBUSY turns into errno EBUSY
    // and the result -1.
    errno = orvane::driver.answer(device, question, argument);
    return errno == 0 ? 0 : -1;
}
extern "C" void* mmap(void* at, size_t size, int rights, int flags, int file, off_t from) noexcept {
    // Anonymous mappings pass -1, which is also the value of the camera's device before one is
    // opened, so the first test keeps them apart.
    bool isCamera = file >= 0 && file == orvane::cameraDevice;
    if (isCamera) {
        // A pipe cannot be mapped, so the buffer becomes ordinary memory that the driver writes
        // to.
        flags = MAP_PRIVATE | MAP_ANONYMOUS;
        file = -1;
        from = 0;
    }
    auto* memory = reinterpret_cast<void*>(::syscall(SYS_mmap, at, size, rights, flags, file, from));
    if (isCamera) orvane::driver.memory.push_back(memory);
    return memory;
}

namespace orvane {

// The fixture is also the receiver. Pictures can arrive on another thread, hence the atomic
// counters and the lock around the bytes.
struct V4L2CamerasTest : testing::Test, CameraReceiver {
    TemporaryFolder folder;
    ManualClock clock;
    // Built only in the constructor's body, after the pipe that stands for the device is in the
    // folder.
    std::optional<V4L2Cameras> cameras;
    std::atomic<int> pictures = 0, late = 0, ends = 0;
    std::mutex mutex;
    QByteArray seen;

    V4L2CamerasTest() {
        driver.format = V4L2_PIX_FMT_YUYV;
        plugIn();
        cameras.emplace(clock, folder.path());
    }

    void picture(const CameraPicture& picture) override {
        std::lock_guard lock(mutex);
        // Copied before the counter goes up, so a test that has seen the count finds the bytes in
        // place.
        seen =
            QByteArray(reinterpret_cast<const char*>(picture.pixels), picture.height * picture.bytesPerRow);
        ++pictures;
    }
    void dropped(int count) override { late += count; }
    void ended() override { ++ends; }

    void plugIn() {
        driver.isGone = driver.isTaken = false;
        ASSERT_EQ(::mkfifo(qPrintable(folder.path("video0")), 0600), 0);
    }
    std::unique_ptr<CameraSession> open() { return cameras->open(cameras->all().at(0).id, *this); }
    static QByteArray plain(const RecordedPicture& recorded) {
        auto picture = recorded.picture();
        return {reinterpret_cast<const char*>(picture.pixels), picture.height * picture.bytesPerRow};
    }
    // Red grows to the right and green downwards over a constant blue. Such smooth colours lose
    // little in JPEG.
    static QImage landscape() {
        QImage image(Driver::width, Driver::height, QImage::Format_RGB32);
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                image.setPixel(x, y, qRgb(x * 255 / 640, y * 255 / 480, 90));
        }
        return image;
    }
};

TEST_F(V4L2CamerasTest, bringsPicturesUntilItIsUnplugged) {
    auto session = open();
    auto bytes = plain(RecordedPicture(landscape()));
    driver.show(bytes);
    EXPECT_TRUE(runUntil([&] { return pictures == 1; }));
    EXPECT_EQ(seen, bytes);
    // 1000 of the 614,400 bytes. The whole picture after it may be delivered or counted as
    // dropped, so the sum of both is awaited.
    driver.show(bytes.first(1000));
    driver.show(bytes);
    EXPECT_TRUE(runUntil([&] { return pictures + late >= 2; })) << "one that is cut off is none";

    int changes = 0;
    auto watching = cameras->changed.connect([&] { ++changes; });
    // Moves the clock in steps until a change is reported that was not there at the call.
    auto happens = [&] {
        int before = changes;
        return runUntil([&] {
            clock.advance(100ms);
            return changes > before;
        });
    };
    driver.unplug();
    QFile::remove(folder.path("video0"));
    EXPECT_TRUE(runUntil([&] { return ends == 1; }));
    EXPECT_TRUE(happens());
    EXPECT_TRUE(cameras->all().empty());
    // The old session is let go before a new device appears under the same name.
    session.reset();

    plugIn();
    EXPECT_TRUE(happens());
    session = open();
    int before = pictures;
    driver.show(bytes);
    EXPECT_TRUE(runUntil([&] { return pictures > before; }));
}

TEST_F(V4L2CamerasTest, saysWhenAnotherProgramHasIt) {
    driver.isTaken = true;
    try {
        // Choosing the format is what fails, with EBUSY, whose system text ends the message.
        open();
        FAIL();
    } catch (const Error& error) {
        EXPECT_EQ(error.description, "The camera is in use: Device or resource busy");
    }
}

TEST_F(V4L2CamerasTest, understandsCamerasThatOnlySendJpeg) {
    driver.format = V4L2_PIX_FMT_MJPEG;
    auto session = open();
    QBuffer file;
    landscape().save(&file, "JPG", 90);
    // The tables taken out below start with the bytes FF C4 and a length of two bytes, high one
    // first, that counts itself but not the marker. For 00 1F that makes 2 + 31 = 33 bytes to
    // remove.
    auto jpeg = file.data();
    // Cameras leave out the tables that every decoder knows.
    for (qsizetype at; (at = jpeg.indexOf("\xff\xc4")) >= 0;)
        jpeg.remove(at, 2 + (uchar(jpeg[at + 2]) << 8) + uchar(jpeg[at + 3]));
    driver.show(jpeg);
    ASSERT_TRUE(runUntil([&] { return pictures == 1; }));
    auto expected = plain(RecordedPicture(landscape()));
    ASSERT_EQ(seen.size(), expected.size());
    int worst = 0;
    for (qsizetype i = 0; i < seen.size(); ++i)
        worst = std::max(worst, std::abs(int(uchar(seen[i])) - int(uchar(expected[i]))));
    // JPEG does not give back the exact bytes, so each may be off by up to 11 of 255.
    EXPECT_LT(worst, 12);

    // Half a picture must neither end the session nor keep the next one from being handled.
    driver.show(jpeg.first(jpeg.size() / 2));
    driver.show(jpeg);
    EXPECT_TRUE(runUntil([&] { return pictures + late >= 2; }));
    EXPECT_EQ(ends, 0);
}

} // namespace orvane
