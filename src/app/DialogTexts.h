// The Vietnamese texts of the dialog in which a file is saved. It is Qt's own, and Qt has none.
#pragma once

#include "foundation/LanguageMode.h"

#include <QTranslator>

namespace orvane {

class DialogTexts : public QTranslator {
public:
    explicit DialogTexts(const LanguageMode& language);

    bool isEmpty() const override { return false; }
    // Nothing where Qt's own text is right.
    QString translate(const char* context, const char* source, const char* explanation,
                      int count) const override;

private:
    const LanguageMode& m_language;
};

} // namespace orvane
