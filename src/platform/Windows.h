// The windows of other apps, as the window manager knows them. Any thread.
#pragma once

#include <QRectF>
#include <QString>

#include <vector>

namespace orvane {

struct Window {
    quint64 id = 0;
    int pid = 0;
    QString title;
    QRectF bounds;
    // False while it is minimised or on another workspace.
    bool onScreen = true;
    bool operator==(const Window&) const = default;
};

class Windows {
public:
    virtual ~Windows() = default;

    // Front to back, without panels, menus and the desktop itself. Empty without a window manager.
    virtual std::vector<Window> all() const = 0;
};

} // namespace orvane
