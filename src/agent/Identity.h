// Small models sometimes introduce themselves as their maker's product. This recognises it, and has the words that Orvane
// uses for itself.
#pragma once

#include "agent/Creators.h"

namespace orvane::Identity {

// The reply speaks of the assistant itself as a vendor's model. What it says about others is no such claim, nor is
// anything when the person asked about models.
bool claimsBaseVendorIdentity(const QString& reply, const QString& personWords);

bool asksAboutCreator(const QString& personWords, const Creators& creators);

// The answer that stands in for a false one.
QString canonicalAnswer(const QString& personWords, AppLanguage language, const Creators& creators);
// Tells the model who it is.
QString correction(const QString& personWords, const Creators& creators);

} // namespace orvane::Identity
