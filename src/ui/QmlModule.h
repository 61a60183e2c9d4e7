// Makes `import Orvane` work in an engine, in the language that was set last.
#pragma once

#include "foundation/AppLanguage.h"

class QQmlEngine;

namespace orvane {
class OrvaneTheme;
}

namespace orvane::QmlModule {

void add(QQmlEngine& engine);
void setLanguage(QQmlEngine& engine, AppLanguage language);
OrvaneTheme& theme(QQmlEngine& engine);

} // namespace orvane::QmlModule
