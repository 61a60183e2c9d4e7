/*
 * Builds a Word document in memory: DocumentMarkup splits the text into lines, each line becomes
 * one paragraph of XML, and three parts go into a zip. There is no part for styles, so headings
 * get their look directly on their runs.
 */
#include "documents/Docx.h"

#include "documents/DocumentMarkup.h"
#include "documents/Zip.h"

namespace orvane {

using Kind = DocumentMarkup::Line::Kind;

const QString Docx::xmlDeclaration = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";

namespace {

// The part name here, the target in `relations` and the entry name in make() must all be
// word/document.xml, or Word cannot find the text.
const QString contentTypes =
    R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>)";
const QString relations =
    R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>)";
const QString documentStart =
    R"(<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>)";
// The section properties have to be the last element of the body, so they stand here and not in
// `documentStart`.
const QString documentEnd = "<w:sectPr/></w:body></w:document>";

// In half points.
int size(Kind kind) { return kind == Kind::heading3 ? 24 : kind == Kind::heading2 ? 28 : 36; }

QString written(const DocumentMarkup::Line& line) {
    // Ten points below each paragraph, or a letter would look like one block.
    QString paragraph = "<w:p><w:pPr>";
    // Keeps a heading on the same page as the paragraph after it. The format fixes the order of
    // these properties, with keepNext before spacing.
    if (line.isHeading()) paragraph += "<w:keepNext/>";
    paragraph += R"(<w:spacing w:after="200"/></w:pPr>)";
    for (const auto& run : line.runs) {
        paragraph += "<w:r>";
        if (line.isHeading()) {
            // A title or first heading gets 36, which is 18 points; the lower headings get 14 and
            // 12. Headings are bold throughout, so their runs' own isBold makes no difference.
            paragraph += "<w:rPr><w:b/><w:sz w:val=\"" + QString::number(size(line.kind)) + "\"/></w:rPr>";
        } else if (run.isBold) {
            paragraph += "<w:rPr><w:b/></w:rPr>";
        }
        // Without xml:space, Word would drop the space at the end of "Total: " before a bold "42".
        paragraph += "<w:t xml:space=\"preserve\">" + Docx::escape(run.text) + "</w:t></w:r>";
    }
    return paragraph + "</w:p>";
}

} // namespace

QString Docx::escape(const QString& text) {
    QString escaped;
    escaped.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        QChar c = text[i];
        // A character above U+FFFF, such as an emoji, takes two QChars, which are copied together.
        // Half a pair matches no branch below and is left out.
        bool isPair = c.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate();
        if (isPair) {
            escaped += c;
            escaped += text[++i];
        } else if (c == u'&') {
            escaped += "&amp;";
        } else if (c == u'<') {
            escaped += "&lt;";
        } else if (c == u'>') {
            escaped += "&gt;";
        } else if (c == u'"') {
            escaped += "&quot;";
        } else if ((c >= u' ' && !c.isSurrogate() && c < u'\uFFFE') || c == u'\t' || c == u'\n'
                   || c == u'\r') {
            // Control characters other than tab and line breaks never get here, nor do U+FFFE and
            // U+FFFF. One of them would make the whole part invalid XML.
            escaped += c;
        }
    }
    return escaped;
}

QByteArray Docx::make(const QString& text) {
    auto document = xmlDeclaration + documentStart;
    for (const auto& line : DocumentMarkup::lines(text)) document += written(line);
    return Zip::stored({{"[Content_Types].xml", (xmlDeclaration + contentTypes).toUtf8()},
                        {"_rels/.rels", (xmlDeclaration + relations).toUtf8()},
                        {"word/document.xml", (document + documentEnd).toUtf8()}});
}

} // namespace orvane
