// Keys that work while another app is in front. Main thread.
#pragma once

#include "base/Subscription.h"

#include <QKeyCombination>

namespace orvane {

class HotKeys {
public:
    virtual ~HotKeys() = default;

    // Calls the function once at each press until the subscription ends, and the other one when the key comes up again. An
    // empty subscription when somebody has the key, or the desktop lets nobody take one. Some desktops ask the person first:
    // they show the purpose, in a few words of the person's language.
    //
    //     m_chatKey = hotKeys.grab(Qt::ALT | Qt::Key_Space, "Open the chat", [this] { openChat(); });
    virtual Subscription grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                              std::function<void()> released = {}) = 0;
};

} // namespace orvane
