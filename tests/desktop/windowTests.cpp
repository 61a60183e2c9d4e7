// The main program of tests with real windows, on a desktop of their own.
#include "desktop/RealDesktop.h"

#include <gtest/gtest.h>

#include <QApplication>

// A view that complains has a fault, though it may show something.
static void failOnComplaint(QtMsgType, const QMessageLogContext&, const QString& message) {
    std::fprintf(stderr, "%s\n", qPrintable(message));
    if (message.contains("qrc:/")) ADD_FAILURE() << qPrintable(message);
}

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // It must stand before the application joins it.
    orvane::RealDesktop desktop;
    qputenv("QT_QPA_PLATFORM", "xcb");
    // As if a screen reader ran.
    qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
    QApplication application(argc, argv);
    qInstallMessageHandler(failOnComplaint);
    return RUN_ALL_TESTS();
}
