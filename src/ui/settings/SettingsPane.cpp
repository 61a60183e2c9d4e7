/*
 * Gives a pane its title and its glyph, both looked up in one table with the enum's numeric value
 * as the index.
 */
#include "ui/settings/SettingsPane.h"

namespace orvane {

namespace {

struct Look {
    L10n::Key title;
    OrvaneGlyph::Match glyph;
};
using Key = L10n::Key;
using Palette = OrvanePalette;

// The rows must stand in the order of SettingsPane: privacy has the value 4 and reads the fifth
// row. If one list moves alone, panes show their neighbour's title.
const Look looks[] = {
    {Key::stPaneGeneral, {OrvaneGlyph::General, Palette::cyan}},
    {Key::stPaneVoice, {OrvaneGlyph::Voice, Palette::coral}},
    {Key::stPaneGestures, {OrvaneGlyph::Gestures, Palette::amber}},
    {Key::stPaneSafety, {OrvaneGlyph::Safety, Palette::emerald}},
    {Key::stPanePrivacy, {OrvaneGlyph::Privacy, Palette::cyan}},
    {Key::stPanePermissions, {OrvaneGlyph::Permissions, Palette::indigo}},
    {Key::stPaneModel, {OrvaneGlyph::Model, Palette::gold}},
    {Key::stPaneAbout, {OrvaneGlyph::About, Palette::slate}},
};

} // namespace

QString title(SettingsPane pane, AppLanguage language) {
    return L10n::text(looks[size_t(pane)].title, language);
}

OrvaneGlyph::Match orvaneGlyph(SettingsPane pane) { return looks[size_t(pane)].glyph; }

} // namespace orvane
