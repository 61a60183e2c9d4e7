// A piece of sound from the microphone, and the time of its end.
#pragma once

#include "base/Clock.h"
#include "base/EventStream.h"
#include "platform/Microphone.h"

namespace orvane {

struct SoundPiece {
    Samples samples;
    // On the steady clock.
    Duration at{0};
};
using SoundStream = EventStream<SoundPiece>;
using SoundSink = EventSink<SoundPiece>;

} // namespace orvane
