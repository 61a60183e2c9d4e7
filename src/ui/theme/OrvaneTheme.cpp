/*
 * Builds the fonts of the theme, picks the colour of a network state and keeps the two switches
 * that can change at run time. Both font builders end in setSize(), so a size means the same for
 * text and code. The setters emit the one shared signal, which makes QML read the switches and the
 * two ink colours again.
 */
#include "ui/theme/OrvaneTheme.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <QScreen>

#include <algorithm>

namespace orvane {

QColor OrvaneTheme::network(NetworkState state) {
    switch (state) {
    case NetworkState::online:
        return success;
    case NetworkState::offline:
        return sRgb(1, 1, 1, 0.45);
    case NetworkState::sealed:
        return approval;
    }
    return success;
}

// Font sizes are whole pixels or fractions of a typographic point, so this converts pixels to points.
static void setSize(QFont& font, double size) {
    QScreen* screen = QGuiApplication::primaryScreen();
    // 72 points make an inch: at 96 dots per inch, size 16 becomes 12 points. Without a screen, 96
    // is assumed.
    font.setPointSizeF(size * 72 / (screen ? screen->logicalDotsPerInchY() : 96));
}

QFont OrvaneTheme::font(double size, QFont::Weight weight, double tracking) {
    // Other fonts have the common emojis too, but without colours.
    QFont font(QStringList{"Inter", "Noto Color Emoji"});
    font.setWeight(weight);
    font.setLetterSpacing(QFont::AbsoluteSpacing, tracking);
    font.setHintingPreference(QFont::PreferNoHinting);
    setSize(font, size);
    return font;
}

QFont OrvaneTheme::mono(double size) {
    QFont font(QStringList{"JetBrains Mono", "DejaVu Sans Mono"});
    font.setWeight(QFont::Medium);
    font.setStyleHint(QFont::Monospace);
    font.setHintingPreference(QFont::PreferNoHinting);
    setSize(font, size);
    return font;
}

double OrvaneTheme::widest(const QStringList& texts, const QFont& font) {
    QFontMetricsF metrics(font);
    // An empty list gives 0.
    double width = 0;
    for (const auto& text : texts) width = std::max(width, metrics.horizontalAdvance(text));
    return width;
}

void OrvaneTheme::setReduceMotion(bool reduce) {
    // exchange() stores the new value and returns the old one, so setting the same value again
    // emits nothing.
    if (std::exchange(m_reduceMotion, reduce) != reduce) Q_EMIT changed();
}

void OrvaneTheme::setDark(bool dark) {
    if (std::exchange(m_dark, dark) != dark) Q_EMIT changed();
}

} // namespace orvane
