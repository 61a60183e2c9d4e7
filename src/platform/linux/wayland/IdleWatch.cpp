#include "platform/linux/wayland/IdleWatch.h"

#include "platform/linux/Bus.h"

#include <QPointer>

#include <cstring>

#include <ext-idle-notify-v1.h>
#include <wayland-client.h>

namespace orvane {

// ---- KDE and others

struct IdleWatch::Compositor {
    IdleWatch& owner;
    wl_display* display = wl_display_connect(nullptr);
    wl_registry* registry = nullptr;
    wl_seat* seat = nullptr;
    ext_idle_notifier_v1* notifier = nullptr;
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
        auto limit = std::chrono::duration_cast<std::chrono::milliseconds>(shortestRest);
        auto* notification =
            ext_idle_notifier_v1_get_idle_notification(notifier, uint32_t(limit.count()), seat);
        ext_idle_notification_v1_add_listener(notification, &rest, &owner);
        wl_display_flush(display);
        ready = std::make_unique<QSocketNotifier>(wl_display_get_fd(display), QSocketNotifier::Read);
        QObject::connect(ready.get(), &QSocketNotifier::activated, ready.get(), [this] {
            if (wl_display_dispatch(display) < 0) ready->setEnabled(false);
        });
    }
    ~Compositor() {
        ready.reset();
        if (display) wl_display_disconnect(display);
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

// Everybody hears of everybody's watches, and of one perhaps before its number.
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
    // It serves for one return.
    spawn(this->watch("AddUserActiveWatch", {}, &m_returnWatch), "Waiting for the person's return");
}

// ---- Both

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

Duration IdleWatch::sinceInput() const {
    std::lock_guard lock(m_mutex);
    return m_lastInput ? m_clock.steady() - *m_lastInput : Duration(0);
}

} // namespace orvane
