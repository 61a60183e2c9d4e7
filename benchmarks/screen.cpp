// Measures reading a window of 4,000 elements, beside the same questions with their answers ignored, and writing its text
// for a model. The window belongs to another process of this program, on a desktop of its own.
#include "base/Worker.h"
#include "desktop/RealDesktop.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/AtSpi.h"
#include "platform/linux/LinuxPlatform.h"
#include "screen/ScreenSnapshot.h"
#include "support/Await.h"
#include "support/Comparison.h"

#include <QApplication>
#include <QDBusMessage>
#include <QPushButton>

#include <deque>
#include <iostream>

using namespace orvane;

// Runs in the child process. The 4,000 buttons fill 80 columns and 50 rows: number 3,999 lies at x
// 790 and y 588 and ends at 799 and 599, just inside the window of 800 by 600.
static int showWindow(int argc, char** argv) {
    QApplication application(argc, argv);
    QWidget window;
    window.resize(800, 600);
    for (int i = 0; i < 4000; ++i) {
        auto* button = new QPushButton("Button " + QString::number(i), &window);
        button->setGeometry(i % 80 * 10, i / 80 * 12, 9, 11);
    }
    window.show();
    return QApplication::exec();
}

// Keeps a hundred calls under way, of all kinds that a button gets.
static void askBare(const QDBusConnection& bus, const std::vector<ElementHandle>& elements) {
    std::deque<QDBusPendingCall> underWay;
    auto ask = [&](const ElementHandle& element, const QString& interface, const QString& method,
                   const QVariantList& arguments) {
        // At the limit it waits for the oldest call, even if later ones have been answered
        // already.
        if (underWay.size() == 100) {
            underWay.front().waitForFinished();
            underWay.pop_front();
        }
        auto question = QDBusMessage::createMethodCall(element.app, element.id, interface, method);
        question.setArguments(arguments);
        underWay.push_back(bus.asyncCall(question));
    };
    const QString properties = "org.freedesktop.DBus.Properties";
    for (const auto& element : elements) {
        // With the properties and the extents below, each element gets six calls, about 24,000 for
        // the window.
        for (QString method : {"GetRole", "GetState", "GetChildren"})
            ask(element, AtSpi::accessible, method, {});
        for (QString name : {"Name", "Description"})
            ask(element, properties, "Get", {AtSpi::accessible, name});
        // Unsigned, because D-Bus calls are typed and this argument has the signature "u"; a plain
        // 0 would go out as "i".
        ask(element, AtSpi::component, "GetExtents", {0u});
    }
    // Up to a hundred calls are still open here. Without this wait their answers would be missing
    // from the time.
    while (!underWay.empty()) {
        underWay.front().waitForFinished();
        underWay.pop_front();
    }
}

int main(int argc, char** argv) {
    // Before anything else, so that the child does not set up a desktop and start a child of its
    // own.
    if (argc > 1 && argv[1] == std::string("--window")) return showWindow(argc, argv);
    // Made before QGuiApplication, which connects to its display when constructed.
    RealDesktop desktop;
    QGuiApplication application(argc, argv);
    SystemClock clock;
    MemorySecrets secrets;
    LinuxPlatform linux_(clock, secrets);
    auto computer = linux_.ports();
    computer.accessibility.switchOn();
    // Qt describes its windows only if accessibility was on before its start.
    settle();
    auto& app = desktop.start(QCoreApplication::applicationFilePath(), {"--window"});

    std::vector<ElementHandle> windows;
    // The child needs time to start, so the windows are asked for again until there is one. After
    // this, windows.front() is valid.
    if (!runUntil([&] {
            windows = await(computer.accessibility.windows(int(app.processId())));
            return !windows.empty();
        })) {
        std::cerr << "The window did not appear.\n";
        return 1;
    }
    ElementTree tree;
    // Above the 4,000 buttons and their window, so that the limit does not cut the tree.
    ElementTree::Limits limits{.elements = 5000};
    // Leaves its result in tree. The first call, outside the measurement, gives the handles that
    // the bare side asks about; the snapshot below uses the tree of the last round.
    auto read = [&] { tree = await(computer.accessibility.tree(windows.front(), limits, {})); };
    read();
    std::vector<ElementHandle> elements;
    for (const auto& element : tree.elements) elements.push_back(element.handle);

    // Accessibility has a bus of its own; the session bus only tells its address.
    auto address = QDBusConnection::sessionBus().call(
        QDBusMessage::createMethodCall("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress"));
    auto bus = QDBusConnection::connectToBus(address.arguments().value(0).toString(), "bare");
    // On a thread of its own, like our calls.
    Worker worker("bare");
    Comparison bench("The window of another app, " + QString::number(elements.size()) + " elements");
    bench.row(
        "read", read, [&] { await(worker.run([&] { askBare(bus, elements); })); },
        {.atMost = 2s, .ratioAtMost = 1.3}, 7);

    ScreenSnapshot look("App", "app", tree, computer.accessibility);
    // Adding up the lengths gives both sides a result that is used, and the check at the end shows
    // that text was written.
    qsizetype length = 0;
    bench.row(
        "its text for the model", [&] { length += look.rendered().size(); },
        [&] {
            QString all;
            for (const auto& element : look.elements) all += element.title + "\n";
            length += all.size();
        },
        {.atMost = 10ms});
    // A tree with fewer than the 4,000 buttons and their window would be read faster and look like
    // a good figure, so it counts as a failure whatever the times were.
    return length > 0 && elements.size() > 4000 ? bench.exitCode() : 1;
}
