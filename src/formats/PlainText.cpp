#include "formats/PlainText.h"

#include "base/Error.h"
#include "base/Files.h"

#include <QFile>
#include <QFileInfo>
#include <QStringDecoder>

#include <unicode/ucsdet.h>

#include <algorithm>
#include <memory>

#include <dlfcn.h>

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

// In the old Vietnamese encoding, most tones are separate characters after their vowel. In Western encodings the same
// bytes are letters, which can follow any other.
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

// Western text has single accented letters among plain ones. "Привет" has no plain letter.
static bool isWestern(const QByteArray& bytes) {
    qsizetype alone = 0, together = 0, run = 0;
    for (char c : bytes + ' ') {
        if (static_cast<unsigned char>(c) >= 0x80) {
            ++run;
        } else if (run > 0) {
            (run < 3 ? alone : together) += run;
            run = 0;
        }
    }
    return alone >= together;
}

// Russia had four encodings. Text in the wrong one has few of the most common Russian letters.
static std::optional<QString> russian(const QByteArray& bytes) {
    for (const char* name : {"windows-1251", "KOI8-R", "IBM866", "ISO-8859-5"}) {
        QStringDecoder decoder(name);
        QString text = decoder.isValid() ? decoder(bytes) : QString();
        auto foreign = std::ranges::count_if(text, [](QChar c) { return c.unicode() >= 0x80; });
        auto common =
            std::ranges::count_if(text, [](QChar c) { return QStringView(u"оеаинтсрвлкмдпуя").contains(c); });
        if (common * 10 > foreign * 6) return text;
    }
    return {};
}

// A function of the ICU that Qt has loaded. Its name ends in ICU's version, which differs between releases of Debian.
template <class Function>
static Function* ofICU(const char* name) {
    void* found = nullptr;
    for (int version = 199; !found && version > 0; --version)
        found = ::dlsym(RTLD_DEFAULT,
                        QByteArray(name).append('_').append(QByteArray::number(version)).constData());
    return reinterpret_cast<Function*>(found);
}

// Decodes old Japanese, Chinese and Korean encodings. Nothing when the encoding is not recognised.
static std::optional<QString> guessed(const QByteArray& bytes) {
    static auto* const open = ofICU<decltype(ucsdet_open)>("ucsdet_open");
    static auto* const close = ofICU<decltype(ucsdet_close)>("ucsdet_close");
    static auto* const setText = ofICU<decltype(ucsdet_setText)>("ucsdet_setText");
    static auto* const detect = ofICU<decltype(ucsdet_detect)>("ucsdet_detect");
    static auto* const getName = ofICU<decltype(ucsdet_getName)>("ucsdet_getName");
    if (!open || !close || !setText || !detect || !getName) return {};
    constexpr qsizetype enough = 64 << 10;
    auto status = U_ZERO_ERROR;
    std::unique_ptr<UCharsetDetector, decltype(close)> detector(open(&status), close);
    setText(detector.get(), bytes.constData(), int32_t(std::min(bytes.size(), enough)), &status);
    auto* found = detect(detector.get(), &status);
    auto* name = found ? getName(found, &status) : nullptr;
    if (!name || U_FAILURE(status)) return {};
    QStringDecoder decoder(name);
    if (!decoder.isValid()) return {};
    QString text = decoder(bytes);
    return decoder.hasError() ? std::nullopt : std::optional(text);
}

std::optional<QString> PlainText::decoded(const QByteArray& bytes) {
    bool isUtf16 = bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF");
    if (!isUtf16 && QByteArrayView(bytes).first(std::min<qsizetype>(bytes.size(), 8192)).contains('\0'))
        return {};
    QStringDecoder unicode(isUtf16 ? "UTF-16" : "UTF-8");
    QString text = unicode(bytes);
    // This Japanese encoding has only ASCII bytes, but begins with an escape sequence that no text contains.
    if (bytes.contains("\x1B$")) return QStringDecoder("ISO-2022-JP")(bytes);
    if (!unicode.hasError()) return text;
    if (isUtf16) return {};
    text = QStringDecoder("windows-1258")(bytes);
    if (!isVietnamese(text)) {
        if (!isWestern(bytes)) {
            if (auto text = russian(bytes)) return text;
            if (auto text = guessed(bytes)) return text;
        }
        text = QStringDecoder("windows-1252")(bytes);
    }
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
