// Measures the way of a camera frame to the pointer, beside a bare run of the joint model; then how far the pointer
// trails the hand, and how much it trembles. Only processor time counts, so that other programs do not matter.
#include "base/Files.h"
#include "hands/DrawnHand.h"
#include "phantom/PhantomLandmarkTracker.h"
#include "phantom/PhantomScreenMapper.h"
#include "phantom/PhantomTrackingPipeline.h"
#include "platform/linux/LinuxHandPose.h"
#include "platform/linux/NeuralNetwork.h"
#include "platform/recorded/RecordedCameras.h"
#include "support/Comparison.h"

#include <QGuiApplication>
#include <QRandomGenerator>

#include <cmath>
#include <cstdio>
#include <ctime>

using namespace orvane;

namespace {

// The bounds are the same rectangle that is written out for the pipeline and the mapper below.
// Change them together, or the pointer and the hand are measured on different screens.
struct OneScreen : Displays {
    std::vector<orvane::Display> all() const override {
        return {{.id = "screen", .bounds = {0, 0, 1920, 1080}, .main = true}};
    }
    QPointF pointer() const override { return {960, 540}; }
};

// Keeps only where the pointer was last moved to. Clicks and drags are dropped and leave the place
// as it was, so the measurements show it open hands only.
struct LastPlace : PhantomEventSink {
    QPointF cursor;
    void moveCursor(QPointF to) override { cursor = to; }
    void leftClick(QPointF) override {}
    void startDrag(QPointF) override {}
    void continueDrag(QPointF) override {}
    void endDrag(QPointF) override {}
};

// The whole way of a picture.
struct Tracking {
    // The members below hold on to those above, so this order has to stay.
    SystemClock clock;
    OneScreen screen;
    LastPlace sink;
    PhantomTelemetry telemetry{clock};
    PhantomPoseDiagnostics diagnostics{""};
    LinuxHandPose pose;
    PhantomLandmarkTracker tracker{telemetry};
    PhantomTrackingPipeline pipeline{
        {.events = sink, .displays = screen, .telemetry = telemetry, .diagnostics = diagnostics},
        {.contextTargetChanged = [](auto&) {},
         .selectionChanged = [](auto&) {},
         .selectionCommitted = [](auto&) {},
         .confirm = [] {}}};
    // A time of its own, which grows by a thirtieth of a second for each picture with a hand. The
    // tracker thus sees an even 30 pictures a second, however fast the benchmark runs.
    double now = 1;
    QPointF palm;

    // Returns false if no hand is found; time, palm and pointer then stay as they were. Otherwise
    // palm is the hand as the tracker found it and sink.cursor is what the pipeline made of it,
    // and the measurements compare the two.
    bool track(const CameraPicture& picture) {
        auto joints = pose.detect(picture);
        if (!joints) return false;
        auto frame = tracker.ingest(*joints, now += 1.0 / 30);
        palm = frame.palmCenter.value_or(QPointF());
        pipeline.process(frame, {0, 0, 1920, 1080});
        return true;
    }
};

// Adds noise, as every camera does.
QImage noisy(QImage picture) {
    // The picture is passed by value, so the caller's stays clean and can be given new noise each
    // time.
    auto* random = QRandomGenerator::global();
    for (int y = 0; y < picture.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            // From -6 to 6, the same for all three colours of a pixel, so its brightness flickers
            // and not its hue. The clamp keeps 253 + 5 at 255 instead of running over.
            int off = int(random->bounded(13)) - 6;
            auto part = [off](int value) { return std::clamp(value + off, 0, 255); };
            row[x] = qRgb(part(qRed(row[x])), part(qGreen(row[x])), part(qBlue(row[x])));
        }
    }
    return picture;
}

// Counts this thread only. The difference of the nanoseconds may be negative, and the sum is still
// right: from 1.9 s to 2.1 s gives 1 s - 0.8 s = 0.2 s.
Duration processorTime(const std::function<void()>& work) {
    timespec before{}, after{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &before);
    work();
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &after);
    return std::chrono::seconds(after.tv_sec - before.tv_sec) + Duration(after.tv_nsec - before.tv_nsec);
}

// The delay of the pointer behind an evenly moving hand.
Duration lag(const DrawnHand& artist, double speed) {
    Tracking tracking;
    double place = 0.32, sum = 0;
    int counted = 0;
    auto scale = PhantomScreenMapper::pointsPerUnit({}, {0, 0, 1920, 1080});
    for (int i = 0; place < 0.68; ++i, place += speed / 30) {
        auto drawn = artist.draw(HandShape::open(), {{place, 0.5}});
        // The first ten pictures are not counted, because the pointer has yet to catch up with a
        // hand that has just appeared.
        if (!tracking.track(RecordedPicture(drawn.picture).picture()) || i < 10) continue;
        // Where the pointer would be without any delay: the palm of the same picture, put through
        // the mapper directly.
        auto there = PhantomScreenMapper::mapToScreen(tracking.palm, {}, {0, 0, 1920, 1080});
        // Points become parts of the picture, and those become seconds. At 1000 points a unit and
        // a speed of 0.5, a pointer 20 points behind is 0.04 s late.
        sum += (there->x() - tracking.sink.cursor.x()) / scale / speed;
        ++counted;
    }
    return std::chrono::duration_cast<Duration>(std::chrono::duration<double>(sum / std::max(counted, 1)));
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    const DrawnHand artist;
    std::vector<RecordedPicture> film;
    for (int i = 0; i < 30; ++i) {
        double place = 0.5 + 0.05 * std::sin(i * 2 * M_PI / 30);
        film.emplace_back(artist.draw(HandShape::open(), {{place, 0.5}}).picture);
    }
    size_t shown = 0;
    auto next = [&] { return film[++shown % film.size()].picture(); };
    Tracking tracking;
    // The reference runs the network alone, without a camera picture, a tracker or a pointer.
    NeuralNetwork bare(Files::read(HAND_MODELS "/landmarks.tflite").value());
    // The first picture is tracked before anything is measured, so the work of the start is not in
    // the rows.
    tracking.track(next());

    Comparison bench("The hand before the camera (reference: the bare run of the model; a picture's 33 ms)");
    auto frame = [&] { return processorTime([&] { tracking.track(next()); }); };
    auto model = [&] { return processorTime([&] { bare.run(); }); };
    auto ours =
        bench.rowOfTimes("a tracked picture", frame, model, {.atMost = 5ms, .ratioAtMost = 1.35}, 200);
    // This is the stricter limit: a tenth of a second for 30 pictures leaves 3.3 ms for each, less
    // than the 5 ms above.
    bench.row("a second of them, of one core", ours * 30, 1s, {.ratioAtMost = 0.1});
    std::vector<RecordedPicture> flickering;
    auto rests = artist.draw(HandShape::open(), {}).picture;
    // Ten different noises are made in advance, so that successive pictures differ and making them
    // is not measured.
    for (int i = 0; i < 10; ++i) flickering.emplace_back(noisy(rests));
    auto rest = [&] {
        return processorTime([&] { tracking.track(flickering[++shown % flickering.size()].picture()); });
    };
    // Half a run of the model is within reach only if many pictures of a resting hand do without
    // one.
    bench.rowOfTimes("one of a hand that rests", rest, model, {.ratioAtMost = 0.5}, 200);
    for (double speed : {0.3, 0.6})
        bench.row("the pointer behind a hand that crosses " + QString::number(speed * 100) + " % a second",
                  lag(artist, speed), 33ms, {.atMost = 33ms});

    // A hand at rest, in a picture that flickers.
    Tracking resting;
    auto still = artist.draw(HandShape::open(), {}).picture;
    // The corners start the wrong way round, so the first point replaces both.
    QPointF least(1e9, 1e9), most(-1e9, -1e9), rawLeast = least, rawMost = most;
    for (int i = 0; i < 150; ++i) {
        resting.track(RecordedPicture(noisy(still)).picture());
        // Leaves out the first 45 pictures, 1.5 s of the tracker's time, in which the pointer may
        // still be settling.
        if (i < 45) continue;
        auto widen = [](QPointF& from, QPointF& to, QPointF at) {
            from = {std::min(from.x(), at.x()), std::min(from.y(), at.y())};
            to = {std::max(to.x(), at.x()), std::max(to.y(), at.y())};
        };
        widen(least, most, resting.sink.cursor);
        widen(rawLeast, rawMost, *PhantomScreenMapper::mapToScreen(resting.palm, {}, {0, 0, 1920, 1080}));
    }
    // The diagonal of the area that holds all the points, so one stray point widens it: 3 across
    // and 4 down give 5.
    auto width = [](QPointF from, QPointF to) { return std::hypot(to.x() - from.x(), to.y() - from.y()); };
    std::printf(
        "At rest the pointer trembles by %.1f points of the screen; the hand as it is found, by %.1f.\n",
        width(least, most), width(rawLeast, rawMost));
    return bench.exitCode();
}
