#include "ui/settings/SettingsPane.h"

namespace orvane {

namespace {

struct Look {
    const char* name;
    L10n::Key title;
    OrvaneGlyph::Match glyph;
};
using Key = L10n::Key;
using Palette = OrvanePalette;

const Look looks[] = {
    {"general", Key::stPaneGeneral, {OrvaneGlyph::General, Palette::cyan}},
    {"voice", Key::stPaneVoice, {OrvaneGlyph::Voice, Palette::coral}},
    {"gestures", Key::stPaneGestures, {OrvaneGlyph::Gestures, Palette::amber}},
    {"safety", Key::stPaneSafety, {OrvaneGlyph::Safety, Palette::emerald}},
    {"privacy", Key::stPanePrivacy, {OrvaneGlyph::Privacy, Palette::cyan}},
    {"permissions", Key::stPanePermissions, {OrvaneGlyph::Permissions, Palette::indigo}},
    {"model", Key::stPaneModel, {OrvaneGlyph::Model, Palette::gold}},
    {"about", Key::stPaneAbout, {OrvaneGlyph::About, Palette::slate}},
};

} // namespace

QString rawValue(SettingsPane pane) { return looks[size_t(pane)].name; }

std::optional<SettingsPane> settingsPane(const QString& text) {
    for (auto pane : allSettingsPanes) {
        if (text == looks[size_t(pane)].name) return pane;
    }
    return {};
}

QString title(SettingsPane pane, AppLanguage language) {
    return L10n::text(looks[size_t(pane)].title, language);
}

OrvaneGlyph::Match orvaneGlyph(SettingsPane pane) { return looks[size_t(pane)].glyph; }

} // namespace orvane
