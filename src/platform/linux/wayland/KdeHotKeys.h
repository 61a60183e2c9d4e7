// Global shortcuts through KDE's own service. KDE's portal would open the system settings for them, and does not know apps
// that were started from a terminal.
#pragma once

#include "platform/linux/wayland/WaylandHotKeys.h"

namespace orvane {

class KdeHotKeys : public WaylandHotKeys {
    Q_OBJECT

public:
    KdeHotKeys();

protected:
    void take(const QString& name) override;
    void giveBack(const QString& name) override;

private Q_SLOTS:
    void pressed(const QString& app, const QString& name);
    void released(const QString& app, const QString& name);
};

} // namespace orvane
