#include "platform/ControlNumber.h"

#include <QRegularExpression>

namespace orvane {

std::optional<double> ControlNumber::in(const QString& text) {
    // A comma before three digits stands for thousands, unless it follows a zero.
    static const QRegularExpression form(
        "^\\s*(?:(-?[1-9][0-9]{0,2}(?:,[0-9]{3})+(?:\\.[0-9]+)?)|(-?[0-9]+(?:[.,][0-9]+)?))\\D*$");
    auto found = form.match(text);
    if (!found.hasMatch()) return {};
    auto thousands = found.captured(1);
    return thousands.isEmpty() ? found.captured(2).replace(',', '.').toDouble()
                               : thousands.remove(',').toDouble();
}

} // namespace orvane
