/*
 * Formats rows of text on the calling thread and appends them to a log file on a worker thread.
 * The first write creates the worker, so a run with logging off starts no thread and touches no
 * file.
 */
#include "phantom/PhantomPoseDiagnostics.h"

#include "base/Files.h"

#include <QDateTime>

namespace orvane {

void PhantomPoseDiagnostics::note(const QString& text) {
    if (enabled) write("--- " + text + " ---");
}

void PhantomPoseDiagnostics::record(const PhantomHandFrame& frame,
                                    const std::function<Judgement()>& judgement) {
    // Compares frame timestamps, not the clock. After a row at 10.0, a frame at 10.1 is dropped
    // and one at 10.25 is written. The judgement is computed only past this point.
    if (!enabled || (m_lastRow >= 0 && frame.timestamp - m_lastRow < 0.2)) return;
    m_lastRow = frame.timestamp;
    auto judged = judgement();
    QString extended;
    for (bool finger : judged.extended) extended += finger ? '1' : '0';
    auto number = [](double value) { return QString::number(value, 'f', 4); };
    // Missing measurements are logged as -1.
    auto center = frame.palmCenter.value_or(QPointF(-1, -1));
    write("ext:" + extended + " scale:" + QString::number(frame.palmScale.value_or(-1), 'f', 3) + " palm:("
          + number(center.x()) + "," + number(center.y())
          + ") wristY:" + number(frame.isValid(0) ? frame[0].y() : -1) + " raw:" + judged.raw
          + " settled:" + judged.settled);
}

void PhantomPoseDiagnostics::write(QString text) {
    std::call_once(m_starting, [this] { m_worker = std::make_unique<Worker>("hand poses"); });
    m_worker->post([this, text = std::move(text)] {
        try {
            if (!m_isOpen) {
                Files::write(m_path, "=== phantom pose diagnostics — "
                                         + QDateTime::currentDateTimeUtc().toString(Qt::ISODate).toUtf8()
                                         + " ===\n");
                // Set only after the header was written, so a failure there makes the next row
                // start the file again.
                m_isOpen = true;
            }
            Files::appendLine(m_path, text.toUtf8());
        } catch (const Error&) {
            // The next line tries again.
        }
    });
}

} // namespace orvane
