#include "base/Deadline.h"

namespace orvane::Deadline {

Task<> expire(Clock& clock, Duration limit, Pauses* pauses, std::stop_token stop) {
    auto start = clock.steady();
    auto pausedBefore = pauses ? pauses->total() : Duration(0);
    while (true) {
        // Comes first, because `pauses` may be gone once the work has ended.
        throwIfStopped(stop);
        if (pauses && pauses->paused()) {
            co_await pauses->resumed(stop);
            continue;
        }
        auto pausedSince = pauses ? pauses->total() - pausedBefore : Duration(0);
        auto left = limit - (clock.steady() - start - pausedSince);
        if (left <= Duration(0)) co_return;
        co_await clock.sleep(left, stop);
    }
}

} // namespace orvane::Deadline
