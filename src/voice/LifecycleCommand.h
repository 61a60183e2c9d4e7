// Short commands that act on Orvane itself and never reach the model: "go to sleep", "nói tiếng Việt".
#pragma once

#include "foundation/AppLanguage.h"

#include <variant>

namespace orvane {

enum class GestureCommand { on, off, toggle };

namespace LifecycleCommand {

struct SwitchLanguage {
    AppLanguage language;
    bool operator==(const SwitchLanguage&) const = default;
};
enum class Simple { goodbye, sleep, wake, shutdown };
using Command = std::variant<SwitchLanguage, GestureCommand, Simple>;

// The command, if the whole text is one. Absent for a request.
std::optional<Command> match(const QString& text);
QString reply(const Command& command, AppLanguage language);

} // namespace LifecycleCommand
} // namespace orvane
