#include "foundation/MusicSite.h"

#include "foundation/WebAddress.h"

namespace orvane {

static const QString placeholder = "{query}";

std::optional<QUrl> MusicSite::address(const QString& query, const Settings& settings) {
    auto text = WebAddress::completed(settings.text(setting).value_or("").trimmed());
    // Escapes every character that could end the query or begin another part of the address.
    text.replace(placeholder, QString::fromLatin1(QUrl::toPercentEncoding(query)));
    QUrl url(text, QUrl::StrictMode);
    return WebAddress::isOne(url) ? std::optional(url) : std::nullopt;
}

bool MusicSite::isConfigured(const Settings& settings) { return address("x", settings).has_value(); }

bool MusicSite::searches(const Settings& settings) {
    return settings.text(setting).value_or("").contains(placeholder);
}

} // namespace orvane
