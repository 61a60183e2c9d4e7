// The windows of other apps, as the window manager knows them. Any thread, unless stated otherwise.
#pragma once

#include "base/Task.h"

#include <QRectF>
#include <QString>

#include <vector>

namespace orvane {

struct Window {
    quint64 id = 0;
    int pid = 0;
    QString title;
    QRectF bounds;
    // False while the window is minimised or on another workspace.
    bool onScreen = true;
    bool minimised = false;
    // The window (its `id`) to which a dialog belongs. A desktop service may show the dialog for the app.
    quint64 owner = 0;
    bool operator==(const Window&) const = default;
};

class Windows {
public:
    virtual ~Windows() = default;

    // The window with the keyboard, then the others front to back, without panels, menus and the desktop itself. Empty
    // without a window manager.
    virtual std::vector<Window> all() const = 0;

    // Brings the window to the front, with the keyboard. Takes effect later.
    virtual void activate(quint64 window) = 0;
    // Unminimises a window, behind the one in front. Takes effect later.
    virtual void restore(quint64 window) = 0;
    virtual void minimise(quint64 window) = 0;

    // The title of Orvane's own window that has the keyboard; nothing when another app has it. Main thread.
    virtual std::optional<QString> ownWithKeyboard() const = 0;
    // The screen is locked: nothing on it can be seen or used. Main thread.
    virtual Task<bool> screenLocked() = 0;
};

} // namespace orvane
