#include "ui/island/AnswerMarkup.h"

#include <QAbstractTextDocumentLayout>
#include <QTextDocument>
#include <QTextFrame>
#include <QTextTableFormat>

namespace orvane {

QVariantList AnswerMarkup::codeAreas(QQuickTextDocument* text) {
    QVariantList areas;
    auto* document = text->textDocument();
    for (auto* frame : document->rootFrame()->childFrames()) {
        // The rectangle of a table begins at its first cell, inside the padding.
        double padding = frame->frameFormat().toTableFormat().cellPadding();
        areas.append(document->documentLayout()->frameBoundingRect(frame).translated(-padding, -padding));
    }
    return areas;
}

} // namespace orvane
