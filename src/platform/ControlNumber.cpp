#include "platform/ControlNumber.h"

#include <QRegularExpression>

namespace orvane {

std::optional<double> ControlNumber::in(const QString& text) {
    static const QRegularExpression form("^\\s*(-?[0-9]+(?:[.,][0-9]+)?)\\D*$");
    auto found = form.match(text);
    if (!found.hasMatch()) return {};
    return found.captured(1).replace(',', '.').toDouble();
}

} // namespace orvane
