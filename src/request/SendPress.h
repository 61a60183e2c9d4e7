// Set by a tool right before it presses a button that sends. From then on the send may have happened, whatever becomes
// of the tool.
#pragma once

namespace orvane {

struct SendPress {
    bool pressed = false;
};

} // namespace orvane
