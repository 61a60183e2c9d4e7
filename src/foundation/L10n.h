// The texts that people read, by key and language. Texts.inc has one row for each. "%s" stands for a text, "%d" for a whole
// number.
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
// Fills the placeholders in one pass, so that a "%" in an argument stays as it is.
QString format(Key key, AppLanguage language, const JsonArray& arguments);

QString name(Key key);
std::optional<Key> key(const QString& name);

} // namespace orvane::L10n
