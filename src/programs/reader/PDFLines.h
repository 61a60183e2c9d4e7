// Puts letters back into their words. Where a font lacks accented letters, word processors take them from another one
// and write them after the rest of the line: "Nguy n Văn An ễ". A second program, which goes by where letters stand on
// the page, knows the line as people see it.
#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

#include <vector>

namespace orvane {

class PDFLines {
public:
    explicit PDFLines(const QByteArray& pdf) : m_pdf(pdf) {}

    QString mended(int page, const QString& text);

private:
    // Its lines by their characters, whatever the order; and by their letters alone, empty where several have the same.
    struct Page {
        QHash<QString, QString> byCharacters;
        QHash<QString, QString> byLetters;
    };
    void read(const QStringList& options);

    const QByteArray& m_pdf;
    std::vector<Page> m_pages;
    bool m_isRead = false;
};

} // namespace orvane
