// Failures as people read them: one of nine sentences in their language, never an internal dump.
#pragma once

#include "foundation/AppLanguage.h"

#include <exception>
#include <optional>

namespace orvane::UserFacingError {

enum class Category {
    offline,
    timeout,
    diskFull,
    airGapSealed,
    checksumMismatch,
    permissionDenied,
    memoryPressure,
    cancelled,
    generic,
};

Category classify(const QString& rawReason);
Category classify(const std::exception_ptr& error);

QString localizedMessage(Category category, AppLanguage language);
// What fits no category is shown itself, cleaned and shortened, when it reads like a sentence for people, in
// their language.
QString message(const QString& rawReason, AppLanguage language);
QString message(const std::exception_ptr& error, AppLanguage language);
// What goes wrong now and then with models and servers, told in both languages; nothing for other reasons.
std::optional<QString> everyday(const QString& rawReason, AppLanguage language);
QString sanitize(const QString& text, const QString& home);

} // namespace orvane::UserFacingError
