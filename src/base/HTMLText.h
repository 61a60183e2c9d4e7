// HTML as text that a model can read. Never fails, and takes time only in proportion to the page.
#pragma once

#include <QString>

namespace orvane::HTMLText {

// "&eacute;" and "&#233;" as "é". What is no known entity stays.
QString decodeEntities(const QString& text);

// A line for each paragraph, heading, list item and table row, without markup.
QString plain(const QString& html);

// What a page says: its article where it has one of some length, without scripts, menus and forms.
QString readable(const QString& html);

// All that a book or a letter says: only its table of contents and what is no text are left out.
QString document(const QString& html);

} // namespace orvane::HTMLText
