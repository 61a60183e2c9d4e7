#include "ui/settings/KeyNames.h"

#include "foundation/L10n.h"

#include <QKeySequence>

namespace orvane::KeyNames {

QString of(QKeyCombination key, AppLanguage language) {
    // It bears a picture of a microphone.
    if (key.key() == Qt::Key_MicMute) return L10n::text(L10n::Key::stPermMicrophone, language);
    return QKeySequence(key).toString(QKeySequence::NativeText);
}

QString ofStored(QString key) {
    return key.replace("⌃", "Ctrl+").replace("⌥", "Alt+").replace("⇧", "Shift+");
}

} // namespace orvane::KeyNames
