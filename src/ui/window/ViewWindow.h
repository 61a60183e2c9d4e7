// A window of ours, opened with one call: it builds the view, takes the view's size, and opens in the middle of the screen
// that the person works on. It is an ordinary window with a title; KeyablePanel floats. Main thread.
//
//     m_window = std::make_unique<ViewWindow>(engine, displays, {"setup/SetupView", {{"setup", model}}});
//     m_window->setTitle(L10n::Key::suWindowTitle, languageMode);
//     m_window->onClose = [this] { m_window.reset(); };
//     m_window->bringToFront();
#pragma once

#include "foundation/L10n.h"
#include "foundation/LanguageMode.h"
#include "platform/Displays.h"

#include <QVariantMap>
#include <QtQuick/QQuickItem>
#include <QtQuick/QQuickWindow>

#include <functional>

class QQmlEngine;

namespace orvane {

class ViewWindow : public QQuickWindow {
    Q_OBJECT

public:
    struct View {
        // The view's file below `ui/`, without its ending: "island/IslandPanel".
        QString file;
        // The properties that the view requires.
        QVariantMap properties;
    };

    // The window follows the implicit size of the view. If there is none, the owner sets the window's size.
    ViewWindow(QQmlEngine& engine, const Displays& displays, const View& view);

    // The person closes the window, by its frame, Alt+F4 or Ctrl+W. The owner decides what happens, and may delete the window here.
    // Without this function it hides.
    std::function<void()> onClose;

    QQuickItem& view() const { return *m_view; }

    // Follows the person's language, even while the window is open.
    void setTitle(L10n::Key title, const LanguageMode& language);
    using QQuickWindow::setTitle;

    // Shows the window in front of all others and gives it the keyboard.
    void bringToFront();

    // The largest window that fits with its frame on the screen that the person works on.
    QSize room() const;
    // Moves the window to the middle of the screen at `point`, or else of the one that the person works on.
    void center(std::optional<QPointF> point = {});
    static const Display* activeScreen(const std::vector<Display>& displays, QPointF pointer,
                                       std::optional<QPointF> point = {});
    // A window that does not fit begins at the edge of the frame.
    static QPointF centeredOrigin(QSizeF window, const QRectF& frame);

protected:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    // Called after every change of the screens.
    virtual void keepSize();

private:
    void fitView();

    const Displays& m_displays;
    QQuickItem* m_view;
    Subscription m_languageChanges, m_displayChanges;
};

} // namespace orvane
