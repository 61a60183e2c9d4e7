// Masks contact data and secrets before a text is stored: "Write to an@example.com" becomes "Write to [email]".
#pragma once

#include <QString>

namespace orvane::Redactor {

QString redact(const QString& text);
// Secrets alone: passwords, keys, tokens, card and identity numbers.
QString redactSecrets(const QString& text);
bool containsSecret(const QString& text);

} // namespace orvane::Redactor
