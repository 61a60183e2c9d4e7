// Puts letters back into their words. Where a font lacks accented letters, word processors take them from another one
// and write them after the rest of the line: "Nguy n Văn An ễ"; joined letters may have no name at all: "e ferry". A
// second program, which goes by where letters stand on the page, knows the words as people see them, but not which
// belong to one row or one column. So each line stays where it is, and gets its words from there.
#pragma once

#include <QByteArray>
#include <QElapsedTimer>
#include <QSet>
#include <QString>

#include <future>
#include <optional>
#include <vector>

namespace orvane {

class PDFLines {
public:
    // The second program reads at the same time as whoever calls this.
    explicit PDFLines(const QByteArray& pdf);

    QString mended(int page, const QString& text);
    // The lines of which the text lacks most words: what somebody typed into the fields of a form.
    QString unread(int page, const QString& text);
    // As the second program reads it; empty where it does not.
    QString wholePage(int page);
    // Letters that are drawn as one taken apart ("ﬁ").
    static QString withSingleLetters(QString text);

private:
    struct Page {
        explicit Page(const QString& text);
        // The words that are written with these letters, if there are any.
        QString find(const QString& letters) const;
        // Those that a broken line was, which stands after the line with the letters `before`, if they are more like it
        // than `likeness`.
        std::optional<QString> like(const QString& line, const QString& before, double& likeness) const;

        QString text;
        std::vector<QString> words;
        QSet<QString> known;
        // All of them without blanks, and where each begins there.
        QString letters;
        std::vector<qsizetype> starts;
    };
    static std::vector<Page> read(const QByteArray& pdf, const QStringList& options);
    // Waits for the second program.
    bool hasPage(int page);
    QString mendedLine(int page, const QString& line, const QString& before) const;

    // Once with the lines of columns whole, once with the rows of tables.
    std::future<std::vector<Page>> m_reading[2];
    std::vector<Page> m_pages[2];
    QElapsedTimer m_clock;
};

} // namespace orvane
