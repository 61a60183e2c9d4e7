// For programs that write until they are killed: all acknowledged data must survive.
#pragma once

#include <QCoreApplication>
#include <QProcess>
#include <QRandomGenerator>

namespace orvane {

// Starts this program again with the arguments, kills it during its work, and returns the lines that it printed before.
inline QByteArrayList linesUntilKilled(const QStringList& arguments) {
    QProcess writer;
    writer.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    writer.start(QCoreApplication::applicationFilePath(), arguments);
    writer.waitForReadyRead(-1);
    writer.waitForFinished(int(QRandomGenerator::global()->bounded(60)));
    writer.kill();
    writer.waitForFinished();
    return writer.readAllStandardOutput().split('\n');
}

} // namespace orvane
