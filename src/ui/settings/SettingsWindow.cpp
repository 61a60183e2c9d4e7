#include "ui/settings/SettingsWindow.h"

namespace orvane {

// The window's last x, y, width and height.
static constexpr auto frame = "orvane.settings.frame";

void SettingsWindow::show(SettingsPane pane) {
    if (m_window) {
        if (pane != SettingsPane::general) m_model->show(pane);
        return m_window->bringToFront();
    }
    auto& core = m_services.core;
    m_model = std::make_unique<SettingsModel>(m_services, pane);
    m_window = std::make_unique<ViewWindow>(
        m_engine, core.computer.displays,
        ViewWindow::View{"settings/SettingsView", {{"settings", QVariant::fromValue(m_model.get())}}});
    m_window->onClose = [this] { close(); };
    auto* window = m_window.get();
    QObject::connect(window, &QWindow::activeChanged, window, [this, window] {
        if (onActive) onActive(window->isActive());
    });
    m_window->setTitle(L10n::Key::settingsTitle, core.kernel->languageMode());
    place();
    m_window->bringToFront();
}

void SettingsWindow::close() {
    if (!m_window) return;
    auto now = m_window->geometry();
    m_services.core.settings.set(frame, JsonArray{now.x(), now.y(), now.width(), now.height()});
    // The window goes first, because its view still uses the model.
    m_window.reset();
    m_model.reset();
    if (onActive) onActive(false);
}

void SettingsWindow::place() {
    // With a large scaling, a small screen has less room.
    auto room = m_window->room();
    m_window->setMinimumSize(QSize(780, 540).boundedTo(room));
    m_window->resize(QSize(840, 640).boundedTo(room));
    m_window->center();
    auto stored = m_services.core.settings.value(frame);
    auto* numbers = stored ? stored->array() : nullptr;
    if (!numbers || numbers->size() != 4) return;
    auto number = [&](size_t i) { return int((*numbers)[i].intValue().value_or(0)); };
    QRect wanted(number(0), number(1), number(2), number(3));
    // Skips a place on a screen that has gone.
    for (const auto& display : m_services.core.computer.displays.all()) {
        if (display.visible.contains(wanted)) m_window->setGeometry(wanted);
    }
}

} // namespace orvane
