// Web pages, as anybody may write them.
#include "base/HTMLText.h"
#include "web/SearchProvider.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto html = QString::fromUtf8(input);
    for (const auto& text : {HTMLText::readable(html), HTMLText::document(html)}) {
        if (text.startsWith('\n') || text.endsWith('\n') || text.contains("\n\n")) std::abort();
        // What cells repeat is kept within bounds.
        if (text.size() > 2 * html.size() + 50'000) std::abort();
    }
    for (const auto& result : SearchProvider::results(html, QUrl("http://search.example/?q=x"))) {
        if (result.url.host().isEmpty() || result.title.size() < 3) std::abort();
    }
    if (auto json = JsonValue::parse(input)) SearchProvider::results(*json);
}

} // namespace orvane
