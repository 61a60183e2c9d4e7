/*
 * Declares the ways of sending, with their conversion to and from text.
 */
#pragma once

#include <QString>

#include <optional>

namespace orvane {

enum class SendKind { email, message, call, post };

QString rawValue(SendKind kind);
std::optional<SendKind> sendKind(const QString& rawValue);

} // namespace orvane
