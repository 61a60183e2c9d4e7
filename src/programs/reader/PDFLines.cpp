#include "PDFLines.h"

#include "base/Text.h"

#include <QProcess>

#include <algorithm>

namespace orvane {

// An accented letter between blanks. Some are words ("ở"); such a line is looked up in vain and stays.
static bool hasLoneLetter(const QString& line) {
    for (const auto& word : line.split(' ', Qt::SkipEmptyParts)) {
        if (word.size() == 1 && word.front().isLetter() && word.front().unicode() >= 0xC0) return true;
    }
    return false;
}

static QString sorted(const QString& line, bool withDigits) {
    QString letters;
    for (QChar c : Text::composed(line)) {
        if (withDigits ? !c.isSpace() : c.isLetter()) letters += c;
    }
    std::sort(letters.begin(), letters.end());
    return letters;
}

QString PDFLines::mended(int page, const QString& text) {
    auto lines = text.split('\n');
    for (auto& line : lines) {
        if (!hasLoneLetter(line)) continue;
        if (!std::exchange(m_isRead, true)) {
            // Once with the rows of tables whole, once with the lines of columns.
            read({"-layout"});
            read({});
        }
        if (size_t(page) >= m_pages.size()) break;
        const auto& known = m_pages[size_t(page)];
        auto whole = known.byCharacters.value(sorted(line, true));
        // It may hold the number of a note as well, which here stands in a line of its own.
        if (whole.isEmpty()) whole = known.byLetters.value(sorted(line, false));
        auto all = sorted(whole, true), own = sorted(line, true);
        if (std::includes(all.begin(), all.end(), own.begin(), own.end())) line = whole;
    }
    return lines.join('\n');
}

void PDFLines::read(const QStringList& options) {
    QProcess converter;
    converter.start("pdftotext", options + QStringList{"-enc", "UTF-8", "-", "-"});
    converter.write(m_pdf);
    converter.closeWriteChannel();
    if (!converter.waitForFinished(10'000) || converter.exitCode() != 0) return;
    auto pages = QString::fromUtf8(converter.readAllStandardOutput()).split('\f');
    m_pages.resize(std::max(m_pages.size(), size_t(pages.size())));
    for (qsizetype page = 0; page < pages.size(); ++page) {
        for (const auto& line : pages[page].split('\n')) {
            auto plain = Text::composed(line.simplified());
            if (plain.isEmpty()) continue;
            auto& known = m_pages[size_t(page)];
            known.byCharacters.insert(sorted(plain, true), plain);
            auto letters = sorted(plain, false);
            bool isTaken = known.byLetters.contains(letters) && known.byLetters[letters] != plain;
            known.byLetters.insert(letters, isTaken ? "" : plain);
        }
    }
}

} // namespace orvane
