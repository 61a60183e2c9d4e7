// Makes failed tests show our texts and values readably, not as a list of code units. Part of every test file.
#pragma once

#include "base/JsonValue.h"

#include <ostream>

inline void PrintTo(const QString& text, std::ostream* stream) {
    *stream << '"' << text.toStdString() << '"';
}
inline void PrintTo(const QByteArray& bytes, std::ostream* stream) {
    *stream << '"' << bytes.toStdString() << '"';
}

namespace orvane {

inline void PrintTo(const JsonValue& value, std::ostream* stream) { *stream << value.toJson().toStdString(); }

} // namespace orvane
