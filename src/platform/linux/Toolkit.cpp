/*
 * Finds the quirks of an app's toolkit by its name, in any case, and the beginning of its version.
 * An unknown toolkit gets a row without quirks. The rows are static, so the returned reference
 * stays valid.
 */
#include "platform/linux/Toolkit.h"

#include <algorithm>

namespace orvane {

const Toolkit& Toolkit::named(const QString& name, const QString& version) {
    static const Toolkit other;
    // The first match wins, and an empty version fits every version. The "gtk" row for "4." must
    // therefore stand before the general one: "3.24" passes it by and takes the second.
    static const Toolkit known[]{
        // GTK 2.
        {.name = "GAIL", .confusesMenus = true},
        {.name = "gtk",
         .version = "4.",
         .countsPlacesFromWindow = true,
         .saysOnlyVisible = true,
         .namesByClass = true,
         .takesNewTextForSaved = true},
        // GTK 3, and LibreOffice.
        {.name = "gtk",
         .keepsOldFocus = true,
         .toolbarsKeepFocus = true,
         .misplacesRows = true,
         .keepsOldRows = true},
        {.name = "Qt",
         .forgetsControls = true,
         .keepsOldFocus = true,
         .givesTabsFocus = true,
         .staysBehind = true,
         .missesNewText = true},
        {.name = "Gecko",
         .showsPages = true,
         .hidesScrolling = true,
         .staysBehind = true,
         .missesNewNumbers = true},
        {.name = "Chromium", .wantsListener = true, .showsPages = true},
    };
    auto found = std::ranges::find_if(known, [&](const Toolkit& one) {
        return name.compare(one.name, Qt::CaseInsensitive) == 0 && version.startsWith(one.version);
    });
    return found == std::end(known) ? other : *found;
}

} // namespace orvane
