// Logs how the poses of a hand were judged, to tune the thresholds on real hands. Costs nothing while off. Any thread.
#pragma once

#include "base/Worker.h"
#include "phantom/PhantomHandFrame.h"

#include <atomic>

namespace orvane {

class PhantomPoseDiagnostics {
public:
    struct Judgement {
        // Index, middle, ring and little finger.
        std::array<bool, 4> extended;
        // "fist", "unknown(known<3)".
        QString raw;
        QString settled;
    };

    // Each run starts a new file with its first line.
    explicit PhantomPoseDiagnostics(QString path) : m_path(std::move(path)) {}

    std::atomic<bool> enabled = false;

    void note(const QString& text);
    // At most five rows a second.
    void record(const PhantomHandFrame& frame, const std::function<Judgement()>& judgement);

private:
    void write(QString text);

    const QString m_path;
    std::atomic<double> m_lastRow = -1;
    bool m_isOpen = false;
    std::unique_ptr<Worker> m_worker;
    std::once_flag m_starting;
};

} // namespace orvane
