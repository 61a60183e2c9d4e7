// Starts a program as a child of Orvane, in a session of its own: a Ctrl+C meant for Orvane does not reach it. Never by
// a fork, which copies the tables of all our memory: with a model in it, the windows would freeze for half a second.
#pragma once

#include "platform/Processes.h"

namespace orvane {

// Gives its number, which is that of its group too; whoever called asks for its end. Of our open files it gets only
// the command's own, `output` and `input`; without these, what it writes is lost, and there is nothing to read. Throws an Error.
int startChild(const Command& command, int output = -1, int input = -1);

} // namespace orvane
