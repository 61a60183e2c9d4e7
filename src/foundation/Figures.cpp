#include "foundation/Figures.h"

#include <QLocale>

namespace orvane {

static QLocale locale(AppLanguage language) {
    return QLocale(language == AppLanguage::vi ? QLocale::Vietnamese : QLocale::English);
}

QString Figures::number(double value, int decimals, AppLanguage language) {
    return locale(language).toString(value, 'f', decimals);
}

QString Figures::gigabytes(double value, AppLanguage language) { return number(value, 1, language) + " GB"; }

QString Figures::size(qint64 bytes, int decimals, AppLanguage language) {
    return locale(language).formattedDataSize(bytes, decimals, QLocale::DataSizeSIFormat);
}

// In English the month has its name, because digits alone are ambiguous.
QString Figures::day(QDate date, AppLanguage language) {
    return locale(language).toString(date, language == AppLanguage::vi ? "dd/MM/yyyy" : "MMM d, yyyy");
}

QString Figures::dayOfYear(QDate date, AppLanguage language) {
    return locale(language).toString(date, language == AppLanguage::vi ? "dd/MM" : "MMM d");
}

QString Figures::time(QTime time, AppLanguage language) {
    return locale(language).toString(time, language == AppLanguage::vi ? "HH:mm" : "h:mm AP");
}

} // namespace orvane
