#include "ui/island/AnswerMarkup.h"

#include <QAbstractTextDocumentLayout>
#include <QRegularExpression>
#include <QTextDocument>
#include <QTextFrame>
#include <QTextTableFormat>

namespace orvane {

QString AnswerMarkup::html(const QString& markdown) {
    static const QRegularExpression emptyLines("\\n\\s*\\n");
    return Markdown::html(QString(markdown).replace(emptyLines, "\n"));
}

QVariantList AnswerMarkup::codeAreas(QQuickTextDocument* text) {
    QVariantList areas;
    auto* document = text->textDocument();
    for (auto* frame : document->rootFrame()->childFrames()) {
        // That of a table begins at its first cell.
        double padding = frame->frameFormat().toTableFormat().cellPadding();
        areas.append(document->documentLayout()->frameBoundingRect(frame).translated(-padding, -padding));
    }
    return areas;
}

} // namespace orvane
