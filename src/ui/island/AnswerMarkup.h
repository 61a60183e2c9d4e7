// Markdown for the views.
#pragma once

#include "ui/island/Markdown.h"

#include <QObject>
#include <QVariantList>
#include <QtQml/qqmlregistration.h>
#include <QtQuick/QQuickItem>
#include <QtQuick/QQuickTextDocument>

namespace orvane {

class AnswerMarkup : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // For a card with few lines, none of which is empty.
    Q_INVOKABLE static QString html(const QString& markdown);
    Q_INVOKABLE static QString plain(const QString& markdown) { return Markdown::plain(markdown); }
    // Where the blocks of code stand, for a view that lays something behind them.
    Q_INVOKABLE static QVariantList codeAreas(QQuickTextDocument* text);
    // Qt draws of a text with more than 10,000 characters only what it believes to be in view, and of one that was there
    // before its list had a place often nothing. To be called whenever the text was set.
    Q_INVOKABLE static void drawWhole(QQuickItem* text) {
        text->setFlag(QQuickItem::ItemObservesViewport, false);
    }
};

} // namespace orvane
