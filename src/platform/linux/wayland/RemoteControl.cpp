#include "platform/linux/wayland/RemoteControl.h"

#include "platform/linux/wayland/Session.h"

#include <QDBusArgument>
#include <QPointer>

#include <algorithm>

#include <linux/input-event-codes.h>

namespace orvane {

static const QString portalName = "RemoteDesktop";
static const Secrets::Item consent{"portal", "remote-control"};
static constexpr Duration longestIdle = 60s;

static QByteArray keptWord(FileSecrets& kept) {
    try {
        return kept.read(consent).value_or(QByteArray());
    } catch (const Error&) {
        return {};
    }
}

RemoteControl::RemoteControl(Portal& portal, Clock& clock, const QString& folder)
    : m_portal(portal), m_clock(clock), m_kept(folder), m_word(keptWord(m_kept)) {
    // The person can end the session from the desktop's own panel.
    connect(&portal, &Portal::closed, this, &RemoteControl::forget);
}

// ---- Permission

bool RemoteControl::isAllowed() const {
    std::lock_guard lock(m_mutex);
    return !m_session.isEmpty() || !m_word.isEmpty();
}

Task<bool> RemoteControl::start() {
    if (isOpen()) {
        std::lock_guard lock(m_mutex);
        m_lastUse = m_clock.steady();
        co_return true;
    }
    Completion<bool> answer;
    m_waiting.push_back(answer);
    if (m_waiting.size() > 1) co_return co_await outcome(answer);
    QPointer<RemoteControl> self(this);
    bool isOpen = co_await open();
    if (!self) co_return false;
    for (const auto& one : std::exchange(m_waiting, {})) one.finish(isOpen);
    co_return isOpen;
}

// GNOME adds a list of screens to its question, and never answers when the person chooses none. So this asks for no screens
// where a socket takes pointer positions too.
static Task<bool> hasSocket(Portal& portal) {
    if (Session::desktop() != Session::Desktop::gnome) co_return false;
    constexpr uint first = 2;
    auto version = co_await portal.version(portalName);
    co_return version >= first;
}

Task<std::unique_ptr<EmulatedInput>> RemoteControl::openSocket(QString session) {
    QPointer<RemoteControl> self(this);
    auto socket = co_await m_portal.openSocket(portalName, "ConnectToEIS", session);
    auto emulated = std::make_unique<EmulatedInput>(std::move(socket));
    for (int test = 0; test < 200 && self && !emulated->isReady(); ++test) co_await m_clock.sleep(10ms);
    if (!emulated->isReady()) throw Error("The desktop lends no keyboard and pointer.");
    co_return emulated;
}

Task<bool> RemoteControl::open() {
    QPointer<RemoteControl> self(this);
    bool hasSocket = co_await orvane::hasSocket(m_portal);
    if (!self) co_return false;
    // Not every desktop can share its screens, which give the pointer its positions. And some questions have a separate
    // switch for the keys: a person who overlooks it is asked once more.
    bool sharesScreens = m_canShareScreens && !hasSocket;
    for (int question = 0; question < 2; ++question) {
        QString session;
        Portal::Answer answer;
        std::unique_ptr<EmulatedInput> emulated;
        bool couldAsk = false;
        constexpr uint keyboard = 1;
        auto hasKeys = [&answer] { return answer && answer->value("devices").toUInt() & keyboard; };
        try {
            session = co_await m_portal.begin(portalName);
            if (self && !session.isEmpty()) answer = co_await ask(session, sharesScreens);
            if (self && hasSocket && hasKeys()) emulated = co_await openSocket(session);
            couldAsk = true;
        } catch (const Error&) {
            // The next attempt may succeed.
        }
        if (!self) co_return false;
        if (couldAsk && hasKeys()) {
            if (!hasSocket) m_canShareScreens = sharesScreens;
            begin(session, *answer, std::move(emulated));
            co_return true;
        }
        // There is no portal, or none at this moment: nobody has refused.
        if (session.isEmpty()) co_return false;
        m_portal.end(session);
        if (couldAsk) forgetWord();
        if (couldAsk && !answer) co_return false;
        // Repeating the same question would only bother the person.
        if (!couldAsk && !sharesScreens && m_word.isEmpty()) co_return false;
        if (!couldAsk) sharesScreens = false;
    }
    co_return false;
}

void RemoteControl::forgetWord() {
    m_word.clear();
    try {
        m_kept.remove(consent);
    } catch (const Error&) {
        // Harmless: the desktop no longer accepts this token.
    }
}

Task<Portal::Answer> RemoteControl::ask(QString session, bool sharesScreens) {
    QPointer<RemoteControl> self(this);
    constexpr uint keyboard = 1, pointer = 2, untilTakenBack = 2, monitors = 1;
    QVariantList which{Portal::session(session)}, start{Portal::session(session), ""};
    QVariantMap devices{{"types", keyboard | pointer}, {"persist_mode", untilTakenBack}};
    if (!m_word.isEmpty()) devices["restore_token"] = QString::fromUtf8(m_word);
    auto answer = co_await m_portal.request(portalName, "SelectDevices", which, devices);
    // Only for the pointer's positions: nobody looks at the picture.
    QVariantMap screens{{"types", monitors}, {"multiple", true}};
    if (self && answer && sharesScreens)
        answer = co_await m_portal.request("ScreenCast", "SelectSources", which, screens);
    if (self && answer) answer = co_await m_portal.request(portalName, "Start", start);
    co_return answer;
}

void RemoteControl::begin(const QString& session, const QVariantMap& answer,
                          std::unique_ptr<EmulatedInput> emulated) {
    // Each token is valid once.
    m_word = answer.value("restore_token").toString().toUtf8();
    try {
        m_kept.write(consent, m_word);
    } catch (const Error&) {
        // The person will be asked once more.
    }
    std::lock_guard lock(m_mutex);
    m_session = session;
    m_screens = RemoteControl::screens(answer.value("streams"));
    m_emulated = std::move(emulated);
    m_lastUse = m_clock.steady();
    // Without a token the session stays open, since the desktop would ask each time.
    if (!m_word.isEmpty()) m_idle = m_clock.after(longestIdle, [this] { closeWhenIdle(); });
}

static QPoint pair(const QVariant& numbers) {
    int x = 0, y = 0;
    if (numbers.userType() != qMetaTypeId<QDBusArgument>()) return {};
    const auto both = numbers.value<QDBusArgument>();
    both.beginStructure();
    both >> x >> y;
    both.endStructure();
    return {x, y};
}

std::vector<RemoteControl::Screen> RemoteControl::screens(const QVariant& streams) {
    std::vector<Screen> screens;
    if (streams.userType() != qMetaTypeId<QDBusArgument>()) return screens;
    const auto all = streams.value<QDBusArgument>();
    all.beginArray();
    while (!all.atEnd()) {
        Screen screen;
        QVariantMap facts;
        all.beginStructure();
        all >> screen.number >> facts;
        all.endStructure();
        auto size = pair(facts["size"]);
        screen.place = QRectF(pair(facts["position"]), QSizeF(size.x(), size.y()));
        screens.push_back(screen);
    }
    all.endArray();
    return screens;
}

void RemoteControl::closeWhenIdle() {
    QString session;
    {
        std::lock_guard lock(m_mutex);
        auto rest = m_lastUse + longestIdle - m_clock.steady();
        if (m_isHolding) rest = longestIdle;
        if (rest > Duration(0)) {
            m_idle = m_clock.after(rest, [this] { closeWhenIdle(); });
            return;
        }
        session = m_session;
    }
    m_portal.end(session);
    forget(session);
}

void RemoteControl::forget(const QString& session) {
    std::lock_guard lock(m_mutex);
    if (session != m_session) return;
    m_session.clear();
    m_emulated.reset();
    m_isHolding = false;
}

bool RemoteControl::isOpen() {
    std::lock_guard lock(m_mutex);
    if (!m_session.isEmpty()) return true;
    QMetaObject::invokeMethod(
        this,
        [this] {
            // Only with a token: the person gets no question that they did not cause.
            if (!m_word.isEmpty() && m_waiting.empty())
                spawn(openAgain(), "Taking up keys and pointer again");
        },
        Qt::QueuedConnection);
    return false;
}

Task<> RemoteControl::openAgain() { co_await start(); }

// ---- Keys and pointer

void RemoteControl::tell(const QString& method, QVariantList arguments) {
    m_lastUse = m_clock.steady();
    arguments.prepend(QVariantMap());
    arguments.prepend(Portal::session(m_session));
    if (m_session.isEmpty()) return;
    m_worker.post([this, method, arguments] { m_portal.tell(portalName, method, arguments); });
}

Task<> RemoteControl::arrived() {
    return m_worker.run([] {});
}

EmulatedInput* RemoteControl::emulated() {
    m_lastUse = m_clock.steady();
    return m_emulated.get();
}

void RemoteControl::key(quint32 code, bool down) {
    std::lock_guard lock(m_mutex);
    if (auto* input = emulated()) return input->key(code, down);
    tell("NotifyKeyboardKeycode", {int(code), uint(down)});
}

std::optional<int> RemoteControl::layoutOfKeys() const {
    std::lock_guard lock(m_mutex);
    return m_emulated ? std::optional(m_emulated->layout()) : std::nullopt;
}

void RemoteControl::letter(quint32 symbol, bool down) {
    std::lock_guard lock(m_mutex);
    tell("NotifyKeyboardKeysym", {int(symbol), uint(down)});
}

void RemoteControl::button(bool down) {
    std::lock_guard lock(m_mutex);
    m_isHolding = down;
    if (auto* input = emulated()) return input->button(BTN_LEFT, down);
    tell("NotifyPointerButton", {BTN_LEFT, uint(down)});
}

// The X server's units may differ from the desktop's, but by the same factor on all screens.
static double pixelsPerUnit(const std::vector<QRectF>& displays, const std::vector<QRectF>& screens) {
    for (const auto& screen : screens) {
        for (const auto& display : displays) {
            auto scale = display.width() / screen.width();
            QRectF scaled(screen.topLeft() * scale, screen.size() * scale);
            if (scaled.toRect() == display.toRect()) return scale;
        }
    }
    return 1;
}

void RemoteControl::movePointer(QPointF to, const std::vector<QRectF>& displays) {
    std::lock_guard lock(m_mutex);
    if (auto* input = emulated()) return input->movePointer(to / pixelsPerUnit(displays, input->screens()));
    auto goOn = [this](QPointF way) { tell("NotifyPointerMotion", {way.x(), way.y()}); };
    if (m_screens.empty()) {
        QRectF desktop;
        for (const auto& display : displays) desktop |= display;
        // The pointer stops in the last corner, and from there the way is known.
        goOn({100'000, 100'000});
        return goOn(to - desktop.bottomRight() + QPointF(1, 1));
    }
    std::vector<QRectF> places;
    for (const auto& screen : m_screens) places.push_back(screen.place);
    auto at = to / pixelsPerUnit(displays, places);
    auto nearest = [at](const Screen& screen) {
        const auto& place = screen.place;
        return QPointF(std::clamp(at.x(), place.left(), place.right() - 1),
                       std::clamp(at.y(), place.top(), place.bottom() - 1));
    };
    auto distance = [&](const Screen& screen) { return (at - nearest(screen)).manhattanLength(); };
    const auto& screen = *std::ranges::min_element(m_screens, {}, distance);
    auto inside = nearest(screen) - screen.place.topLeft();
    tell("NotifyPointerMotionAbsolute", {screen.number, inside.x(), inside.y()});
    // The target may be on a screen that the person has not shared.
    if (distance(screen) >= 1) goOn(at - nearest(screen));
}

void RemoteControl::turnWheel(int notches) {
    std::lock_guard lock(m_mutex);
    if (auto* input = emulated()) return input->turnWheel(notches);
    constexpr uint vertical = 0;
    // KDE treats each unit as about one pixel.
    static const int size = Session::desktop() == Session::Desktop::kde ? 15 : 1;
    tell("NotifyPointerAxisDiscrete", {vertical, size * notches});
}

} // namespace orvane
