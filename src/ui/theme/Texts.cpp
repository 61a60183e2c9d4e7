/*
 * Fills the property map that QML reads with the texts of one language, English until
 * setLanguage() is called again.
 */
#include "ui/theme/Texts.h"

#include "foundation/L10n.h"

namespace orvane {

Texts::Texts(QObject* parent) : QQmlPropertyMap(this, parent) { setLanguage(AppLanguage::en); }

void Texts::setLanguage(AppLanguage language) {
    // The included list expands to its keys here, so this array follows it.
    static constexpr L10n::Key keys[] = {
#define ORVANE_TEXT(key, english, vietnamese) L10n::Key::key,
#include "foundation/Texts.inc"
#undef ORVANE_TEXT
    };
    QVariantHash texts;
    for (L10n::Key key : keys) texts.insert(L10n::name(key), L10n::text(key, language));
    insert(texts);
}

} // namespace orvane
