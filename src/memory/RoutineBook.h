// Named chains of actions that the person runs again by their name ("run morning report"). Main thread.
#pragma once

#include "base/Clock.h"
#include "base/Observable.h"
#include "tools/Tool.h"

#include <QDateTime>

namespace orvane {

class RoutineBook {
public:
    struct Routine {
        QString name;
        // 1 to 15 of them.
        std::vector<QString> steps;
        // When it was saved or last replaced.
        QDateTime created;
        bool operator==(const Routine&) const = default;
    };

    // Reads the file. A damaged one is set aside, its good entries kept.
    RoutineBook(QString file, Clock& clock);

    // In the order in which they were saved.
    const Observable<std::vector<Routine>>& routines() const { return m_routines; }
    std::optional<Routine> match(const QString& request) const;

    // Creates the routine, or replaces one whose name reads the same without case and accents. Nothing when
    // the name is empty or no step is left. Both throw an Error when the file cannot be written; the list
    // keeps the change, and the next write stores it.
    std::optional<Routine> save(const QString& name, const std::vector<QString>& steps);
    void remove(const QString& name);

    // "save_routine". Without steps of its own, a call saves those of the last plan.
    Tool saveTool(std::function<std::vector<QString>()> lastPlan);

private:
    QString m_file;
    Clock& m_clock;
    Observable<std::vector<Routine>> m_routines;
};

} // namespace orvane
