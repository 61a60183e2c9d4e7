// The panes of the settings, in their order.
#pragma once

#include "foundation/L10n.h"
#include "ui/theme/OrvaneVectorMark.h"

#include <array>

namespace orvane {

// The values index the table in SettingsPane.cpp, so reordering them needs the same change there.
enum class SettingsPane { general, voice, gestures, safety, privacy, permissions, model, about };

// C++ cannot walk through an enum's values, so a new pane must be added here by hand too.
inline constexpr std::array allSettingsPanes{
    SettingsPane::general, SettingsPane::voice,       SettingsPane::gestures, SettingsPane::safety,
    SettingsPane::privacy, SettingsPane::permissions, SettingsPane::model,    SettingsPane::about,
};

QString title(SettingsPane pane, AppLanguage language);
OrvaneGlyph::Match orvaneGlyph(SettingsPane pane);

} // namespace orvane
