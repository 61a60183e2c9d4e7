// A tool sets this right before it presses a button that sends. From then on the message may be sent, even if the tool
// fails.
#pragma once

namespace orvane {

struct SendPress {
    bool pressed = false;
};

} // namespace orvane
