// The text of a Word document in the format that Word had until 2007.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace orvane::OldWord {

// Nothing when the bytes are no such document, or an encrypted one.
std::optional<QString> read(QByteArrayView file);

} // namespace orvane::OldWord
