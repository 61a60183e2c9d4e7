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
// A reason that fits no category is shown itself, cleaned and shortened, if it reads like a sentence for people in their
// language.
QString message(const QString& rawReason, AppLanguage language);
QString message(const std::exception_ptr& error, AppLanguage language);
// Common failures of models and servers, in both languages. Absent for other reasons.
std::optional<QString> everyday(const QString& rawReason, AppLanguage language);
QString sanitize(const QString& text, const QString& home);

} // namespace orvane::UserFacingError
