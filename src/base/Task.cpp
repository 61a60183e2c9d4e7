/*
 * Runs tasks that no caller awaits, dropping Cancelled and logging other standard exceptions, and
 * lets a coroutine resume from a queued event.
 */
#include "base/Task.h"

#include <QDebug>

namespace orvane {

static Task<> watch(Task<> task, const char* name) {
    try {
        co_await task;
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        qWarning().noquote() << name << "failed:" << describe(error);
    }
}

// The returned Task is dropped at once; a QCoro coroutine runs on without it.
void spawn(Task<> task, const char* name) { watch(std::move(task), name); }

Task<> nextTurn() {
    Completion<> turn;
    QMetaObject::invokeMethod(
        QCoreApplication::instance(), [turn] { turn.finish(); }, Qt::QueuedConnection);
    co_await turn;
}

} // namespace orvane
