// Global keyboard shortcuts: they work while another app is in front. Main thread.
#pragma once

#include "base/Subscription.h"

#include <QKeyCombination>

namespace orvane {

class HotKeys {
public:
    virtual ~HotKeys() = default;

    // Calls `pressed` once per press until the subscription ends, and `released` when the key comes up. Returns an empty
    // subscription when another program has the key or the desktop allows no shortcuts. Some desktops ask the person first
    // and show them `purpose`: a few words in the person's language.
    //
    //     m_chatKey = hotKeys.grab(Qt::ALT | Qt::Key_Space, "Open the chat", [this] { openChat(); });
    virtual Subscription grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                              std::function<void()> released = {}) = 0;
};

} // namespace orvane
