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

// A page that shows letters, of which its file does not say what they are: they come as controls, as other letters, or as
// none. Words of any language written in Latin letters have more vowels than that.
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

// Where a word was divided at a line's end.
const QRegularExpression& division() {
    static const QRegularExpression division(R"((?<=\p{L})-\n(?=\p{Ll}))",
                                             QRegularExpression::UseUnicodePropertiesOption);
    return division;
}

// Qt takes an unknown sign at the start of a page for a mark that all bytes stand the other way round.
QString inByteOrder(QString text) {
    constexpr QChar turnedLineFeed(0x0A00);
    if (!text.contains(turnedLineFeed)) return text;
    for (QChar& c : text) c = QChar(c.unicode() >> 8 | c.unicode() << 8);
    return text;
}

// Where the file does not say what some signs are, Qt leaves as many out at the end of the page. Such a sign after a letter
// is a hyphen.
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
        // Where hardly any word is divided, those that are have a hyphen of their own: "well-known".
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
