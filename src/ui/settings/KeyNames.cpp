/*
 * Writes keys as text: real combinations through Qt, stored ones by replacing the modifier signs.
 */
#include "ui/settings/KeyNames.h"

#include <QKeySequence>

namespace orvane::KeyNames {

QString of(const std::optional<QKeyCombination>& key) {
    return key ? QKeySequence(*key).toString(QKeySequence::NativeText) : QString();
}

// A text without these signs, such as "none", comes back unchanged.
QString ofStored(QString key) {
    return key.replace("⌃", "Ctrl+").replace("⌥", "Alt+").replace("⇧", "Shift+");
}

} // namespace orvane::KeyNames
