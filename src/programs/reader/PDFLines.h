// Puts letters back into their words. If a font lacks accented letters, word processors take them from another font and
// write them after the rest of the line: "Nguy n Văn An ễ". Ligatures may be missing altogether: "e ferry". A second
// program goes by the positions of the letters, so it knows the words, but not which of them form a row or a column. So
// each line stays in its place, and gets its words from there.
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
    // Starts the second program, which reads in parallel.
    explicit PDFLines(const QByteArray& pdf);

    QString mended(int page, const QString& text);
    // The lines that are mostly missing from the text, such as the filled fields of a form.
    QString unread(int page, const QString& text);
    // The page as the second program reads it; empty if it cannot.
    QString wholePage(int page);
    // Splits ligatures such as "ﬁ" into their letters.
    static QString withSingleLetters(QString text);

private:
    struct Page {
        explicit Page(const QString& text);
        // The words that consist of exactly these letters, if there are any.
        QString find(const QString& letters) const;
        // The original words of a broken line, if they match better than `likeness`. `before`: the line before, in letters.
        std::optional<QString> like(const QString& line, const QString& before, double& likeness) const;

        QString text;
        std::vector<QString> words;
        QSet<QString> known;
        // All words without spaces, and where each word begins in that.
        QString letters;
        std::vector<qsizetype> starts;
    };
    static std::vector<Page> read(const QByteArray& pdf, const QStringList& options);
    // Waits for the second program.
    bool hasPage(int page);
    QString mendedLine(int page, const QString& line, const QString& before) const;

    // Read twice: once with whole lines of columns, once with whole rows of tables.
    std::future<std::vector<Page>> m_reading[2];
    std::vector<Page> m_pages[2];
    QElapsedTimer m_clock;
};

} // namespace orvane
