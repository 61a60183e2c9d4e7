/*
 * Feeds warnings and errors from three native libraries into the app's debug log and holds the
 * newest error until failure() takes it out for the Error it builds.
 */
#include "inference/llama/RuntimeLog.h"

#include "foundation/OrvaneLog.h"

#include <llama.h>
#include <mtmd-helper.h>
#include <whisper.h>

namespace orvane::RuntimeLog {

// Loading happens on one worker at a time.
static std::mutex lastWordsMutex;
static std::string lastWords;

static void take(ggml_log_level level, const char* text, void*) {
    // CONT ranks above ERROR, so the comparison alone would let continued lines through.
    if (level < GGML_LOG_LEVEL_WARN || level == GGML_LOG_LEVEL_CONT) return;
    OrvaneLog::model.debug("[Model] " + QString::fromUtf8(text).trimmed());
    std::lock_guard lock(lastWordsMutex);
    if (level == GGML_LOG_LEVEL_ERROR) lastWords = text;
}

void listen() {
    llama_log_set(take, nullptr);
    mtmd_helper_log_set(take, nullptr);
    whisper_log_set(take, nullptr);
}

Error failure(const QString& what) {
    std::lock_guard lock(lastWordsMutex);
    auto why = QString::fromStdString(std::exchange(lastWords, {})).trimmed();
    return Error("model runtime", 0, why.isEmpty() ? what : what + " " + why);
}

void throwFailure(const QString& what, const std::stop_token& stop) {
    // Takes the words out before checking the stop, so a cancelled call leaves none for a later
    // failure.
    auto error = failure(what);
    throwIfStopped(stop);
    throw error;
}

} // namespace orvane::RuntimeLog
