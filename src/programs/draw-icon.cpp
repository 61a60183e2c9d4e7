// draw-icon FILE.svg PICTURE.png SIDE: for desktops whose menus show no SVG.
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

int main(int count, char** arguments) {
    if (count != 4) return 2;
    QSvgRenderer drawing(QString::fromLocal8Bit(arguments[1]));
    int side = QByteArray(arguments[3]).toInt();
    QImage picture(side, side, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    drawing.render(&painter);
    painter.end();
    return drawing.isValid() && picture.save(arguments[2]) ? 0 : 1;
}
