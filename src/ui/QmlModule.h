// The views of Orvane for an engine: `import Orvane` works from then on, in the language that was set last.
#pragma once

#include "foundation/AppLanguage.h"

class QQmlEngine;

namespace orvane::QmlModule {

void add(QQmlEngine& engine);
void setLanguage(QQmlEngine& engine, AppLanguage language);

} // namespace orvane::QmlModule
