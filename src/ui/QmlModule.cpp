#include "ui/QmlModule.h"

#include <QFontDatabase>
#include <QQuickWindow>

void qml_register_types_Orvane();

namespace orvane {

void addQmlModule(QQmlEngine&) {
    // Named here, or the linker would leave the registration out.
    static bool registered = [] {
        qml_register_types_Orvane();
        // Letters as the desktop draws them: sharper than scaled ones at the sizes of the island.
        QQuickWindow::setTextRenderType(QQuickWindow::NativeTextRendering);
        return true;
    }();
    Q_UNUSED(registered);
}

} // namespace orvane
