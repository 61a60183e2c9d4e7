// The line drawings of the settings and the setup, in two colours: ink and the tint of the place.
//
//     OrvaneVectorMark { glyph: OrvaneGlyph.Privacy; tint: OrvanePalette.cyan; width: 20; height: 20 }
#pragma once

#include "ui/theme/OrvaneTheme.h"

#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class OrvaneGlyph : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    enum Glyph {
        Brand,
        General,
        Voice,
        Gestures,
        Safety,
        Privacy,
        Permissions,
        Model,
        About,
        Language,
        Speech,
        Accessibility,
        Microphone,
        Camera,
        Screen,
        Keyboard,
        Contacts,
        Reminders,
        Calendars,
        Automation,
        Keychain,
        Person,
        ThumbsUp,
        Stop,
    };
    Q_ENUM(Glyph)

    struct Match {
        Glyph glyph;
        QColor tint;
        bool operator==(const Match&) const = default;
    };
    // The drawing and the colour for a row that names an icon; the brand in the fallback colour for others.
    static Match matching(const QString& symbol, const QColor& fallback);
};

class OrvaneVectorMark : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int glyph MEMBER m_glyph NOTIFY changed)
    Q_PROPERTY(QColor tint MEMBER m_tint NOTIFY changed)
    Q_PROPERTY(bool dark MEMBER m_dark NOTIFY changed)

public:
    explicit OrvaneVectorMark(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

Q_SIGNALS:
    void changed();

private:
    int m_glyph = OrvaneGlyph::Brand;
    QColor m_tint = OrvanePalette::gold;
    bool m_dark = true;
};

} // namespace orvane
