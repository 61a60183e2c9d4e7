/*
 * Loads the compute backends once per process; threads that call meanwhile wait until that is
 * done.
 */
#include "inference/llama/Backends.h"

#include <llama.h>

#include <mutex>

namespace orvane {

void loadBackends() {
    static std::once_flag once;
    std::call_once(once, [] {
        ggml_backend_load_all_from_path(MODEL_RUNTIME_BACKENDS);
        llama_backend_init();
    });
}

} // namespace orvane
