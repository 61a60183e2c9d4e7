// For programs that write until they are killed: what is acknowledged must be there afterwards.
#pragma once

#include <QCoreApplication>
#include <QProcess>
#include <QRandomGenerator>

namespace orvane {

// Starts this program again with the arguments, kills it in the midst of its work, and gives the lines that it
// had printed by then.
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
