// Keys as they are written on this keyboard.
#pragma once

#include <QKeyCombination>
#include <QString>

#include <optional>

namespace orvane::KeyNames {

// "Alt+Space"; empty without a key.
QString of(const std::optional<QKeyCombination>& key);
// The settings keep the key for hand gestures as "⌥⇧P", which is "Alt+Shift+P" here.
QString ofStored(QString key);

} // namespace orvane::KeyNames
