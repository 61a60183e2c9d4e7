// The text of a PDF, page by page. Pages that are pictures go through text recognition.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace orvane {

struct PDFText {
    int pages = 0;
    QString text;

    // At most `recognizeUpTo` pages are recognised. Nothing when the bytes are no PDF, or one with a password.
    static std::optional<PDFText> read(const QByteArray& pdf, int recognizeUpTo);
};

} // namespace orvane
