#include "screen/ScreenTask.h"

#include <algorithm>

namespace orvane {

Task<std::optional<ScreenTask::OwnWindow>> ScreenTask::OwnWindow::of(Window window,
                                                                     Accessibility& accessibility) {
    auto all = co_await accessibility.windows(window.pid);
    for (size_t i = 0; i < all.size(); ++i) {
        auto facts = co_await accessibility.read(all[i]);
        if (!facts || facts->title != window.title) continue;
        OwnWindow own{.window = all[i]};
        std::erase(all, own.window);
        own.others = std::move(all);
        co_return own;
    }
    co_return std::nullopt;
}

} // namespace orvane
