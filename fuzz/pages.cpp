// Reads untrusted web pages.
#include "base/HTMLText.h"
#include "web/SearchProvider.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto html = QString::fromUtf8(input);
    // A page of 1,000 characters may give at most 52,000 characters of text: the fixed part
    // dominates for short pages, the factor for long ones.
    for (const auto& text : {HTMLText::readable(html), HTMLText::document(html)}) {
        if (text.startsWith('\n') || text.endsWith('\n') || text.contains("\n\n")) std::abort();
        // Repeated table cells must not inflate the text.
        if (text.size() > 2 * html.size() + 50'000) std::abort();
    }
    for (const auto& result : SearchProvider::results(html, QUrl("http://search.example/?q=x"))) {
        if (result.url.host().isEmpty() || result.title.size() < 3) std::abort();
    }
    // The same bytes are also tried as a JSON answer, whose results are not checked.
    if (auto json = JsonValue::parse(input)) SearchProvider::results(*json);
}

} // namespace orvane
