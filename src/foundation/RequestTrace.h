// One record for each request: its phases, model calls, tool runs and notes. It becomes a line of requests.jsonl when the
// request ends. An event without a request goes to the newest open one. Any thread.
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
        // The step as the person reads it. Not kept in the file.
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

        // Answers "Why did it take so long?" in one short text.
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
    // Absent when no such request is open.
    std::optional<Record> finish(const QString& request, const QString& outcome, QDateTime now,
                                 std::optional<Memory> memory = {});

    // For after a factory reset: nothing is written any more.
    void close();

    std::optional<Record> last() const;
    // All readable records of the file, oldest first, including those just finished. Blocks: do not call it on the main
    // loop.
    std::vector<Record> records() const;

private:
    struct Open {
        Record record;
        std::map<QString, QDateTime> phases;
    };
    // The open record with that id, or else the newest. Call both functions under the lock.
    Open* target(const QString& request);
    static void endPhase(Open& open, const QString& phase, QDateTime now);

    const QString m_file;
    mutable std::mutex m_mutex;
    // In the order of their start.
    std::vector<Open> m_open;
    std::optional<Record> m_last;
    bool m_isClosed = false;
    mutable Worker m_worker{"trace"};
};

} // namespace orvane
