// The text of HTML that is a document of its own: a letter from a word processor, a chapter of a book. All that it says
// counts; only its table of contents is left out.
#pragma once

#include <QString>

namespace orvane::HTMLDocument {

QString text(const QString& html);

} // namespace orvane::HTMLDocument
