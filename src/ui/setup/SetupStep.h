// The pages of the setup, in their order. Where the person is in it is kept as a number.
#pragma once

namespace orvane {

enum class SetupStep { language, welcome, permissions, you, model, tryIt, done };

} // namespace orvane
