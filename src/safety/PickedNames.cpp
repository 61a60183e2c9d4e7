/*
 * Stores names folded and folds each name it is asked about, so two spellings that fold alike
 * count as one pick.
 */
#include "safety/PickedNames.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

void PickedNames::add(const QString& name) { m_folded.push_back(Text::fold(name)); }

bool PickedNames::have(const std::vector<QString>& names) const {
    return !names.empty() && std::all_of(names.begin(), names.end(), [&](const QString& name) {
        return std::find(m_folded.begin(), m_folded.end(), Text::fold(name)) != m_folded.end();
    });
}

} // namespace orvane
