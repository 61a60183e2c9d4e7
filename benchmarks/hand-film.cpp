// ./bench hand-film FOLDER [MINUTES]: shows a drawn hand and a filmed one to the camera of a whole Orvane, and prints the
// pointer events that another program on the same desktop got. Saves pictures of the screen in FOLDER. With MINUTES, a
// hand then only moves for that long, and every click is counted.
#include "desktop/RealDesktop.h"
#include "hands/DrawnHand.h"
#include "hands/FilmedHand.h"
#include "phantom/PhantomEngine.h"
#include "platform/MemorySecrets.h"
#include "platform/ScreenPictures.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/XServer.h"
#include "platform/recorded/RecordedCameras.h"
#include "support/Await.h"
#include "ui/QmlModule.h"
#include "ui/phantom/PhantomOverlayWindow.h"
#include "ui/phantom/PhantomSelectionWindow.h"

#include <QApplication>
#include <QDir>
#include <QQmlEngine>

#include <cmath>
#include <cstdio>
#include <ctime>

using namespace orvane;

namespace {

// Another program's window, as large as the screen.
class Witness {
public:
    // The window's id comes from the connection of m_server, so the server has to be connected
    // before this runs.
    Witness() : m_window(xcb_generate_id(m_server.connection())) {
        // X reads these values in the order of their mask bits, lowest first: the back pixel, then
        // the event mask. Swapped, the colour would be taken as the choice of events.
        uint32_t values[] = {0x3a4656, XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE
                                           | XCB_EVENT_MASK_POINTER_MOTION};
        xcb_create_window(m_server.connection(), XCB_COPY_FROM_PARENT, m_window, m_server.root(), 0, 0, 1280,
                          800, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          XCB_CW_BACK_PIXEL | XCB_CW_EVENT_MASK, values);
        xcb_map_window(m_server.connection(), m_window);
        // xcb only queues requests. Without the flush the window might not be on the screen when
        // the first pointer events are sent.
        xcb_flush(m_server.connection());
    }
    // Call this regularly: the desktop keeps only so many events for a program.
    void look() {
        // Returns null once nothing waits, so this takes what has arrived and does not block. Each
        // event belongs to the caller and is freed below.
        while (auto* event = xcb_poll_for_event(m_server.connection())) {
            // The top bit only marks events that a program sent with SendEvent. Without the mask
            // such a press would match no type and go uncounted.
            auto type = event->response_type & 0x7f;
            m_presses += type == XCB_BUTTON_PRESS;
            m_releases += type == XCB_BUTTON_RELEASE;
            if (type == XCB_MOTION_NOTIFY) {
                // The state holds the buttons that were down just before the event, so a motion
                // with the left button held counts as a drag and not as a move.
                auto* motion = reinterpret_cast<xcb_motion_notify_event_t*>(event);
                (motion->state & XCB_BUTTON_MASK_1 ? m_drags : m_moves)++;
            }
            std::free(event);
        }
    }
    // Since the last call: "312 moves, 1 presses, 1 releases, 48 drags".
    QString seen() {
        // Takes what still waits in the queue first, so that it counts for the act that has just
        // ended and not for the next one.
        look();
        return QString("%1 moves, %2 presses, %3 releases, %4 drags")
            .arg(std::exchange(m_moves, 0))
            .arg(std::exchange(m_presses, 0))
            .arg(std::exchange(m_releases, 0))
            .arg(std::exchange(m_drags, 0));
    }

private:
    // Must stay above m_window, because members are built in the order of their declaration.
    XServer m_server;
    xcb_window_t m_window;
    int m_moves = 0, m_presses = 0, m_releases = 0, m_drags = 0;
};

// Members are built from those above them, so their order is part of the wiring. They are
// destroyed the other way round: the two windows go before the QML engine and the phantom engine
// that they were given.
struct Stage {
    SystemClock clock;
    MemorySecrets secrets;
    LinuxPlatform linux_{clock, secrets};
    Platform computer = linux_.ports();
    RecordedCameras cameras;
    Settings settings;
    OrvanePaths paths = OrvanePaths::below(QDir::tempPath() + "/orvane-hand-film");
    // The cameras are the recorded ones, but displays, input and permissions are those of the
    // Linux platform. That is why another program on the desktop can see what the engine does.
    PhantomEngine engine{{.cameras = cameras,
                          .handPose = computer.handPose,
                          .displays = computer.displays,
                          .input = computer.input,
                          .permissions = computer.permissions,
                          .clock = clock,
                          .settings = settings,
                          .paths = paths}};
    QQmlEngine qml;
    std::unique_ptr<PhantomOverlayWindow> overlay;
    std::unique_ptr<PhantomSelectionWindow> outline;
    int confirmed = 0, committed = 0;

    Stage() {
        QmlModule::add(qml);
        overlay = std::make_unique<PhantomOverlayWindow>(qml, computer.displays, engine);
        outline = std::make_unique<PhantomSelectionWindow>(qml, computer.displays);
        // The callbacks are in place before the engine is activated, so no early event is lost.
        // They capture this, so a Stage has to stay where it was built.
        engine.onConfirm = [this] { ++confirmed; };
        engine.onSelectionChanged = [this](const PhantomSelection& selection) { outline->show(selection); };
        engine.onSelectionCommitted = [this](const PhantomSelection&) { ++committed; };
        engine.activate(PhantomEngine::Mode::fullControl);
        runUntil([&] { return engine.isActive.get(); });
        overlay->show();
    }

    // Shows the pictures at a camera's pace, and from another thread, like a camera.
    void play(const std::function<QImage(int)>& picture, int count, double pace = 1) {
        // Each picture is due at a time counted from the start, not from the picture before, so
        // delays do not add up. At pace 1, picture 30 is due after 999 ms; at pace 2, after 1998
        // ms. A late picture is shown at once.
        auto start = clock.steady();
        for (int i = 0; i < count; ++i) {
            auto due = start + std::chrono::duration_cast<Duration>(i * 33.3ms * pace);
            runUntil([&] { return clock.steady() >= due; });
            auto image = picture(i);
            // The thread is joined at once, so the image outlives its use and pictures never
            // overlap. This thread handles no events meanwhile, so showing a picture must not wait
            // for it.
            std::thread camera([&] { cameras.show(image); });
            camera.join();
        }
        settle();
    }
};

// The program's processor time for a second of a moving hand, as a part of one core.
double load(Stage& stage, const std::vector<QImage>& film) {
    // This clock adds up the time of all threads of the process, so work that is handed to other
    // threads counts too, while waiting does not.
    auto spent = [] {
        timespec time{};
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    };
    constexpr int frames = 150;
    double before = spent();
    for (int i = 0; i < frames; ++i) {
        std::thread camera([&] { stage.cameras.show(film[size_t(i) % film.size()]); });
        camera.join();
        // Gives even a busy machine time to draw each picture.
        runUntil([&, until = stage.clock.steady() + 25ms] { return stage.clock.steady() >= until; });
    }
    // The mean of one picture, times 30 pictures a second. If 150 frames took 1.5 s of processor
    // time, one took 0.01 s, and the result is 0.3 of a core.
    return (spent() - before) / frames * 30;
}

// Compares the load with and without the overlay, because finding the hand and making the pictures do not count.
void weighOverlay(Stage& stage, const DrawnHand& artist) {
    // The pictures are drawn before the measurement, so the artist's work is not in it.
    std::vector<QImage> film;
    for (int i = 0; i < 30; ++i) {
        // Thirty pictures make one full round, so the step from the last back to the first is as
        // small as the others and the hand never jumps.
        double turn = i * 2 * M_PI / 30;
        QPointF place(0.5 + 0.08 * std::sin(turn), 0.5 + 0.05 * std::cos(turn));
        film.push_back(artist.draw(HandShape::open(), {place}).picture);
    }
    // This run's result is dropped. It takes the one-time costs of the start, which would
    // otherwise be charged to the overlay, as that is measured first.
    load(stage, film);
    double with = load(stage, film);
    stage.overlay->hide();
    double without = load(stage, film);
    stage.overlay->show();
    std::printf("The overlay of a moving hand takes %.1f %% of one core; its goal is less than 10.\n",
                100 * (with - without));
}

} // namespace

int main(int argc, char** argv) {
    QString folder = argc > 1 ? QString::fromLocal8Bit(argv[1]) : "hand-film";
    QDir().mkpath(folder);
    RealDesktop desktop;
    // Qt reads this variable when the application object is built, so it has to be set before
    // that.
    qputenv("QT_QPA_PLATFORM", "xcb");
    QApplication application(argc, argv);
    // X puts a new window on top of its siblings. Built after the stage, this one would cover the
    // stage's windows, as it fills the screen.
    Witness witness;
    Stage stage;
    const DrawnHand artist;
    weighOverlay(stage, artist);

    auto picture = [&](const QString& name) {
        // Leaves 100 ms for the last changes to reach the screen before the picture is taken.
        runUntil([&, until = stage.clock.steady() + 100ms] { return stage.clock.steady() >= until; });
        auto png = await(stage.computer.screenPictures.wholeScreen());
        QImage::fromData(png).save(folder + "/" + name + ".png");
    };
    struct Act {
        const char* name;
        HandShape shape;
        QPointF from, to;
        int frames;
    };
    // Each act starts where the one before ended, so the hand changes its shape but does not jump.
    // All run on the same engine, which carries its state from act to act, so their order matters.
    for (const auto& act : std::vector<Act>{
             {"open hand moves", HandShape::open(), {0.4, 0.45}, {0.55, 0.6}, 60},
             {"finger clicks", HandShape::one(), {0.55, 0.6}, {0.55, 0.6}, 20},
             {"open hand rests", HandShape::open(), {0.55, 0.6}, {0.55, 0.6}, 20},
             {"fist drags", HandShape::fist(), {0.55, 0.6}, {0.45, 0.5}, 60},
             {"open hand lets go", HandShape::open(), {0.45, 0.5}, {0.4, 0.6}, 20},
             {"two fingers frame", HandShape::two(), {0.4, 0.6}, {0.55, 0.45}, 60},
             {"thumb takes the region", HandShape::thumbsUp(), {0.55, 0.45}, {0.55, 0.45}, 45},
             {"open hand again", HandShape::open(), {0.55, 0.45}, {0.5, 0.5}, 20},
             {"thumb confirms", HandShape::thumbsUp(), {0.5, 0.5}, {0.5, 0.5}, 45},
         }) {
        stage.play(
            [&](int i) {
                // The last picture stops one step short of the goal, where the next act begins. In
                // the first act x grows by 0.0025 a picture and reaches 0.5475 at picture 59; the
                // next act starts at 0.55.
                auto at = act.from + (act.to - act.from) * i / act.frames;
                return artist.draw(act.shape, {at}).picture;
            },
            act.frames);
        runUntil([&, until = stage.clock.steady() + 100ms] { return stage.clock.steady() >= until; });
        // The witness's numbers are those of this act alone, because seen() sets them back to
        // zero. Regions and confirmations are totals since the start.
        std::printf("drawn hand, %-24s %s; regions %d, confirmed %d\n", act.name, qPrintable(witness.seen()),
                    stage.committed, stage.confirmed);
        picture(QString(act.name).replace(' ', '-'));
    }
    auto film = FilmedHand::film();
    // Shows each filmed picture three times, so it stays for about 100 ms: i of 0 to 2 gives
    // picture 0, 3 to 5 gives picture 1.
    stage.play([&](int i) { return film[size_t(i / 3)]; }, int(film.size()) * 3);
    std::printf("real hand on film: %s; regions %d, confirmed %d\n", qPrintable(witness.seen()),
                stage.committed, stage.confirmed);
    picture("film");
    std::printf("%s\n", qPrintable(stage.engine.telemetry().summary()));

    if (argc > 2) {
        // Minutes become pictures at 30 a second: "2" gives 3600. Text that is no number gives 0,
        // and then no picture is shown.
        int frames = int(std::atof(argv[2]) * 60 * 30);
        auto start = stage.clock.steady();
        stage.overlay->hide();
        // The hand moves everywhere, near and far, slightly turned and bent.
        stage.play(
            [&](int i) {
                // seen() is called only after the whole run, so the queue is emptied here, once
                // for each picture.
                witness.look();
                double time = i / 30.0;
                HandShape shape = HandShape::open();
                // Each finger is a radian ahead of the one before, so they bend at different
                // times, between 0 and 0.18 and never backwards.
                for (size_t finger = 0; finger < 5; ++finger)
                    shape.bends[finger] = 0.09 + 0.09 * std::sin(time * 1.3 + double(finger));
                shape.turn = 14 * std::sin(time * 0.7);
                shape.yaw = 22 * std::sin(time * 0.45);
                shape.pitch = 12 * std::sin(time * 0.6);
                // The sines run at different rates, so the hand does not simply repeat one path.
                // Its place stays within 0.26 to 0.74 across and 0.3 to 0.7 down, and the last
                // value within 65 to 115.
                return artist
                    .draw(shape, {{0.5 + 0.24 * std::sin(time * 0.9), 0.5 + 0.2 * std::sin(time * 1.37)},
                                  90 + 25 * std::sin(time * 0.31)})
                    .picture;
            },
            frames);
        std::printf("%.1f minutes of a hand that only moves, in %.0f s: %s\n", frames / 1800.0,
                    seconds(stage.clock.steady() - start), qPrintable(witness.seen()));
    }
    return 0;
}
