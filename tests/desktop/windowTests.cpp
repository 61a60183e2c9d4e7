// The main program of tests with real windows. It has its own desktop.
#include "desktop/RealDesktop.h"

#include <gtest/gtest.h>

#include <QApplication>

// A QML warning is a fault, even if the view shows something.
static void failOnComplaint(QtMsgType, const QMessageLogContext&, const QString& message) {
    std::fprintf(stderr, "%s\n", qPrintable(message));
    if (message.contains("qrc:/")) ADD_FAILURE() << qPrintable(message);
}

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // The desktop must exist before the application starts.
    orvane::RealDesktop desktop;
    qputenv("QT_QPA_PLATFORM", "xcb");
    // Behaves as if a screen reader ran.
    qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
    QApplication application(argc, argv);
    qInstallMessageHandler(failOnComplaint);
    return RUN_ALL_TESTS();
}
