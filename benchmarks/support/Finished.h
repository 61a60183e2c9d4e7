// Runs the event loop until a task has ended, without any wait of its own.
#pragma once

#include "base/Task.h"

#include <QEventLoop>

namespace orvane {

template <class T>
Task<> quitAfter(Task<T> task, QEventLoop* loop, std::optional<T>* result) {
    result->emplace(co_await task);
    loop->quit();
}

template <class T>
T finished(Task<T> task) {
    QEventLoop loop;
    std::optional<T> result;
    spawn(quitAfter(std::move(task), &loop, &result), "benchmark");
    if (!result) loop.exec();
    return std::move(*result);
}

} // namespace orvane
