// The look that the island, the chat and every window share: colours, fonts, and what the desktop asks for.
//
//     Text { font: OrvaneTheme.body(13.5); color: OrvaneTheme.textPrimary }
#pragma once

#include "foundation/NetworkGate.h"

#include <QColor>
#include <QFont>
#include <QtQml/qqmlregistration.h>

namespace orvane {

constexpr QColor sRgb(float red, float green, float blue, float alpha = 1) {
    auto part = [](float value) { return int(value * 255 + 0.5f); };
    return QColor(part(red), part(green), part(blue), part(alpha));
}

class OrvaneTheme : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(QColor notchBlack MEMBER notchBlack CONSTANT)
    Q_PROPERTY(QColor surface MEMBER surface CONSTANT)
    Q_PROPERTY(QColor hairline MEMBER hairline CONSTANT)
    Q_PROPERTY(QColor innerHighlight MEMBER innerHighlight CONSTANT)
    Q_PROPERTY(QColor textPrimary MEMBER textPrimary CONSTANT)
    Q_PROPERTY(QColor textSecondary MEMBER textSecondary CONSTANT)
    Q_PROPERTY(QColor textTertiary MEMBER textTertiary CONSTANT)
    Q_PROPERTY(QColor listening MEMBER listening CONSTANT)
    Q_PROPERTY(QColor thinkingA MEMBER thinkingA CONSTANT)
    Q_PROPERTY(QColor thinkingB MEMBER thinkingB CONSTANT)
    Q_PROPERTY(QColor approval MEMBER approval CONSTANT)
    Q_PROPERTY(QColor success MEMBER success CONSTANT)
    Q_PROPERTY(QColor danger MEMBER danger CONSTANT)
    Q_PROPERTY(QColor music MEMBER music CONSTANT)
    Q_PROPERTY(bool reduceMotion READ reduceMotion WRITE setReduceMotion NOTIFY changed)
    Q_PROPERTY(bool dark READ isDark WRITE setDark NOTIFY changed)
    // The text colours of windows that follow the desktop's scheme: normal, and less important.
    Q_PROPERTY(QColor ink READ ink NOTIFY changed)
    Q_PROPERTY(QColor paleInk READ paleInk NOTIFY changed)

public:
    // Merges with the camera housing.
    static constexpr QColor notchBlack = sRgb(0, 0, 0);
    static constexpr QColor surface = sRgb(0.043, 0.047, 0.059);
    static constexpr QColor hairline = sRgb(1, 1, 1, 0.08);
    static constexpr QColor innerHighlight = sRgb(1, 1, 1, 0.1);
    static constexpr QColor textPrimary = sRgb(0.96, 0.96, 0.96);
    static constexpr QColor textSecondary = sRgb(0.96, 0.96, 0.96, 0.6);
    static constexpr QColor textTertiary = sRgb(0.96, 0.96, 0.96, 0.36);
    // One colour for each thing that Orvane can be doing.
    static constexpr QColor listening = sRgb(0.45, 0.8, 1);
    static constexpr QColor thinkingA = sRgb(0.62, 0.52, 1);
    static constexpr QColor thinkingB = sRgb(0.42, 0.7, 1);
    static constexpr QColor approval = sRgb(1, 0.75, 0.36);
    static constexpr QColor success = sRgb(0.4, 0.86, 0.62);
    static constexpr QColor danger = sRgb(1, 0.47, 0.47);
    static constexpr QColor music = sRgb(1, 0.45, 0.62);

    static QColor network(NetworkState state);

    // Sizes in points of the screen; fractions count. Tracking is the extra space between letters.
    Q_INVOKABLE static QFont body(double size) { return font(size, QFont::Normal); }
    Q_INVOKABLE static QFont caption(double size) { return font(size, QFont::Medium); }
    Q_INVOKABLE static QFont title(double size, double tracking = 0) {
        return font(size, QFont::DemiBold, tracking);
    }
    Q_INVOKABLE static QFont mono(double size);
    // The width of the longest text, for an item whose size must not change with its text.
    Q_INVOKABLE static double widest(const QStringList& texts, const QFont& font);
    Q_INVOKABLE static QColor faded(QColor color, double opacity) {
        color.setAlphaF(color.alphaF() * opacity);
        return color;
    }

    // Makes one of our colours readable as text on such a window.
    Q_INVOKABLE QColor readable(const QColor& color) const {
        return m_dark ? color.lighter(135) : color.darker(170);
    }

    bool reduceMotion() const { return m_reduceMotion; }
    void setReduceMotion(bool reduce);
    // The settings and the setup follow the desktop's scheme; island and chat are always dark.
    bool isDark() const { return m_dark; }
    void setDark(bool dark);
    QColor ink() const { return m_dark ? textPrimary : sRgb(0, 0, 0, 0.86f); }
    QColor paleInk() const { return m_dark ? textSecondary : sRgb(0, 0, 0, 0.58f); }

Q_SIGNALS:
    void changed();

private:
    static QFont font(double size, QFont::Weight weight, double tracking = 0);

    bool m_reduceMotion = false;
    bool m_dark = true;
};

// The brighter accents of the settings, the setup and their icon badges.
class OrvanePalette : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(QColor gold MEMBER gold CONSTANT)
    Q_PROPERTY(QColor cyan MEMBER cyan CONSTANT)
    Q_PROPERTY(QColor indigo MEMBER indigo CONSTANT)
    Q_PROPERTY(QColor emerald MEMBER emerald CONSTANT)
    Q_PROPERTY(QColor coral MEMBER coral CONSTANT)
    Q_PROPERTY(QColor amber MEMBER amber CONSTANT)
    Q_PROPERTY(QColor slate MEMBER slate CONSTANT)

public:
    static constexpr QColor gold = sRgb(0.96, 0.77, 0.35);
    static constexpr QColor cyan = sRgb(0.36, 0.88, 0.9);
    static constexpr QColor indigo = sRgb(0.43, 0.48, 1);
    static constexpr QColor emerald = sRgb(0.2, 0.83, 0.6);
    static constexpr QColor coral = sRgb(0.98, 0.44, 0.52);
    static constexpr QColor amber = sRgb(0.98, 0.65, 0.24);
    static constexpr QColor slate = sRgb(0.58, 0.64, 0.74);
};

} // namespace orvane
