// A release number: "1.2" is 1.2.0, "v1.3.0-beta.2" is 1.3.0.
#pragma once

#include <QString>

#include <compare>
#include <optional>

namespace orvane {

struct AppVersion {
    qint64 major = 0, minor = 0, patch = 0;

    // Absent for a text that is no version.
    static std::optional<AppVersion> parse(const QString& text);
    auto operator<=>(const AppVersion&) const = default;
};

} // namespace orvane
