// The pages of the setup, in their order. The settings keep the current one as a number.
#pragma once

namespace orvane {

enum class SetupStep { language, welcome, permissions, you, model, tryIt, done };

} // namespace orvane
