#include "foundation/RegisteredDomain.h"

#include <QStringList>

#include <libpsl.h>

namespace orvane {

QString registeredDomain(const QString& host) {
    // Uses the system's list if it is newer than the library's.
    static const psl_ctx_t* const suffixes = psl_latest(nullptr);

    auto labels = host.toLower().split('.', Qt::SkipEmptyParts);
    auto name = labels.join('.');
    bool isNumeric = !labels.isEmpty() && labels.back().front().isDigit();
    if (labels.size() <= 2 || isNumeric) return name;
    auto text = name.toUtf8();
    auto* domain = psl_registrable_domain(suffixes, text.constData());
    return domain ? QString::fromUtf8(domain) : name;
}

} // namespace orvane
