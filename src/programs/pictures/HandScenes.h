// The card that a hand gesture opens, in all its states.
#pragma once

#include "foundation/AppLanguage.h"

#include <QVariantMap>

#include <functional>

namespace orvane::HandScenes {

using Take = std::function<void(const QString& name, const char* view, const QVariantMap& properties)>;

void takeAll(AppLanguage language, const Take& take);

} // namespace orvane::HandScenes
