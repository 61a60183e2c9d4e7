/*
 * Walks once through the bytes of an RTF document and gathers the text that a reader would see.
 * Plain bytes collect in a buffer and are decoded together, while control words change the state
 * of the innermost group, add a character or hide the group. Groups form a stack on which each
 * begins as a copy of the one around it, so that leaving a group restores the earlier formatting.
 * The buffer is decoded with the state of the innermost group, so it is flushed before a group
 * opens or closes. Footnotes and text boxes are gathered apart and follow the next line break
 * outside them.
 */
#include "formats/RichText.h"

#include "base/Typesetting.h"
#include "formats/XMLText.h"

#include <QHash>
#include <QSet>
#include <QStringDecoder>

#include <algorithm>
#include <map>

namespace orvane {

namespace {

// Groups that hold no text of the document.
const QSet<QByteArray> hiddenGroups{
    "colortbl", "stylesheet", "info",    "pict",   "fldinst",    "objdata",  "header",
    "headerl",  "headerr",    "headerf", "footer", "footerl",    "footerr",  "footerf",
    "sn",       "sv",         "xe",      "tc",     "nonshppict", "rxe",      "annotation",
    "filetbl",  "bkmkstart",  "bkmkend", "atnid",  "atnauthor",  "atrfstart"};
// Texts beside the paragraph in which they are anchored.
const QSet<QByteArray> asides{"footnote", "shptxt"};

// Looked up after the words that obey handles itself, which is how "par" within a table becomes a
// blank instead of this line break.
const QHash<QByteArray, QString> characters{
    {"par", "\n"},      {"line", "\n"},     {"sect", "\n"},   {"page", "\n"},      {"column", "\n"},
    {"tab", "\t"},      {"cell", " | "},    {"row", "\n"},    {"emdash", "—"},     {"endash", "–"},
    {"bullet", "•"},    {"lquote", "‘"},    {"rquote", "’"},  {"nestcell", " | "}, {"nestrow", "\n"},
    {"ldblquote", "“"}, {"rdblquote", "”"}, {"emspace", " "}, {"enspace", " "},    {"qmspace", " "}};

// The code page of a font's character set.
int codePage(int charset) {
    static const std::map<int, int> pages{{0, 1252},   {128, 932},  {129, 949},  {134, 936},  {136, 950},
                                          {161, 1253}, {162, 1254}, {163, 1258}, {177, 1255}, {178, 1256},
                                          {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}};
    // With 0 for an unknown set, obey stores nothing for the font, and flush falls back to the
    // page of the whole document.
    auto page = pages.find(charset);
    return page == pages.end() ? 0 : page->second;
}

using Position = Typesetting::Position;

class Reader {
public:
    explicit Reader(QByteArrayView rtf) : m_rtf(rtf) {}

    QString run() {
        while (m_at < m_rtf.size()) {
            char c = m_rtf[m_at++];
            if (c == '{') {
                flush();
                // Bounds the stack when the input keeps opening groups. The text up to here is
                // still returned.
                if (m_groups.size() > 1000) break;
                // The copy also inherits being hidden, so nothing inside a hidden group is shown.
                // Being an aside is not inherited, because only the group that began the aside may
                // end it.
                m_groups.push_back(m_groups.back());
                m_groups.back().isAside = false;
                m_toSkip = 0;
                m_starts = true;
            } else if (c == '}') {
                endGroup();
            } else if (c == '\\') {
                readControl();
            } else if (c != '\r' && c != '\n') {
                addByte(c);
            }
        }
        while (m_groups.size() > 1) endGroup();
        flush();
        // The groups that the input left open are closed by now. What remains in m_after are
        // asides that no line break followed.
        auto text = (m_text + m_after).toStdString();
        return QString::fromStdString(XMLText::withTidyCells(text)).trimmed();
    }

private:
    struct Group {
        bool isHidden = false;
        bool isDeleted = false;
        // Formatted as hidden.
        bool isUnseen = false;
        std::optional<Typesetting::Position> position;
        bool isShown() const { return !isHidden && !isDeleted && !isUnseen; }
        bool isFontTable = false;
        bool isAside = false;
        bool isInTable = false;
        int font = -1;
        // How many replacement characters follow one that older programs cannot show.
        int substitutes = 1;
    };

    // Flushes while the group is still there, as the pending bytes need its font and position. The
    // outermost group stays even after a surplus "}", so that m_groups.back() remains valid.
    void endGroup() {
        flush();
        m_toSkip = 0;
        m_starts = false;
        if (m_groups.size() == 1) return;
        if (m_groups.back().isAside) {
            // Takes the text of the aside and puts back the text around it, which obey had set
            // apart.
            auto aside = std::exchange(m_text, std::move(m_outer.back()));
            m_outer.pop_back();
            m_after += aside.trimmed() + "\n";
        }
        m_groups.pop_back();
    }

    void readControl() {
        if (m_at == m_rtf.size()) return;
        char c = m_rtf[m_at++];
        if (!std::isalpha(static_cast<unsigned char>(c))) return readSymbol(c);
        auto start = m_at - 1;
        while (m_at < m_rtf.size() && std::isalpha(static_cast<unsigned char>(m_rtf[m_at]))) ++m_at;
        auto word = m_rtf.sliced(start, m_at - start).toByteArray();
        start = m_at;
        if (m_at < m_rtf.size() && m_rtf[m_at] == '-') ++m_at;
        while (m_at < m_rtf.size() && std::isdigit(static_cast<unsigned char>(m_rtf[m_at]))) ++m_at;
        bool hasNumber = false;
        int number = m_rtf.sliced(start, m_at - start).toInt(&hasNumber);
        if (m_at < m_rtf.size() && m_rtf[m_at] == ' ') ++m_at;
        obey(word, hasNumber ? std::optional(number) : std::nullopt);
    }

    void readSymbol(char c) {
        if (c == '\'') {
            auto hex = m_rtf.sliced(m_at, std::min<qsizetype>(2, m_rtf.size() - m_at));
            m_at += hex.size();
            // Goes to the buffer undecoded, because a character can take two of these: \'82\'a0 is
            // a single letter in code page 932.
            addByte(char(hex.toInt(nullptr, 16)));
        } else if (c == '*') {
            // Programs that do not know the next word must skip the group.
            m_isOptional = true;
        } else if (c == '\\' || c == '{' || c == '}') {
            addByte(c);
        } else if (c == '~') {
            add(" ");
        } else if (c == '_') {
            add("-");
        } else if (c == '\r' || c == '\n') {
            add("\n");
        }
    }

    void obey(const QByteArray& word, std::optional<int> number) {
        auto& group = m_groups.back();
        // Words that name the purpose of a group count only as its first word or after "\*". Both
        // flags are used up by the word that follows.
        bool isFirst = std::exchange(m_starts, false);
        bool isOptional = std::exchange(m_isOptional, false);
        if (isFirst || isOptional) {
            if (asides.contains(word) && !group.isHidden) {
                flush();
                group.isAside = true;
                // From here m_text holds only the aside, until endGroup swaps the texts back.
                m_outer.push_back(std::exchange(m_text, {}));
                return;
            }
            if (word == "fonttbl") group.isFontTable = true;
            // Both words come after "\*" but are known here, so that text within the shape is not
            // hidden with the unknown groups.
            bool isKnown = word == "shpinst" || word == "shprslt";
            if (hiddenGroups.contains(word) || group.isFontTable || (isOptional && !isKnown))
                group.isHidden = true;
        }
        if (word == "u" && number) {
            flush();
            // The number may be written as signed 16 bits: -3913 becomes the character 61623. The
            // count of replacements has to be set after add, which clears it.
            add(QChar(char16_t(*number)));
            m_toSkip = group.substitutes;
        } else if (word == "uc") {
            group.substitutes = std::clamp(number.value_or(1), 0, 100);
        } else if (word == "bin") {
            // Raw data may contain braces and backslashes, so it is stepped over without being
            // read, at most to the end of the input.
            m_at = std::min<qsizetype>(m_rtf.size(), m_at + std::max(0, number.value_or(0)));
        } else if (word == "ansicpg") {
            m_page = number.value_or(1252);
        } else if (word == "f" || word == "deff") {
            // The bytes before this word still belong to the old font.
            flush();
            group.font = number.value_or(-1);
        } else if (word == "fcharset") {
            // Works inside the hidden font table too, since hiding a group suppresses its text but
            // not its control words. "f" has set the font that this applies to.
            if (auto page = codePage(number.value_or(0))) m_fonts[group.font] = page;
        } else if (word == "deleted") {
            flush();
            group.isDeleted = number.value_or(1) != 0;
        } else if (word == "super" || word == "sub" || word == "nosupersub") {
            flush();
            group.position.reset();
            if (word != "nosupersub") group.position = word == "sub" ? Position::below : Position::above;
        } else if (word == "v" || word == "plain") {
            flush();
            group.isUnseen = word == "v" && number.value_or(1) != 0;
            if (word == "plain") group.position.reset();
        } else if (word == "intbl" || word == "pard") {
            group.isInTable = word == "intbl";
        } else if (word == "par" && group.isInTable) {
            // The paragraphs of a cell share its line.
            add(" ");
        } else if (auto found = characters.find(word); found != characters.end()) {
            add(*found);
        }
    }

    // Adds a character, or a part of one, in the current code page.
    void addByte(char c) {
        m_starts = false;
        if (m_toSkip > 0) {
            --m_toSkip;
        } else if (m_groups.back().isShown()) {
            m_bytes += c;
        }
    }

    void add(const QString& text) {
        flush();
        m_starts = false;
        m_toSkip = 0;
        if (!m_groups.back().isShown()) return;
        m_text += text;
        // A line break inside an aside releases nothing, as m_text is then the text of that aside.
        if (text == "\n" && m_outer.empty()) m_text += std::exchange(m_after, {});
    }

    void flush() {
        if (m_bytes.isEmpty()) return;
        auto font = m_fonts.find(m_groups.back().font);
        auto page = font == m_fonts.end() ? m_page : font->second;
        auto name = page == 65001 ? QByteArray("UTF-8") : "windows-" + QByteArray::number(page);
        QStringDecoder decoder(name.constData());
        // Without a decoder for the page, each byte becomes its Latin-1 character, which at least
        // keeps ASCII readable.
        auto text = decoder.isValid() ? QString(decoder(m_bytes)) : QString::fromLatin1(m_bytes);
        auto position = m_groups.back().position;
        m_text += position ? Typesetting::written(text, *position, m_text) : text;
        m_bytes.clear();
    }

    QByteArrayView m_rtf;
    qsizetype m_at = 0;
    std::vector<Group> m_groups{1};
    std::map<int, int> m_fonts;
    int m_page = 1252;

    QString m_text;
    // The texts around open asides, and asides that wait for their paragraph's end.
    std::vector<QString> m_outer;
    QString m_after;
    QByteArray m_bytes;
    int m_toSkip = 0;
    // Right after "{", and after "\*".
    bool m_starts = false;
    bool m_isOptional = false;
};

} // namespace

std::optional<QString> RichText::read(QByteArrayView rtf) {
    // The signature must be at the very first byte, so even a leading blank makes this return
    // nothing.
    if (!rtf.startsWith("{\\rtf")) return {};
    return Reader(rtf).run();
}

} // namespace orvane
