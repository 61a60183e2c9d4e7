// The text of documents that are archives of XML: Word, Excel, PowerPoint, OpenDocument and e-books. A document that
// cannot be read gives nothing; a damaged one gives the text before the damage.
#pragma once

#include "formats/Sheet.h"
#include "formats/XMLText.h"

namespace orvane::Office {

struct Pages {
    qsizetype count = 0;
    QString text;
};

std::optional<QString> word(const QString& path);
std::optional<Pages> slides(const QString& path);
std::optional<QString> openDocument(const QString& path);
std::optional<QString> epub(const QString& path);

struct Flat {
    // People's name for such a document.
    QString kind;
    QString text;
};
// Documents that are one XML file: OpenDocument, FictionBook, AbiWord and Office 2003. Nothing for any other XML.
std::optional<Flat> flat(const QByteArray& xml);

// `rowLimit`: for each sheet. Empty when it is no workbook of Excel or OpenDocument.
std::vector<Sheet> sheets(const QString& path, qsizetype rowLimit);
// Excel's as text, with the number of all sheets that the workbook lists.
std::optional<Pages> workbook(const QString& path, qsizetype rowLimit);

// The number that the last digits of a name form: 12 for "slide12.xml", 0 without digits.
qint64 number(const QString& name);

} // namespace orvane::Office
