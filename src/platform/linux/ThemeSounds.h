// The sounds of the desktop's sound theme.
#pragma once

#include "platform/AlertSounds.h"

#include <memory>

struct ca_context;

namespace orvane {

class ThemeSounds : public AlertSounds {
public:
    Subscription loop(const QString& name) override;
    void play(const QString& name) override;

private:
    struct Loop;
    static void play(std::shared_ptr<Loop> loop);
    // Once more when it has come to its end, or could not be heard.
    static void goOn(std::shared_ptr<Loop> loop, int result);

    std::shared_ptr<ca_context> m_context;
};

} // namespace orvane
