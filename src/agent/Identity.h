// Small models sometimes introduce themselves as their maker's product. This detects it, and has Orvane's own introduction.
#pragma once

#include "agent/Creators.h"

namespace orvane::Identity {

// Whether the reply calls the assistant itself a vendor's model. Statements about others do not count, and nothing does if
// the person asked about models.
bool claimsBaseVendorIdentity(const QString& reply, const QString& personWords);

bool asksAboutCreator(const QString& personWords, const Creators& creators);

// The answer that replaces a false one.
QString canonicalAnswer(const QString& personWords, AppLanguage language, const Creators& creators);
// Tells the model who it is.
QString correction(const QString& personWords, const Creators& creators);

} // namespace orvane::Identity
