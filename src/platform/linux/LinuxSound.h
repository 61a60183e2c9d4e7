// The default output of PulseAudio, or of PipeWire in its place.
#pragma once

#include "base/Worker.h"
#include "platform/Sound.h"

namespace orvane {

class LinuxSound : public Sound {
public:
    Task<std::optional<State>> state() override;
    Task<bool> setLevel(double level) override;
    Task<bool> setMuted(bool muted) override;

private:
    Worker m_worker{"sound"};
};

} // namespace orvane
