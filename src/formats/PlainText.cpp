#include "formats/PlainText.h"

#include "base/Error.h"
#include "base/Files.h"

#include <QFile>
#include <QFileInfo>
#include <QStringDecoder>

namespace orvane {

static constexpr qint64 mostBytes = 64 << 20;

std::optional<QString> PlainText::read(const QString& path) {
    auto held = Files::hold(path);
    QFile file(Files::pathOf(held));
    // Reading a pipe would wait for somebody to write.
    if (!QFileInfo(file).isFile() || !file.open(QFile::ReadOnly)) return {};
    if (file.size() > mostBytes) throw Error(QFileInfo(path).fileName() + " is too large to be read.");
    return decoded(file.readAll());
}

// In the old encoding most tones are letters of their own, each after its vowel. Elsewhere the same bytes are Western
// letters, which follow any other.
static bool isVietnamese(const QString& text) {
    bool isLikely = false;
    QChar last;
    for (QChar c : text) {
        if (c.isMark() && !QStringView(u"aeiouyAEIOUYâăêôơưÂĂÊÔƠƯ").contains(last)) return false;
        if (c.isMark() || QStringView(u"đĐưƯ").contains(c)) isLikely = true;
        last = c;
    }
    return isLikely;
}

std::optional<QString> PlainText::decoded(const QByteArray& bytes) {
    bool isUtf16 = bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF");
    if (!isUtf16 && QByteArrayView(bytes).first(std::min<qsizetype>(bytes.size(), 8192)).contains('\0'))
        return {};
    QStringDecoder unicode(isUtf16 ? "UTF-16" : "UTF-8");
    QString text = unicode(bytes);
    if (!unicode.hasError()) return text;
    if (isUtf16) return {};
    text = QStringDecoder("windows-1258")(bytes);
    if (!isVietnamese(text)) text = QStringDecoder("windows-1252")(bytes);
    return text.normalized(QString::NormalizationForm_C);
}

QString PlainText::tidied(const QString& text) {
    QString tidy;
    tidy.reserve(text.size());
    int breaks = 0;
    for (QChar c : text) {
        if (c == u'\n') {
            while (tidy.endsWith(u' ') || tidy.endsWith(u'\t') || tidy.endsWith(u'\r')) tidy.chop(1);
            if (++breaks > 2) continue;
        } else if (c != u' ' && c != u'\t' && c != u'\r') {
            breaks = 0;
        }
        tidy += c;
    }
    return tidy.trimmed();
}

} // namespace orvane
