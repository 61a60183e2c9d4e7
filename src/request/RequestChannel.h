// How a request reached Orvane.
#pragma once

namespace orvane {

enum class RequestChannel { typed, voice, scheduled };

} // namespace orvane
