#include "ui/island/AnswerMarkup.h"

#include <QAbstractTextDocumentLayout>
#include <QRegularExpression>
#include <QTextDocument>
#include <QTextFrame>

namespace orvane {

QString AnswerMarkup::html(const QString& markdown) {
    static const QRegularExpression emptyLines("\\n\\s*\\n");
    return Markdown::html(QString(markdown).replace(emptyLines, "\n"));
}

QVariantList AnswerMarkup::codeAreas(QQuickTextDocument* text) {
    QVariantList areas;
    auto* document = text->textDocument();
    for (auto* frame : document->rootFrame()->childFrames())
        areas.append(document->documentLayout()->frameBoundingRect(frame));
    return areas;
}

} // namespace orvane
