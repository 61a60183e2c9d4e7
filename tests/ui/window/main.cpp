// The windows of Orvane on a desktop of their own, with other apps beside them.
#include "desktop/RealDesktop.h"

#include <gtest/gtest.h>

#include <QGuiApplication>

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // It must stand before the application joins it.
    orvane::RealDesktop desktop;
    qputenv("QT_QPA_PLATFORM", "xcb");
    // As if a screen reader ran.
    qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
    QGuiApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
