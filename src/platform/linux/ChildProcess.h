// Starts a program as a child of Orvane, in a session of its own: a Ctrl+C meant for Orvane does not reach it. Never forks,
// since that copies the page tables of all our memory: with a model loaded, the windows would freeze for half a second.
#pragma once

#include "platform/Processes.h"

namespace orvane {

// Returns the process id, which is also the group's; the caller must wait for the process. The child inherits only the
// command's files, `output` and `input`. Without these, its output is lost and its input empty. Throws an Error.
int startChild(const Command& command, int output = -1, int input = -1);

} // namespace orvane
