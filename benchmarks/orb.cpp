// Measures the orb's processor time on its own desktop: while Orvane thinks, while the orb only moves, and at rest. The
// references are a still picture that is drawn as often, and a process without the orb.
#include "desktop/RealDesktop.h"
#include "platform/linux/LinuxDisplays.h"
#include "support/Comparison.h"
#include "ui/QmlModule.h"
#include "ui/orb/OrbController.h"
#include "ui/orb/OrbRenderer.h"
#include "ui/theme/Picture.h"

#include <QApplication>
#include <QEventLoop>
#include <QPainter>
#include <QQmlEngine>
#include <QTimer>

#include <ctime>

using namespace orvane;

// The processor time that this process takes per second while it only handles events.
static Duration costOfASecond() {
    // The clock covers all threads of the process, so drawing on a render thread counts as well.
    auto used = [] {
        timespec time{};
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return std::chrono::seconds(time.tv_sec) + Duration(time.tv_nsec);
    };
    constexpr int seconds = 4;
    QEventLoop loop;
    QTimer::singleShot(seconds * 1s, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    auto before = used();
    loop.exec();
    // The mean over four seconds evens out single bursts: 200 ms used in that time gives 50 ms.
    // Each call therefore also takes four seconds of real time.
    return (used() - before) / seconds;
}

static Duration costOfStillPicture(int framesPerSecond) {
    QQuickWindow window;
    window.setColor(Qt::transparent);
    window.resize(124, 124);
    OrbRenderer orb;
    // Declared after the window, so that it is destroyed before the item it lies in.
    Picture picture(window.contentItem());
    picture.setSize({122, 122});
    // The orb is drawn just once here. After that only showing the picture again costs time, which
    // is what the orb is compared with.
    picture.setImage(orb.draw(122));
    QTimer timer;
    timer.setTimerType(Qt::PreciseTimer);
    QObject::connect(&timer, &QTimer::timeout, &picture, [&] { picture.update(); });
    // Whole milliseconds: 60 pictures a second become one every 16 ms, which is slightly more than
    // 60, and 30 become one every 33 ms.
    timer.start(1000 / framesPerSecond);
    window.show();
    return costOfASecond();
}

static void drawPictures(Comparison& bench) {
    for (int side : {122, 244}) {
        OrbRenderer orb;
        QImage plain(side, side, QImage::Format_ARGB32_Premultiplied);
        auto drawPlain = [&] {
            plain.fill(Qt::transparent);
            QPainter painter(&plain);
            painter.setRenderHint(QPainter::Antialiasing);
            QRadialGradient gradient(side / 2.0, side / 2.0, side / 2.0);
            gradient.setColorAt(0, Qt::cyan);
            gradient.setColorAt(1, Qt::darkBlue);
            painter.setBrush(gradient);
            painter.drawEllipse(plain.rect());
        };
        auto draw = [&] {
            // Moves the orb on by a sixtieth of a second each time, so that successive pictures
            // differ as they do in motion.
            orb.advance(1 / 60.0, {.isThinking = true});
            orb.draw(side);
        };
        bench.row(QString("one picture of %1 pixels (a plain disc)").arg(side), draw, drawPlain,
                  {.atMost = 1ms});
    }
}

int main(int argc, char** argv) {
    RealDesktop desktop;
    qputenv("QT_QPA_PLATFORM", "xcb");
    QApplication application(argc, argv);
    Comparison bench("The orb: what it takes of one processor");
    drawPictures(bench);

    QQmlEngine engine;
    QmlModule::add(engine);
    SystemClock clock;
    XEvents events;
    LinuxDisplays displays(events.server, events);
    Settings settings;
    // Dropped, so that what the start still has to do is not counted in the value without the orb.
    costOfASecond();
    // Has to be taken before the orb exists, as it is the reference for the orb at rest.
    auto without = costOfASecond();
    auto stillAt60 = costOfStillPicture(60), stillAt30 = costOfStillPicture(30);

    // Set before the controller is built, so that it finds this mode from its start.
    settings.set("orvane.orb.mode", "always");
    OrbController orb({.engine = engine, .displays = displays, .clock = clock, .settings = settings});
    orb.model().setThinking(true);
    bench.row("a second of thinking", costOfASecond(), stillAt60, {.atMost = 100ms});
    orb.model().setThinking(false);
    // Leaves four seconds for the change from thinking to calm, which belongs to neither row.
    costOfASecond();
    bench.row("a second of calm", costOfASecond(), stillAt30, {.atMost = 50ms});
    // Another 24 seconds in which nothing happens, so that the orb can come to rest.
    for (int i = 0; i < 6; ++i) costOfASecond();
    // The limit is a difference and not a ratio, because the reference is close to nothing. 100 µs
    // a second is 0.01 % of a core, too little for an orb that keeps drawing.
    bench.row("a second at rest", costOfASecond(), without, {.moreAtMost = 100us});
    return bench.exitCode();
}
