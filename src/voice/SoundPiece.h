// What the microphone heard in a moment, and when it ended.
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
