// The text of an RTF document, as most word processors write it.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace orvane::RichText {

// Nothing when the bytes are no RTF.
std::optional<QString> read(QByteArrayView rtf);

} // namespace orvane::RichText
