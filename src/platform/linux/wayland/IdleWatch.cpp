#include "platform/linux/wayland/IdleWatch.h"

#include "platform/linux/Bus.h"

#include <QPointer>

#include <cstring>

#include <ext-idle-notify-v1.h>
#include <wayland-client.h>

namespace orvane {

// While watching closely, the next key is noticed within this time.
static constexpr Duration closeLook = 15ms;

// ---- KDE and others

struct IdleWatch::Compositor {
    IdleWatch& owner;
    wl_display* display = wl_display_connect(nullptr);
    wl_registry* registry = nullptr;
    wl_seat* seat = nullptr;
    ext_idle_notifier_v1* notifier = nullptr;
    ext_idle_notification_v1* close = nullptr;
    std::unique_ptr<QSocketNotifier> ready;

    explicit Compositor(IdleWatch& owner) : owner(owner) {
        if (!display) return;
        static const wl_registry_listener globals{.global = found,
                                                  .global_remove = [](void*, wl_registry*, uint32_t) {}};
        registry = wl_display_get_registry(display);
        wl_registry_add_listener(registry, &globals, this);
        wl_display_roundtrip(display);
        if (!seat || !notifier) return;
        static const ext_idle_notification_v1_listener rest{
            .idled = [](void* self, auto*) { static_cast<IdleWatch*>(self)->rests(); },
            .resumed = [](void* self, auto*) { static_cast<IdleWatch*>(self)->returns(); }};
        tellOfRests(shortestRest, rest);
        ready = std::make_unique<QSocketNotifier>(wl_display_get_fd(display), QSocketNotifier::Read);
        QObject::connect(ready.get(), &QSocketNotifier::activated, ready.get(), [this] {
            if (wl_display_dispatch(display) < 0) ready->setEnabled(false);
        });
    }
    ~Compositor() {
        ready.reset();
        if (display) wl_display_disconnect(display);
    }

    ext_idle_notification_v1* tellOfRests(Duration length,
                                          const ext_idle_notification_v1_listener& listener) {
        auto limit = std::chrono::duration_cast<std::chrono::milliseconds>(length);
        auto* notification =
            ext_idle_notifier_v1_get_idle_notification(notifier, uint32_t(limit.count()), seat);
        ext_idle_notification_v1_add_listener(notification, &listener, &owner);
        wl_display_flush(display);
        return notification;
    }
    void lookClosely() {
        static const ext_idle_notification_v1_listener rest{
            .idled =
                [](void* data, auto*) {
                    // The first notification counts from the start of the watch, not from an input.
                    auto& self = *static_cast<IdleWatch*>(data);
                    if (self.sawInput()) self.noteInput(self.m_clock.steady() - closeLook);
                },
            .resumed =
                [](void* data, auto*) {
                    auto& self = *static_cast<IdleWatch*>(data);
                    self.noteInput(self.m_clock.steady());
                }};
        close = tellOfRests(closeLook, rest);
    }
    void lookAway() {
        ext_idle_notification_v1_destroy(std::exchange(close, nullptr));
        wl_display_flush(display);
    }

    static void found(void* data, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
        auto& self = *static_cast<Compositor*>(data);
        if (std::strcmp(interface, wl_seat_interface.name) == 0 && !self.seat)
            self.seat = static_cast<wl_seat*>(wl_registry_bind(registry, name, &wl_seat_interface, 1));
        if (std::strcmp(interface, ext_idle_notifier_v1_interface.name) == 0) {
            self.notifier = static_cast<ext_idle_notifier_v1*>(
                wl_registry_bind(registry, name, &ext_idle_notifier_v1_interface, 1));
        }
    }
};

// ---- GNOME

static const Bus::Object monitor{"org.gnome.Mutter.IdleMonitor", "/org/gnome/Mutter/IdleMonitor/Core",
                                 "org.gnome.Mutter.IdleMonitor"};

// Every program receives the events of all watches, and an event may arrive before the number of its watch.
Task<> IdleWatch::watch(QString method, QVariantList arguments, uint* number) {
    QPointer<IdleWatch> self(this);
    *number = 0;
    auto added = co_await Bus::call(QDBusConnection::sessionBus(), monitor, method, arguments);
    if (!self || !added) co_return;
    *number = added->value(0).toUInt();
    if (m_lastFired == *number) watchFired(*number);
}

void IdleWatch::watchFired(uint watch) {
    m_lastFired = watch;
    if (watch == m_returnWatch) returns();
    if (watch != m_restWatch) return;
    rests();
    // This watch fires only once.
    spawn(this->watch("AddUserActiveWatch", {}, &m_returnWatch), "Waiting for the person's return");
}

// Polls, because GNOME reports a return only to watches that were added since the last one, and keys come faster.
Task<> IdleWatch::askAgainAndAgain() {
    QPointer<IdleWatch> self(this);
    auto& clock = m_clock;
    while (self && isClose()) {
        auto asked = clock.steady();
        auto idle = co_await Bus::call(QDBusConnection::sessionBus(), monitor, "GetIdletime", {});
        if (!self) co_return;
        if (idle) noteInput(asked - std::chrono::milliseconds(idle->value(0).toULongLong()));
        co_await clock.sleep(closeLook);
    }
}

// ---- All desktops

IdleWatch::IdleWatch(Clock& clock) : m_clock(clock), m_compositor(std::make_unique<Compositor>(*this)) {
    if (m_compositor->ready) return;
    QDBusConnection::sessionBus().connect(monitor.service, monitor.path, monitor.interface, "WatchFired",
                                          this, SLOT(watchFired(uint)));
    auto limit = std::chrono::duration_cast<std::chrono::milliseconds>(shortestRest);
    spawn(watch("AddIdleWatch", {quint64(limit.count())}, &m_restWatch), "Watching for rests");
}

IdleWatch::~IdleWatch() = default;

void IdleWatch::rests() {
    std::lock_guard lock(m_mutex);
    m_lastInput = m_clock.steady() - shortestRest;
}

void IdleWatch::returns() {
    std::lock_guard lock(m_mutex);
    m_lastInput.reset();
}

void IdleWatch::noteInput(Duration at) {
    std::lock_guard lock(m_mutex);
    if (m_closeLooks > 0) m_latestInput = at;
}

bool IdleWatch::sawInput() const {
    std::lock_guard lock(m_mutex);
    return m_latestInput.has_value();
}

bool IdleWatch::isClose() const {
    std::lock_guard lock(m_mutex);
    return m_closeLooks > 0;
}

Subscription IdleWatch::watchClosely() {
    bool isFirst = false;
    {
        std::lock_guard lock(m_mutex);
        isFirst = m_closeLooks++ == 0;
    }
    if (isFirst && m_compositor->ready) m_compositor->lookClosely();
    if (isFirst && !m_compositor->ready) spawn(askAgainAndAgain(), "Asking for the person's last key");
    return Subscription([self = QPointer<IdleWatch>(this)] {
        if (!self) return;
        std::lock_guard lock(self->m_mutex);
        if (--self->m_closeLooks > 0) return;
        self->m_latestInput.reset();
        if (self->m_compositor->ready) self->m_compositor->lookAway();
    });
}

Duration IdleWatch::sinceInput() const {
    std::lock_guard lock(m_mutex);
    if (m_latestInput) return m_clock.steady() - *m_latestInput;
    return m_lastInput ? m_clock.steady() - *m_lastInput : Duration(0);
}

} // namespace orvane
