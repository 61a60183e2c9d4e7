// What llama.cpp and whisper.cpp write while they work: to our own log, and kept for the moment in which something
// fails, as they say why nowhere else.
#pragma once

#include "base/Task.h"

namespace orvane::RuntimeLog {

void listen();

// An Error with what we wanted to do, and the runtime's last words.
Error failure(const QString& what);
// The same for work that a stop may have ended: then it is Cancelled.
[[noreturn]] void throwFailure(const QString& what, const std::stop_token& stop);

} // namespace orvane::RuntimeLog
