#include "ui/QmlModule.h"

#include "ui/theme/OrvaneTheme.h"
#include "ui/theme/Texts.h"

#include <QDir>
#include <QGuiApplication>
#include <QQmlEngine>
#include <QQuickWindow>

#include <cmath>
#include <mutex>

// Referenced here, because the linker would otherwise leave the registration out.
void qml_register_types_Orvane();

namespace orvane::QmlModule {

void add(QQmlEngine& engine) {
    static std::once_flag once;
    std::call_once(once, [] {
        qml_register_types_Orvane();
        // Without a graphics card, Qt draws in software: that starts faster and costs less than an emulated card.
        if (QDir("/dev/dri").entryList({"renderD*"}, QDir::System).isEmpty()
            && qEnvironmentVariableIsEmpty("QT_QUICK_BACKEND"))
            QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
        // The desktop's text is sharper at the island's sizes. It needs whole pixels, which a scale of 1.5 does not give.
        double scale = qGuiApp->devicePixelRatio();
        if (scale == std::floor(scale)) QQuickWindow::setTextRenderType(QQuickWindow::NativeTextRendering);
    });
    engine.setOutputWarningsToStandardError(true);
}

template <class Singleton>
static Singleton& singleton(QQmlEngine& engine, const char* name) {
    return *engine.singletonInstance<Singleton*>(qmlTypeId("Orvane", 1, 0, name));
}

void setLanguage(QQmlEngine& engine, AppLanguage language) {
    singleton<Texts>(engine, "Texts").setLanguage(language);
}

OrvaneTheme& theme(QQmlEngine& engine) { return singleton<OrvaneTheme>(engine, "OrvaneTheme"); }

} // namespace orvane::QmlModule
