// Keys as they are written on this keyboard.
#pragma once

#include "foundation/AppLanguage.h"

#include <QString>

namespace orvane::KeyNames {

QString of(QKeyCombination key, AppLanguage language);
// The settings keep the key for hand gestures as "⌥⇧P", which is "Alt+Shift+P" here.
QString ofStored(QString key);

} // namespace orvane::KeyNames
