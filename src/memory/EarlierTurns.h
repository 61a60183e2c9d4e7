// What the conversation so far means for a request. A part of the request.
#pragma once

namespace orvane {

struct EarlierTurns {
    // In one of them a file, a page or the screen was read. Its words may speak through the answers that the model
    // still has before it.
    bool holdOutsideText = false;
};

} // namespace orvane
