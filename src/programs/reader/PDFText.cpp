#include "PDFText.h"

#include "PDFLines.h"
#include "TextRecognition.h"
#include "base/Text.h"

#include <QBuffer>
#include <QElapsedTimer>
#include <QPdfDocument>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>

namespace orvane {

namespace {

// A page with no more text of its own than this is a picture with a stamp on it.
constexpr qsizetype fewCharacters = 24;
// Who waits for a document waits half a minute. Pages that come later keep the little text that they have.
constexpr qint64 recognitionEnds = 18'000;

// Joined letters taken apart ("ﬁ"), and words joined again that were divided at a line's end.
QString plain(QString text) {
    static const std::pair<QChar, const char*> joined[] = {
        {u'ﬀ', "ff"}, {u'ﬁ', "fi"}, {u'ﬂ', "fl"}, {u'ﬃ', "ffi"}, {u'ﬄ', "ffl"}, {u'ﬅ', "st"}, {u'ﬆ', "st"}};
    text.replace("\r\n", "\n");
    for (const auto& [letter, letters] : joined) text.replace(letter, letters);
    for (QChar hyphen : {u'\uFFFE', u'\u0002'}) {
        text.replace(hyphen + QString("\n"), "");
        text.remove(hyphen);
    }
    return text.trimmed();
}

class Pages {
public:
    Pages(const QByteArray& pdf, QPdfDocument& document, int recognizeUpTo) : m_document(document) {
        m_clock.start();
        PDFLines lines(pdf);
        for (int page = 0; page < document.pageCount(); ++page) {
            m_texts.push_back(lines.mended(page, plain(document.getAllText(page).text())));
            bool isPicture = !Text::isLongerThan(m_texts.back(), fewCharacters);
            auto size = document.pagePointSize(page);
            if (isPicture && size.width() > 0 && size.height() > 0 && int(m_pictures.size()) < recognizeUpTo)
                m_pictures.push_back(page);
        }
    }

    // On all processors: a page takes a second.
    void recognize() {
        auto count =
            std::min<size_t>({m_pictures.size(), std::max(1u, std::thread::hardware_concurrency()), 6});
        std::vector<std::thread> threads;
        for (size_t i = 0; i < count; ++i) threads.emplace_back([this] { recognizeSome(); });
        for (auto& thread : threads) thread.join();
    }

    QString text() const {
        if (m_texts.size() == 1) return m_texts.front();
        std::vector<QString> pages;
        for (const auto& text : m_texts)
            pages.push_back("— Page " + QString::number(pages.size() + 1) + " —\n" + text);
        return Text::joined(pages, "\n\n");
    }

private:
    void recognizeSome() {
        TextRecognition recognition;
        for (size_t i; (i = m_next++) < m_pictures.size();) {
            auto page = m_pictures[i];
            auto& own = m_texts[size_t(page)];
            if (m_clock.elapsed() > recognitionEnds) {
                if (own.isEmpty()) own = "(This page is a picture, and no time was left to read it.)";
                continue;
            }
            auto text = recognition.recognize(picture(page));
            if (Text::length(text) > Text::length(own)) own = text;
        }
    }

    QImage picture(int page) {
        std::lock_guard lock(m_drawing);
        auto size = m_document.pagePointSize(page);
        auto scale = std::min(2400 / std::max(size.width(), size.height()), 2.5);
        return m_document.render(page, (size * scale).toSize());
    }

    QPdfDocument& m_document;
    QElapsedTimer m_clock;
    std::vector<QString> m_texts;
    std::vector<int> m_pictures;
    std::atomic<size_t> m_next = 0;
    std::mutex m_drawing;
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
