// A window of ours, opened with one call: the view in it is built, and the window is as large as the view wants to be,
// in the middle of the screen that the person works on. As it stands it is an ordinary window with a title; KeyablePanel
// floats. Main thread.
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
        // Of the QML module, as it lies below `ui/`: "island/IslandPanel".
        QString file;
        // What the view requires.
        QVariantMap properties;
    };

    // The window follows the implicit size of the view. Of one that has none the owner sets the window's size, and the
    // view fills it.
    ViewWindow(QQmlEngine& engine, const Displays& displays, const View& view);

    // The person closes the window: its frame, Alt+F4. What becomes of it is the owner's affair, who may delete it
    // here; without an owner's word it hides.
    std::function<void()> onClose;

    QQuickItem& view() const { return *m_view; }

    // In the person's language, also when they change it while the window is open.
    void setTitle(L10n::Key title, const LanguageMode& language);
    using QQuickWindow::setTitle;

    // Shown, before all others, with the keyboard.
    void bringToFront();

    // The largest window that is seen whole, with its frame, on the screen that the person works on.
    QSize room() const;
    // In the middle of the screen where `point` is, else of the one that the person works on.
    void center(std::optional<QPointF> point = {});
    static const Display* activeScreen(const std::vector<Display>& displays, QPointF pointer,
                                       std::optional<QPointF> point = {});
    // What does not fit begins at the edge of the frame.
    static QPointF centeredOrigin(QSizeF window, const QRectF& frame);

protected:
    void closeEvent(QCloseEvent* event) override;
    // After every change of the screens.
    virtual void keepSize();

private:
    void fitView();

    const Displays& m_displays;
    QQuickItem* m_view;
    Subscription m_languageChanges, m_displayChanges;
};

} // namespace orvane
