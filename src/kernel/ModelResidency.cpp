/*
 * Frees the model's memory in two ways: a timer unloads it after a time without requests, and a
 * signal of memory pressure asks the provider to make room at once. Hooks tell the owner whether a
 * request is running and let it warn about or stop that request. After critical pressure during a
 * request, the model is unloaded and the automatic choice may step down to a smaller one.
 */
#include "kernel/ModelResidency.h"

#include "foundation/OrvaneLog.h"
#include "platform/Memory.h"

namespace orvane {

// The shift divides by 1,048,576 and rounds down: 5,000,000,000 bytes give "4768 MB". An unknown
// size gives "-1 MB".
static QString megabytes(std::optional<qint64> bytes) {
    return QString::number(bytes ? *bytes >> 20 : -1) + " MB";
}

ModelResidency::ModelResidency(const KernelServices& services, Hooks hooks)
    : m_services(services),
      m_hooks(std::move(hooks)),
      m_pressure(services.computer.memory.pressed.connect(
          [this](Memory::Pressure pressure) { pressed(pressure == Memory::Pressure::critical); })) {}

qint64 ModelResidency::effectiveUnloadAfterMinutes(const Settings& settings) {
    return settings.integer(unloadAfterSetting).value_or(15);
}

void ModelResidency::stop() { m_timer.end(); }

void ModelResidency::scheduleUnload() {
    stop();
    auto minutes = effectiveUnloadAfterMinutes(m_services.settings);
    // The old timer has already ended, so a setting of zero also calls off an unload that was due.
    if (minutes <= 0) return;
    m_timer = m_services.clock.after(std::chrono::minutes(minutes), [this] {
        // The end of the running request starts the timer again.
        if (m_hooks.isBusy()) return;
        spawn(m_services.provider.unload(), "Unloading the model");
        m_hooks.onIdle();
    });
}

void ModelResidency::pressed(bool critical) {
    auto& memory = m_services.computer.memory;
    OrvaneLog::model.info("[Memory] pressure " + QString(critical ? "CRITICAL" : "warning") + ": footprint "
                          + megabytes(memory.footprintBytes()) + ", swap "
                          + megabytes(memory.swapUsedBytes()));
    m_services.trace.note({}, critical ? "memory pressure critical" : "memory pressure warning");
    // Read before the hooks run, because onCritical may end the request and makeRoom must know
    // that there was one.
    bool busy = m_hooks.isBusy();
    if (busy && critical) {
        OrvaneLog::kernel.warning("[Memory] Stopping the request: the Mac is critically short of memory.");
        m_hooks.onCritical();
    } else if (busy) {
        m_hooks.onWarning();
    }
    spawn(makeRoom(critical, busy), "Memory pressure");
}

Task<> ModelResidency::makeRoom(bool critical, bool wasBusy) {
    // The kernel may be gone before this ends, but its services are not.
    auto& provider = m_services.provider;
    // Both references are taken before the first co_await, because `this` may not be used after
    // it.
    auto& catalogue = m_services.catalogue;
    co_await provider.handleMemoryPressure(critical);
    if (!critical || !wasBusy) co_return;
    // Gives the stopped request up to three seconds to let go of the provider. The unload follows
    // in either case.
    co_await provider.waitUntilIdle(3s);
    co_await provider.unload();
    if (auto smaller = catalogue.downgradeAutomaticIfNeeded()) {
        OrvaneLog::model.info("[Memory] Stepped automatic model down to " + smaller->id
                              + " after critical pressure.");
    }
}

} // namespace orvane
