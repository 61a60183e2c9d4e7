#include "platform/linux/wayland/WaylandHotKeys.h"

#include "platform/linux/wayland/DesktopKeys.h"

#include <QPointer>

namespace orvane {

Subscription WaylandHotKeys::grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                                  std::function<void()> released) {
    auto name = DesktopKeys::name(key);
    if (name.isEmpty() || m_keys.contains(name) || !canTakeKeys() || DesktopKeys::isTaken(key)) return {};
    m_keys.emplace(name, Owner{key, purpose, std::move(pressed), std::move(released)});
    take(name);
    return Subscription([self = QPointer(this), name] {
        if (!self) return;
        self->m_keys.erase(name);
        self->giveBack(name);
    });
}

// Callers without `released` are called only when the key comes up: a window that they open earlier would take the held key
// for its own, and never see it come up.
void WaylandHotKeys::goesDown(const QString& name) {
    auto found = m_keys.find(name);
    if (found == m_keys.end() || std::exchange(found->second.isDown, true) || !found->second.released) return;
    auto pressed = found->second.pressed;
    pressed();
}

void WaylandHotKeys::comesUp(const QString& name) {
    auto found = m_keys.find(name);
    if (found == m_keys.end() || !std::exchange(found->second.isDown, false)) return;
    auto comesUp = found->second.released ? found->second.released : found->second.pressed;
    comesUp();
}

} // namespace orvane
