// Sends the messages of llama.cpp and whisper.cpp to our log, and keeps the last one: only it tells why a call failed.
#pragma once

#include "base/Task.h"

namespace orvane::RuntimeLog {

void listen();

// An Error with what we wanted to do, and the runtime's last words.
Error failure(const QString& what);
// Throws such an Error, or Cancelled when the work was stopped.
[[noreturn]] void throwFailure(const QString& what, const std::stop_token& stop);

} // namespace orvane::RuntimeLog
