// Everything that Orvane asks of the computer, as one set of ports. `app/main.cpp` fills it with the back
// ends of this desktop, tests with the simulated one. Ports are passed in and never reached through a global.
#pragma once

#include <memory>

namespace orvane {

struct Platform {};

} // namespace orvane
