// One record for each request: its phases, model calls, tool runs and notes, written as a line of
// requests.jsonl when it ends. Every event names its request; one without a request goes to the newest that
// is open. Any thread.
#pragma once

#include "base/Worker.h"
#include "foundation/AppLanguage.h"

#include <QDateTime>

#include <map>

namespace orvane {

class Memory;

class RequestTrace {
public:
    struct Memory {
        qint64 footprintMB = -1;
        qint64 swapUsedMB = -1;
        // 1 normal, 2 warning, 4 critical, -1 unknown.
        qint64 pressure = -1;
        bool isShort() const { return pressure > 1; }
        static Memory now(const orvane::Memory& computer);
        bool operator==(const Memory&) const = default;
    };
    struct Model {
        QString purpose;
        double seconds = 0;
        qint64 charsIn = 0;
        qint64 charsOut = 0;
        bool operator==(const Model&) const = default;
    };
    struct ToolRun {
        QString name;
        // What it does, as the person reads it; not kept in the file.
        QString title = {};
        double seconds = 0;
        bool succeeded = false;
        bool operator==(const ToolRun&) const = default;
    };
    struct Record {
        QString id;
        QDateTime started;
        QString channel;
        std::map<QString, double> phases;
        std::vector<Model> models;
        std::vector<ToolRun> tools;
        std::vector<QString> notes;
        QString outcome;
        double seconds = 0;
        std::optional<Memory> memory;

        // "Why did it take so long?", in one short text.
        QString summary(AppLanguage language) const;
        bool operator==(const Record&) const = default;
    };

    // Without a file records are kept in memory only.
    explicit RequestTrace(QString file = {});

    QString begin(const QString& channel, QDateTime now);
    void startPhase(const QString& request, const QString& phase, QDateTime now);
    void endPhase(const QString& request, const QString& phase, QDateTime now);
    void note(const QString& request, const QString& text);
    void model(const QString& request, Model call);
    void tool(const QString& request, ToolRun run);
    // Nothing when no such request is open.
    std::optional<Record> finish(const QString& request, const QString& outcome, QDateTime now,
                                 std::optional<Memory> memory = {});

    // After everything was erased: nothing is written any more.
    void close();

    std::optional<Record> last() const;
    // All readable records of the file, oldest first, those just finished included. Blocks: not for the main
    // loop.
    std::vector<Record> records() const;

private:
    struct Open {
        Record record;
        std::map<QString, QDateTime> phases;
    };
    // The open record of that id, else the newest; both functions under the lock.
    Open* target(const QString& request);
    static void endPhase(Open& open, const QString& phase, QDateTime now);

    const QString m_file;
    mutable std::mutex m_mutex;
    // In the order in which they began.
    std::vector<Open> m_open;
    std::optional<Record> m_last;
    bool m_isClosed = false;
    // Writes the file.
    mutable Worker m_worker{"trace"};
};

} // namespace orvane
