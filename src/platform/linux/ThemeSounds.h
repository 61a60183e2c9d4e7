// The sounds of the desktop's sound theme.
#pragma once

#include "platform/AlertSounds.h"

#include <memory>

struct ca_context;

namespace orvane {

class ThemeSounds : public AlertSounds {
public:
    ThemeSounds();
    ~ThemeSounds() override;

    Subscription loop(const QString& name) override;
    void play(const QString& name) override;

private:
    struct Loop;
    static void play(std::shared_ptr<Loop> loop);

    std::shared_ptr<ca_context> m_context;
};

} // namespace orvane
