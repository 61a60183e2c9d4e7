// orvane-pictures FOLDER: draws the icons and controls, and every state of the island and the chat, into PNG
// files, so that a change can be seen at a glance. Needs a display; QT_SCALE_FACTOR=2 shows more.
#include "ui/QmlModule.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQuickView>

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    if (application.arguments().size() != 2) {
        qWarning("usage: orvane-pictures FOLDER");
        return 2;
    }
    QDir folder(application.arguments().at(1));
    folder.mkpath(".");
    QQuickView view;
    orvane::addQmlModule(*view.engine());
    view.setSource(QUrl("qrc:/Gallery.qml"));
    if (view.status() != QQuickView::Ready) return 1;
    view.show();
    QElapsedTimer t;
    t.start();
    while (t.elapsed() < 700) QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    view.grabWindow().save(folder.filePath("gallery.png"));
}
