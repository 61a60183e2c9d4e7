// One of our icons, in one colour: an SVG in `icons/`, on a grid of 24 with lines 2.4 wide. The lines shrink more slowly than the
// icon, so that small icons stay clear. Decoration: the item around it has the name for screen readers.
//
//     OrvaneIcon { name: "arrow.up"; size: 12; weight: Font.Bold; color: OrvaneTheme.textSecondary }
#pragma once

#include "ui/theme/OrvaneTheme.h"

#include <QIcon>
#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class OrvaneIcon : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString name MEMBER m_name WRITE setName NOTIFY changed)
    // The font size of the text beside the icon.
    Q_PROPERTY(double size MEMBER m_size WRITE setSize NOTIFY changed)
    Q_PROPERTY(int weight MEMBER m_weight WRITE setWeight NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER m_color WRITE setColor NOTIFY changed)
    // The colour towards the lower right corner, if it differs.
    Q_PROPERTY(QColor secondColor MEMBER m_secondColor NOTIFY changed)

public:
    explicit OrvaneIcon(QQuickItem* parent = nullptr);

    void setName(const QString& name);
    void setSize(double size);
    void setWeight(int weight);
    void setColor(const QColor& color);

    void paint(QPainter* painter) override;

    static bool exists(const QString& name);
    // Orvane's own icon for the desktop, which shows on dark and on light panels.
    static QIcon mark();

Q_SIGNALS:
    void changed();

private:
    void refresh();

    QString m_name;
    double m_size = 12;
    int m_weight = QFont::DemiBold;
    QColor m_color = OrvaneTheme::textPrimary;
    QColor m_secondColor;
};

} // namespace orvane
