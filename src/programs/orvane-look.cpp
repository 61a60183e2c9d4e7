// Shows a window as a model reads it: the one in which the person worked last, or that of the app on the command line. With
// --all also the parts that need scrolling.
//
//     orvane-look Firefox
#include "base/NotificationCenter.h"
#include "foundation/OrvaneLog.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "screen/AppFinder.h"
#include "screen/ScreenSession.h"

#include <QGuiApplication>

#include <cstdio>

namespace orvane {

static Task<int> look(Clock& clock, Platform computer, QStringList arguments) {
    FocusMemory focus(computer.apps);
    NotificationCenter notifications;
    ScreenSession screen(computer, clock, focus, notifications);
    auto scope = RequestScope::background(clock);
    bool all = arguments.removeAll("--all") > 0;
    if (!arguments.isEmpty()) {
        auto app = AppFinder::running(computer.apps, arguments.join(' '));
        if (!app) {
            std::fprintf(stderr, "No such app is running.\n");
            co_return 1;
        }
        screen.beginTask(app, scope);
    }
    try {
        auto started = clock.steady();
        auto seen = co_await screen.look(scope, ScreenSession::WebContent::awaited);
        auto read = clock.steady();
        auto text = all ? seen->rendered(1'000'000, ScreenSnapshot::Part::all) : seen->rendered();
        std::printf("%s\n", qPrintable(text));
        std::fprintf(stderr, "%zu elements in %.0f ms, text in %.1f ms\n", seen->elements.size(),
                     1000 * seconds(read - started), 1000 * seconds(clock.steady() - read));
        co_return 0;
    } catch (const Error& error) {
        std::fprintf(stderr, "%s\n", qPrintable(error.description));
    }
    co_return 1;
}

static Task<> run(Clock& clock, Platform computer) {
    auto arguments = QCoreApplication::arguments().sliced(1);
    int status = co_await look(clock, computer, arguments);
    QCoreApplication::exit(status);
}

} // namespace orvane

int main(int count, char** arguments) {
    using namespace orvane;
    LinuxPlatform::doWithoutDisplay();
    QGuiApplication application(count, arguments);
    OrvaneLog::leaveTerminalToProgram();
    SystemClock clock;
    MemorySecrets secrets;
    LinuxPlatform computer(clock, secrets);
    QMetaObject::invokeMethod(
        &application, [&] { spawn(run(clock, computer.ports()), "Looking"); }, Qt::QueuedConnection);
    return QGuiApplication::exec();
}
