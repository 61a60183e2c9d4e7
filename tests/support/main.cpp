// Every test program has an event loop, like Orvane, and no desktop. It runs in the source folder.
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QGuiApplication>

// An invalid pattern matches nothing and only logs a message, so the message must fail the test.
static void failOnBrokenPattern(QtMsgType, const QMessageLogContext&, const QString& message) {
    std::fprintf(stderr, "%s\n", qPrintable(message));
    if (message.contains("invalid QRegularExpression")) ADD_FAILURE() << qPrintable(message);
}

int main(int argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QDir::setCurrent(SOURCE_FOLDER);
    // Each run has its own temporary folder, because others may run the same tests at the same time.
    orvane::TemporaryFolder temporary;
    qputenv("TMPDIR", temporary.path().toUtf8());
    testing::InitGoogleTest(&argc, argv);
    QGuiApplication application(argc, argv);
    qInstallMessageHandler(failOnBrokenPattern);
    return RUN_ALL_TESTS();
}
