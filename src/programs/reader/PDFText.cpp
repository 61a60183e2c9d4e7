#include "PDFText.h"

#include "PDFLines.h"
#include "TextRecognition.h"
#include "base/Text.h"

#include <QBuffer>
#include <QPdfDocument>
#include <QRegularExpression>

#include <algorithm>

namespace orvane {

namespace {

// A page with no more text of its own than this is a picture with a stamp on it.
constexpr qsizetype fewCharacters = 24;

// Whether the file does not say what its letters are: they come as control characters, as other letters or not at all. Text
// in any language with Latin letters has more vowels than this.
bool isGarbled(const QString& text) {
    int signs = 0, unknown = 0, letters = 0, vowels = 0;
    for (QChar c : text) {
        if (c.isSpace()) continue;
        ++signs;
        auto category = c.category();
        if (c == QChar::ReplacementCharacter || category == QChar::Other_Control
            || category == QChar::Other_PrivateUse || category == QChar::Other_NotAssigned)
            ++unknown;
        if (c.script() != QChar::Script_Latin) continue;
        ++letters;
        auto parts = c.decomposition();
        auto base = (parts.isEmpty() ? c : parts.front()).toLower();
        if (QStringView(u"aeiouyâăêôơư").contains(base)) ++vowels;
    }
    return unknown * 10 > signs || (letters > 40 && letters * 2 > signs && vowels * 4 < letters);
}

// A word that is divided at the end of a line.
const QRegularExpression& division() {
    static const QRegularExpression division(R"((?<=\p{L})-\n(?=\p{Ll}))",
                                             QRegularExpression::UseUnicodePropertiesOption);
    return division;
}

// Qt takes an unknown character at the start of a page for a byte order mark, and swaps all bytes.
QString inByteOrder(QString text) {
    constexpr QChar turnedLineFeed(0x0A00);
    if (!text.contains(turnedLineFeed)) return text;
    for (QChar& c : text) c = QChar(c.unicode() >> 8 | c.unicode() << 8);
    return text;
}

// If a file does not identify some characters, Qt drops as many from the end of a page. After a letter, they are hyphens.
bool isCut(const QString& text) {
    static const QRegularExpression unknownSign(R"((^|[\s\x{FFFE}])\x{FFFE})");
    return text.contains(unknownSign);
}

QString plain(QString text) {
    text.replace("\r\n", "\n");
    for (QChar hyphen : {u'\uFFFE', u'\u0002'}) {
        text.replace(hyphen + QString("\n"), "-\n");
        text.remove(hyphen);
    }
    return PDFLines::withSingleLetters(text).trimmed();
}

class Pages {
public:
    Pages(const QByteArray& pdf, QPdfDocument& document, int recognizeUpTo) : m_document(document) {
        PDFLines lines(pdf);
        qsizetype lineCount = 0, divisions = 0;
        for (int page = 0; page < document.pageCount(); ++page) {
            auto text = inByteOrder(document.getAllText(page).text());
            if (isCut(text)) {
                if (auto whole = lines.wholePage(page); !isGarbled(whole)) text = whole;
            }
            m_texts.push_back(plain(text));
            lineCount += m_texts.back().count('\n');
            divisions += m_texts.back().count(division());
        }
        // If hardly any word is divided, the hyphens at line ends belong to their words: "well-known".
        bool areDivided = divisions > 1 && divisions * 40 > lineCount;
        for (int page = 0; page < document.pageCount(); ++page) {
            auto& text = m_texts[size_t(page)];
            text.replace(division(), areDivided ? "" : "-");
            if (!isGarbled(text)) {
                text = lines.mended(page, text);
                auto typed = lines.unread(page, text);
                if (!typed.isEmpty() && !isGarbled(typed)) text += "\n" + typed;
            }
            bool isPicture = !Text::isLongerThan(text, fewCharacters) || isGarbled(text);
            auto size = document.pagePointSize(page);
            if (isPicture && size.width() > 0 && size.height() > 0 && int(m_pictures.size()) < recognizeUpTo)
                m_pictures.push_back(page);
        }
    }

    void recognize() {
        auto picture = [this](size_t place) { return draw(m_pictures[place]); };
        auto texts = TextRecognition::recognizeAll(m_pictures.size(), picture);
        for (size_t i = 0; i < texts.size(); ++i) {
            auto& own = m_texts[size_t(m_pictures[i])];
            auto text = texts[i].value_or(own.isEmpty() ? TextRecognition::noTime : "");
            if (Text::length(text) > (isGarbled(own) ? 0 : Text::length(own))) own = text;
        }
    }

    QString text() const {
        if (m_texts.size() == 1) return m_texts.front();
        std::vector<QString> pages;
        for (const auto& text : m_texts)
            pages.push_back("— Page " + QString::number(pages.size() + 1) + " —\n" + text);
        return Text::joined(pages, "\n\n");
    }

private:
    QImage draw(int page) {
        auto size = m_document.pagePointSize(page);
        auto scale = std::min(2400 / std::max(size.width(), size.height()), 2.5);
        return m_document.render(page, (size * scale).toSize());
    }

    QPdfDocument& m_document;
    std::vector<QString> m_texts;
    std::vector<int> m_pictures;
};

} // namespace

std::optional<PDFText> PDFText::read(const QByteArray& pdf, int recognizeUpTo) {
    QBuffer bytes;
    bytes.setData(pdf);
    bytes.open(QBuffer::ReadOnly);
    QPdfDocument document;
    document.load(&bytes);
    if (document.status() != QPdfDocument::Status::Ready) return {};
    Pages pages(pdf, document, recognizeUpTo);
    pages.recognize();
    return PDFText{document.pageCount(), pages.text()};
}

} // namespace orvane
