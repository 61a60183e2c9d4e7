// The texts that people read, by key and language. They stand in Texts.inc, a row each; "%s" is the place of
// a text in them, "%d" that of a whole number.
//
//     L10n::text(L10n::Key::menuQuit, language)
//     L10n::format(L10n::Key::previewExpiresIn, language, {30})
#pragma once

#include "base/JsonValue.h"
#include "foundation/AppLanguage.h"

namespace orvane::L10n {

enum class Key {
#define ORVANE_TEXT(key, english, vietnamese) key,
#include "foundation/Texts.inc"
#undef ORVANE_TEXT
};

QString text(Key key, AppLanguage language);
// Fills the placeholders in one pass and in order, so that a "%" in a person's own words stays as it is.
QString format(Key key, AppLanguage language, const JsonArray& arguments);

QString name(Key key);
std::optional<Key> key(const QString& name);

} // namespace orvane::L10n
