#include "foundation/MusicSite.h"

namespace orvane {

static const QString placeholder = "{query}";

std::optional<QUrl> MusicSite::address(const QString& query, const Settings& settings) {
    auto text = settings.text(setting).value_or("").trimmed();
    if (!text.contains("://") && !text.contains(' ') && text.contains('.')) text.prepend("https://");
    // Every character that could end the words or begin another part of the address is escaped.
    text.replace(placeholder, QString::fromLatin1(QUrl::toPercentEncoding(query)));
    QUrl url(text, QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return {};
    return url;
}

bool MusicSite::isConfigured(const Settings& settings) { return address("x", settings).has_value(); }

bool MusicSite::searches(const Settings& settings) {
    return settings.text(setting).value_or("").contains(placeholder);
}

} // namespace orvane
