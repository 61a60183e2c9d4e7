// Vietnamese texts for Qt's own save dialog. Qt has no Vietnamese translation.
#pragma once

#include "foundation/LanguageMode.h"

#include <QTranslator>

namespace orvane {

class DialogTexts : public QTranslator {
public:
    explicit DialogTexts(const LanguageMode& language);

    bool isEmpty() const override { return false; }
    // Returns an empty text where Qt's own is right.
    QString translate(const char* context, const char* source, const char* explanation,
                      int count) const override;

private:
    const LanguageMode& m_language;
};

} // namespace orvane
