// The kinds of tools that a request may need beyond the screen. Its understanding names them.
#pragma once

#include <QString>

#include <optional>

namespace orvane {

enum class Need { code, files, form, letter, schedule, system, vision, web };

// As the model writes them.
constexpr std::pair<Need, const char*> needNames[] = {{Need::code, "code"},         {Need::files, "files"},
                                                      {Need::form, "form"},         {Need::letter, "letter"},
                                                      {Need::schedule, "schedule"}, {Need::system, "system"},
                                                      {Need::vision, "vision"},     {Need::web, "web"}};

// Absent for any other word.
inline std::optional<Need> need(const QString& name) {
    for (const auto& [need, known] : needNames) {
        if (name.compare(QLatin1String(known), Qt::CaseInsensitive) == 0) return need;
    }
    return {};
}

} // namespace orvane
