// Every text of Orvane by its key, in the current language: `Texts.copy`. A new language shows at once.
#pragma once

#include "foundation/AppLanguage.h"

#include <QtQml/QQmlPropertyMap>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class Texts : public QQmlPropertyMap {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    explicit Texts(QObject* parent = nullptr);

    void setLanguage(AppLanguage language);
};

} // namespace orvane
