#include "platform/linux/wayland/KWinWindows.h"

#include "base/Files.h"
#include "base/JsonValue.h"
#include "platform/linux/Bus.h"

#include <QCoreApplication>
#include <QDBusMessage>
#include <QStandardPaths>

namespace orvane {

static const Bus::Object scripting{"org.kde.KWin", "/Scripting", "org.kde.kwin.Scripting"};
static constexpr auto objectPath = "/com/orvane/os/Windows";

// Many names differ in KDE 5. There a window's buffer includes the shadows that some apps draw themselves, and its frame the
// title bar that the window manager draws.
static const QString helpers = R"(
const all = () => workspace.stackingOrder ?? workspace.clientList().sort((a, b) => a.stackingOrder - b.stackingOrder);
const front = () => workspace.activeWindow ?? workspace.activeClient;
const isHere = window => window.onAllDesktops || (window.desktops ? window.desktops.includes(workspace.currentDesktop)
                                                                  : window.desktop === workspace.currentDesktop);
function inside(window) {
    if (window.clientGeometry) return window.clientGeometry;
    const frame = window.frameGeometry, buffer = window.bufferGeometry;
    const x = Math.max(frame.x, buffer.x), y = Math.max(frame.y, buffer.y);
    return {x, y, width: Math.min(frame.x + frame.width, buffer.x + buffer.width) - x,
            height: Math.min(frame.y + frame.height, buffer.y + buffer.height) - y};
}
)";

static const QString watch = helpers + R"(
let gone = null;
function tell() {
    if (all().some(window => window.move || window.resize)) return;
    const front_ = front();
    const windows = all().filter(window => window !== gone && !window.deleted).map(window => {
        const place = inside(window);
        return {
            name: String(window.internalId), pid: window.pid, title: window.caption, app: String(window.desktopFileName),
            x: Math.round(place.x), y: Math.round(place.y),
            width: Math.round(place.width), height: Math.round(place.height),
            minimised: window.minimized, dialog: window.dialog, normal: window.normalWindow,
            active: window === front_, here: isHere(window),
        };
    });
    callDBus("%1", "%2", "com.orvane.os.Windows", "tell", JSON.stringify({width: workspace.virtualScreenSize.width, windows}));
}
function follow(window) {
    for (const change of ["frameGeometryChanged", "captionChanged", "minimizedChanged", "interactiveMoveResizeFinished",
                          "clientFinishUserMovedResized"])
        if (window[change]) window[change].connect(tell);
}
all().forEach(follow);
(workspace.windowAdded ?? workspace.clientAdded).connect(window => { follow(window); tell(); });
// It is on the list until everybody has heard of it.
(workspace.windowRemoved ?? workspace.clientRemoved).connect(window => { gone = window; tell(); });
(workspace.windowActivated ?? workspace.clientActivated).connect(tell);
workspace.currentDesktopChanged.connect(tell);
workspace.virtualScreenSizeChanged.connect(tell);
tell();
)";

KWinWindows::KWinWindows() {
    auto bus = QDBusConnection::sessionBus();
    bus.registerObject(objectPath, this, QDBusConnection::ExportScriptableSlots);
    // Repeats until the first answer, since a busy KDE may miss the script.
    auto begin = [this, script = watch.arg(bus.baseService(), objectPath)] {
        forget(m_watching);
        m_watching = newName();
        spawn(run(m_watching, script), "Asking KDE for its windows");
    };
    connect(&m_untilTold, &QTimer::timeout, this, begin);
    m_untilTold.start(std::chrono::seconds(5));
    begin();
}

KWinWindows::~KWinWindows() {
    QDBusConnection::sessionBus().unregisterObject(objectPath);
    forget(m_watching);
}

// KDE unloads a script only a while after the request, and until then refuses another of the same name. The next Orvane may
// also start before this one has ended.
QString KWinWindows::newName() {
    static int count = 0;
    return QString("orvane-%1-%2").arg(QCoreApplication::applicationPid()).arg(++count);
}

void KWinWindows::forget(const QString& name) {
    auto end = QDBusMessage::createMethodCall(scripting.service, scripting.path, scripting.interface,
                                              "unloadScript");
    end.setArguments({name});
    QDBusConnection::sessionBus().send(end);
}

Task<> KWinWindows::run(QString name, QString script) {
    auto bus = QDBusConnection::sessionBus();
    auto file = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/" + name + ".js";
    Files::write(file, script.toUtf8());
    // KDE reads the file after its answer.
    QTimer::singleShot(std::chrono::seconds(5), QCoreApplication::instance(),
                       [file] { Files::remove(file); });
    QVariantList fresh{file, name};
    co_await Bus::call(bus, scripting, "loadScript", fresh);
    co_await Bus::call(bus, scripting, "start", {});
}

void KWinWindows::tell(const QString& json) {
    auto told = JsonValue::parse(json.toUtf8());
    auto* list = told ? (*told)["windows"].array() : nullptr;
    if (!list) return;
    m_untilTold.stop();
    // On high-density screens, the X server counts pixels, and KDE larger units.
    double scale = m_server.size().width() / std::max((*told)["width"].doubleValue().value_or(0), 1.0);
    if (scale <= 0) scale = 1;
    Known known;
    for (const auto& one : *list) {
        auto number = [&](const char* key) { return int(one[key].intValue().value_or(0)); };
        auto text = [&](const char* key) { return one[key].stringValue().value_or(""); };
        auto is = [&](const char* key) { return one[key].boolValue().value_or(false); };
        QRectF place(number("x"), number("y"), number("width"), number("height"));
        XWindow window{.pid = number("pid"),
                       .title = text("title"),
                       .windowClass = text("app"),
                       .kind = is("normal")   ? XWindow::Kind::normal
                               : is("dialog") ? XWindow::Kind::dialog
                                              : XWindow::Kind::panel,
                       .pixels = QRectF(place.topLeft() * scale, place.size() * scale).toRect(),
                       .onScreen = is("here") && !is("minimised"),
                       .minimised = is("minimised"),
                       .pixelsPerUnit = scale};
        if (is("active")) known.active = text("name");
        known.windows.emplace_back(text("name"), std::move(window));
    }
    // KDE lists the lowest window first.
    std::ranges::reverse(known.windows);
    set(std::move(known));
}

void KWinWindows::request(const QString& what, xcb_window_t window) {
    QString act = what == "_NET_ACTIVE_WINDOW"
                      ? "window.minimized = false; if (workspace.activeWindow !== undefined) "
                        "workspace.activeWindow = window; else workspace.activeClient = window;"
                  : what == "_NET_CLOSE_WINDOW" ? "window.closeWindow();"
                                                : "window.minimized = true;";
    auto script =
        helpers
        + QString("const window = all().find(one => String(one.internalId) === \"%1\"); if (window) { %2 }")
              .arg(nameOf(window), act);
    auto name = newName();
    spawn(run(name, script), "Asking KDE for a window");
    QTimer::singleShot(std::chrono::seconds(5), this, [name] { forget(name); });
}

} // namespace orvane
