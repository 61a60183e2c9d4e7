#include "base/Text.h"

#include <QRegularExpression>
#include <QTextBoundaryFinder>

#include <algorithm>

namespace orvane::Text {

namespace {

// Whether each code unit is a character of its own: Latin, Vietnamese included, punctuation, Chinese. Finding
// the boundaries of the rest is slow.
bool isPlain(QStringView text) {
    return std::all_of(text.begin(), text.end(), [](QChar character) {
        auto c = character.unicode();
        return (c < 0x300 && c != u'\r') || (c >= 0x1E00 && c < 0x1F00) || (c >= 0x2010 && c < 0x2028)
               || (c >= 0x2030 && c < 0x205F) || (c >= 0x20A0 && c < 0x20D0) || (c >= 0x4E00 && c < 0xA000);
    });
}

// The code unit at which character `count` begins, or the text's end.
qsizetype boundary(QStringView text, qsizetype count) {
    if (count <= 0) return 0;
    if (count >= text.size()) return text.size();
    if (isPlain(text.first(count + 1))) return count;
    // The finder reads all of its text, so it gets only as much as it probably needs. The start of a character does not
    // depend on what follows.
    for (auto size = 2 * count + 100;; size *= 2) {
        auto beginning = text.first(std::min(size, text.size()));
        QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, beginning);
        auto left = count;
        while (left > 0 && finder.toNextBoundary() > 0) --left;
        if (beginning.size() == text.size()) return left > 0 ? text.size() : finder.position();
        if (left == 0 && finder.position() + 1 < beginning.size()) return finder.position();
    }
}

// Qt moves the rest of the text for each character that it decomposes, so it gets short pieces. Each piece begins with a
// plain character, which never joins the one before it.
QString normalized(const QString& text, QString::NormalizationForm form) {
    constexpr qsizetype piece = 1000;
    if (text.size() <= piece) return text.normalized(form);
    QString all;
    all.reserve(text.size());
    for (qsizetype start = 0, end; start < text.size(); start = end) {
        end = std::min(start + piece, text.size());
        while (end < text.size() && text[end].unicode() >= 0x80) ++end;
        all += text.sliced(start, end - start).normalized(form);
    }
    return all;
}

bool isWordCharacter(char32_t c) { return QChar::isLetterOrNumber(c) || QChar::isMark(c); }

} // namespace

qsizetype length(const QString& text) {
    if (isPlain(text)) return text.size();
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    qsizetype count = 0;
    while (finder.toNextBoundary() > 0) ++count;
    return count;
}

bool isLongerThan(const QString& text, qsizetype limit) {
    return text.size() > limit && boundary(text, limit) < text.size();
}

QString first(const QString& text, qsizetype count) {
    auto end = boundary(text, count);
    return end == text.size() ? text : text.first(end);
}

QString last(const QString& text, qsizetype count) {
    if (count >= text.size()) return text;
    if (isPlain(text)) return text.last(std::max<qsizetype>(count, 0));
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    finder.toEnd();
    for (; count > 0; --count) {
        if (finder.toPreviousBoundary() <= 0) return text;
    }
    return text.sliced(finder.position());
}

QString shortened(const QString& text, qsizetype limit) {
    return isLongerThan(text, limit) ? first(text, limit - 1) + u'…' : text;
}

QString fold(const QString& text) {
    auto plain = std::all_of(text.begin(), text.end(), [](QChar c) { return c.unicode() < 0x80; });
    if (plain) return text.toCaseFolded().trimmed();
    QString folded;
    folded.reserve(text.size());
    for (QChar c : normalized(text, QString::NormalizationForm_D)) {
        switch (c.unicode()) {
        case 0x202A:
        case 0x202C:
        case 0x200E:
        case 0x200F:
            continue;
        case 0x00A0:
        case 0x202F:
            folded += u' ';
            continue;
        case 0x0110:
        case 0x0111:
            folded += u'd';
            continue;
        default:
            break;
        }
        if (c.category() != QChar::Mark_NonSpacing) folded += c;
    }
    // Composed again, because Korean syllables were taken apart too.
    return composed(folded.toCaseFolded().trimmed());
}

QString composed(const QString& text) { return normalized(text, QString::NormalizationForm_C); }

QString lower(const QString& text) { return composed(text.toLower()); }

QString trimmedSpaces(const QString& text) {
    auto isSpace = [](QChar c) { return c == u'\t' || c.category() == QChar::Separator_Space; };
    auto begin = std::find_if_not(text.begin(), text.end(), isSpace);
    auto end = std::find_if_not(text.rbegin(), std::make_reverse_iterator(begin), isSpace).base();
    return text.sliced(begin - text.begin(), end - begin);
}

std::vector<QString> words(const QString& text) {
    std::vector<QString> words;
    qsizetype start = -1;
    for (qsizetype i = 0; i < text.size();) {
        char32_t c = text[i].unicode();
        qsizetype size = 1;
        if (text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate()) {
            c = QChar::surrogateToUcs4(text[i], text[i + 1]);
            size = 2;
        }
        // A mark continues a word but never begins one: "✉️Send" is an envelope, its mark, and a word.
        if (isWordCharacter(c) && (start >= 0 || !QChar::isMark(c))) {
            if (start < 0) start = i;
        } else if (start >= 0) {
            words.push_back(text.sliced(start, i - start));
            start = -1;
        }
        i += size;
    }
    if (start >= 0) words.push_back(text.sliced(start));
    return words;
}

// Replaces gaps that would push the text after them out of sight with their length.
static QString withoutGaps(const QString& text) {
    const QString blank =
        "[\\t \\x{a0}\\x{ad}\\x{34f}\\x{115f}\\x{1160}\\x{1680}\\x{180e}\\x{2000}-\\x{200d}\\x{202f}"
        "\\x{205f}-\\x{2064}\\x{2800}\\x{3000}\\x{3164}\\x{feff}\\x{ffa0}]";
    static const QRegularExpression gap(blank + "{41,}+|(?:" + blank + "{0,40}+\\r?\\n){6,}+");
    QString shown;
    qsizetype from = 0;
    for (auto found = gap.globalMatch(text); found.hasNext();) {
        auto match = found.next();
        auto lines = match.capturedView().count('\n');
        auto count = QString::number(lines ? lines : match.capturedLength());
        shown += text.sliced(from, match.capturedStart() - from);
        shown += lines ? "\n[↵ × " + count + "]\n" : " [␣ × " + count + "] ";
        from = match.capturedEnd();
    }
    return shown + text.sliced(from);
}

// Invisible letters can carry a hidden message. A few are normal in text from a web page, and so are those that join
// letters or colour an emoji.
static const QRegularExpression& unseen() {
    // The flags of England, Scotland and Wales are written with letters that carry a text anywhere else.
    static const QRegularExpression letters(
        "\\x{1f3f4}[\\x{e0020}-\\x{e007e}]{5}\\x{e007f}(*SKIP)(*FAIL)|[\\x{e0000}-\\x{e007f}]|"
        "[\\x{ad}\\x{34f}\\x{115f}\\x{1160}\\x{17b4}\\x{17b5}\\x{180b}-\\x{180e}\\x{200b}\\x{2060}-\\x{2064}"
        "\\x{206a}-\\x{206f}\\x{3164}\\x{feff}\\x{ffa0}\\x{e0100}-\\x{e01ef}]"
        "|(?<![\\p{Arabic}\\p{Devanagari}\\p{Bengali}\\p{Tamil}\\p{Sinhala}\\p{So}\\x{fe0f}\\x{1f3fb}-\\x{"
        "1f3ff}])"
        "[\\x{200c}\\x{200d}]|(?<![\\p{So}\\p{Sm}\\p{Po}\\d])[\\x{fe00}-\\x{fe0f}]");
    return letters;
}

QString visible(QString text) { return text.remove(unseen()); }

static QString withoutUnseen(QString text) {
    constexpr int few = 8;
    int count = 0;
    for (auto all = unseen().globalMatch(text); count <= few && all.hasNext(); all.next()) ++count;
    return count > few ? text.replace(unseen(), "�") : text;
}

QString revealed(QString text) {
    static const QRegularExpression hidden(
        "(?!\\r\\n)[\\x00-\\x08\\x0b-\\x1f\\x7f-\\x9f\\x{61c}\\x{200e}\\x{200f}"
        "\\x{2028}-\\x{202e}\\x{2066}-\\x{2069}\\x{e0000}-\\x{e007f}]");
    return withoutUnseen(withoutGaps(text.replace(hidden, "�")));
}

bool hasWords(const QString& text, const QString& phrase) {
    auto wanted = words(phrase);
    if (wanted.empty()) return false;
    auto all = words(text);
    return std::search(all.begin(), all.end(), wanted.begin(), wanted.end()) != all.end();
}

QString joined(const std::vector<QString>& texts, const QString& separator) {
    QString all;
    for (const auto& text : texts) {
        if (&text != &texts.front()) all += separator;
        all += text;
    }
    return all;
}

} // namespace orvane::Text
