// The text of HTML that is a document of its own: a letter from a word processor, a chapter of a book. All that it says
// counts; only its table of contents is left out.
#pragma once

#include <QString>

namespace orvane::HTMLDocument {

QString text(const QString& html);
// With the signs that pages write by name ("&euro;"), but for those that HTMLText knows.
QString withSigns(const QString& text);

} // namespace orvane::HTMLDocument
