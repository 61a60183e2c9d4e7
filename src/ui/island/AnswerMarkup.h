// Markdown for the views.
#pragma once

#include "ui/island/Markdown.h"

#include <QObject>
#include <QVariantList>
#include <QtQml/qqmlregistration.h>
#include <QtQuick/QQuickTextDocument>

namespace orvane {

class AnswerMarkup : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString html(const QString& markdown) { return Markdown::html(markdown); }
    Q_INVOKABLE static QString plain(const QString& markdown) { return Markdown::plain(markdown); }
    // The rectangles of code blocks, for a view that draws something behind them.
    Q_INVOKABLE static QVariantList codeAreas(QQuickTextDocument* text);
};

} // namespace orvane
