// Markdown for the views.
#pragma once

#include "ui/island/Markdown.h"

#include <QObject>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class AnswerMarkup : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString html(const QString& markdown) { return Markdown::html(markdown); }
};

} // namespace orvane
