/*
 * Repairs the text of a PDF by comparing it with two readings by pdftotext, which run in parallel
 * from the constructor on. Each reading is cut into pages, and each page is kept both as words and
 * as one string of letters, so that lines can be found again whatever their spaces and hyphens.
 * `mended` replaces broken lines, `unread` finds lines the text lacks, and `wholePage` hands out a
 * page as it is. All three wait for the readings through `hasPage`, and without them `mended`
 * returns its text unchanged while the others return nothing.
 */
#include "PDFLines.h"

#include "base/Text.h"

#include <QHash>
#include <QProcess>

#include <algorithm>
#include <functional>

namespace orvane {

namespace {

// Milliseconds. If nearly every line of a file is broken, some stay broken.
constexpr qint64 mendingEnds = 4'000;

// The text without spaces and hyphens, which depend on where its lines end.
QString lettersOf(const QString& text) {
    QString letters;
    letters.reserve(text.size());
    for (QChar c : text) {
        if (!c.isSpace() && c != u'-') letters += c;
    }
    return letters;
}

// Counts each letter, and each pair of neighbouring letters, in a text.
class Letters {
public:
    // One table holds both kinds of count. A single letter has a key up to 0xFFFF, and a pair has
    // its first letter in the upper 16 bits: "ab" counts 0x61, 0x62 and 0x00610062.
    explicit Letters(const QString& text) {
        QChar last;
        for (QChar c : text) {
            ++m_counts[c.unicode()];
            if (!last.isNull()) ++m_counts[quint32(last.unicode()) << 16 | c.unicode()];
            last = c;
        }
        m_size = text.size();
    }

    // Usually from 0 to 1; 0 if letters are missing. Any two lines of one language share most letters and reach about 0.5.
    double likeness(const Letters& whole) const {
        int common = 0, lost = 0;
        // `common` counts shared letters and pairs, but `lost` only single letters, since one
        // misplaced letter already breaks several pairs.
        for (auto each = m_counts.begin(); each != m_counts.end(); ++each) {
            auto both = std::min(each.value(), whole.m_counts.value(each.key()));
            common += both;
            if (each.key() <= 0xFFFF) lost += each.value() - both;
        }
        // More than a sixth of the letters is too much to lose: of 12 letters, 2 may be missing
        // from the other text, but not 3.
        if (lost * 6 > m_size) return 0;
        // The same letters in another order.
        if (lost == 0 && m_size == whole.m_size) return 1 + common;
        // The whole line may well have more letters.
        return common / (1.4 * double(m_size) + 0.6 * double(whole.m_size));
    }

private:
    QHash<quint32, int> m_counts;
    qsizetype m_size = 0;
};

// Indexes of words on a page; `end` is one past the last word.
struct Run {
    size_t first = 0, end = 0;
};

QString joined(const std::vector<QString>& words, Run run, const QString& separator) {
    QString text;
    for (auto word = run.first; word < run.end; ++word)
        text += (word == run.first ? "" : separator) + words[word];
    return text;
}

// The runs of about `length` letters that contain most of the wanted words.
std::vector<Run> runsWith(const QSet<QString>& wanted, qsizetype length, const std::vector<QString>& words) {
    std::vector<std::pair<int, Run>> runs;
    int found = 0;
    qsizetype size = 0;
    Run run;
    // The window grows by one word at its end and drops words at its start while the rest still
    // has `length` letters. With a length of 6 and words of 4, 3 and 5 letters, the third word
    // pushes out the first and leaves 8. The length must be above 0, or the window would shrink
    // past its own end.
    while (run.end < words.size()) {
        found += wanted.contains(words[run.end]);
        size += words[run.end++].size();
        while (size - words[run.first].size() >= length) {
            found -= wanted.contains(words[run.first]);
            size -= words[run.first++].size();
        }
        if (found > 0) runs.emplace_back(found, run);
    }
    constexpr size_t enough = 4;
    // Stable, so that among runs with equally many wanted words the earlier ones on the page win.
    std::ranges::stable_sort(runs, std::greater(), &std::pair<int, Run>::first);
    std::vector<Run> best;
    for (size_t i = 0; i < std::min(enough, runs.size()); ++i) best.push_back(runs[i].second);
    return best;
}

} // namespace

PDFLines::Page::Page(const QString& text) : text(text) {
    for (const auto& word : text.simplified().split(' ', Qt::SkipEmptyParts)) {
        words.push_back(word);
        known.insert(word);
        starts.push_back(letters.size());
        letters += lettersOf(word);
    }
    // One entry more than there are words, so that the end of the last word can be looked up like
    // any other border. "ab c-d" gives the letters "abcd" and the starts 0, 2 and 4.
    starts.push_back(letters.size());
}

QString PDFLines::Page::find(const QString& wanted) const {
    auto at = letters.indexOf(wanted);
    if (at < 0) return {};
    auto first = std::ranges::lower_bound(starts, at),
         end = std::ranges::lower_bound(starts, at + wanted.size());
    // The match must begin and end at borders of words. In "ab c-d", the letters "cd" give "c-d",
    // but "bc" begins inside a word and gives nothing.
    bool areWhole = *first == at && *end == at + wanted.size();
    return areWhole ? joined(words, {size_t(first - starts.begin()), size_t(end - starts.begin())}, " ")
                    : QString();
}

std::optional<QString> PDFLines::Page::like(const QString& line, const QString& before,
                                            double& likeness) const {
    auto own = line.split(' ');
    auto ownLetters = lettersOf(line);
    auto runs = runsWith({own.begin(), own.end()}, ownLetters.size(), words);
    // Lines mostly follow each other in both readings, so the words after the previous line are a
    // candidate even if they share no word with this one. For the first line `before` is empty,
    // which is found at 0, the start of the page.
    if (auto at = letters.indexOf(before); at >= 0) {
        at += before.size();
        auto place = [&](qsizetype offset) {
            // Leaves out the last entry, so an offset beyond the page gives the number of words
            // and not an index past it.
            return size_t(std::ranges::lower_bound(starts.begin(), starts.end() - 1, offset)
                          - starts.begin());
        };
        runs.push_back({place(at), place(at + ownLetters.size())});
    }
    const Letters broken(ownLetters);
    Run best;
    for (auto run : runs) {
        constexpr size_t around = 3;
        // A candidate is only roughly in place, so both of its borders are tried up to three words
        // further in each direction, with at least one word between them.
        for (auto first = run.first - std::min(run.first, around); first <= run.first + around; ++first) {
            auto last = std::min(words.size(), run.end + around);
            for (auto end = std::max(first + 1, run.end - std::min(run.end, around)); end <= last; ++end) {
                auto here = broken.likeness(Letters(lettersOf(joined(words, {first, end}, ""))));
                // `likeness` is both the mark to beat and the best result so far, and the caller
                // sees it raised.
                if (here <= likeness) continue;
                likeness = here;
                best = {first, end};
            }
        }
    }
    // In slanted text, the second program finds no whole words either.
    bool isWhole = best.end > 0 && best.end - best.first <= size_t(own.size());
    return isWhole ? std::optional(joined(words, best, " ")) : std::nullopt;
}

PDFLines::PDFLines(const QByteArray& pdf) {
    const QStringList options[] = {{}, {"-layout"}};
    // Launched explicitly as async, or the work might wait until the result is asked for. `read`
    // is static and gets its own copies of the arguments, so the threads share no members.
    // Destroying the object waits for both.
    for (int i = 0; i < 2; ++i) m_reading[i] = std::async(std::launch::async, read, pdf, options[i]);
}

bool PDFLines::hasPage(int page) {
    for (int i = 0; i < 2; ++i) {
        // A future gives its result only once and is invalid afterwards, so the pages are kept. A
        // failed reading has no pages, and then no page counts as present. Other methods index
        // both readings without a check and rely on this one.
        if (m_reading[i].valid()) m_pages[i] = m_reading[i].get();
        if (size_t(page) >= m_pages[i].size()) return false;
    }
    return true;
}

QString PDFLines::wholePage(int page) { return hasPage(page) ? m_pages[0][size_t(page)].text : QString(); }

QString PDFLines::mended(int page, const QString& text) {
    if (!hasPage(page)) return text;
    // The clock starts after the wait for pdftotext and runs on across pages, so the time limit
    // holds for the whole file.
    if (!m_clock.isValid()) m_clock.start();
    auto lines = text.split('\n');
    QString before;
    for (auto& line : lines) {
        // The words of the readings are composed and separated by single spaces, and the line must
        // be too, or equal words would not match.
        line = mendedLine(page, Text::composed(line).simplified(), before);
        before = lettersOf(line);
    }
    return lines.join('\n');
}

QString PDFLines::unread(int page, const QString& text) {
    if (!hasPage(page)) return {};
    auto own = text.simplified().split(' ');
    const QSet<QString> known(own.begin(), own.end());
    auto letters = lettersOf(text);
    auto isNew = [&](const QString& word) {
        // Short words turn up by chance, so they say nothing about a missing line. The text should
        // already be mended, or its broken words would appear here as new.
        if (word.size() < 3 || known.contains(word)) return false;
        auto wanted = lettersOf(word);
        // The second program returns upside-down text in reverse.
        auto turned = wanted;
        std::ranges::reverse(turned);
        return !letters.contains(wanted) && !letters.contains(turned);
    };
    QStringList lines;
    for (const auto& line : m_pages[0][size_t(page)].text.split('\n')) {
        auto words = line.simplified().split(' ');
        // Half of the words must be new: two of four, or three of five. An empty line has one
        // empty word, which is not new, so it is dropped.
        if (std::ranges::count_if(words, isNew) * 2 >= words.size()) lines.push_back(line.simplified());
    }
    return lines.join('\n');
}

QString PDFLines::mendedLine(int page, const QString& line, const QString& before) const {
    const auto &columns = m_pages[0][size_t(page)], &rows = m_pages[1][size_t(page)];
    auto isKnown = [&](const QString& word) {
        return columns.known.contains(word) || rows.known.contains(word);
    };
    // The steps go from cheap to costly: all words known, then the same letters elsewhere, then a
    // search by likeness. When time is up, only the last is skipped.
    if (line.isEmpty() || std::ranges::all_of(line.split(' '), isKnown)) return line;
    auto letters = lettersOf(line);
    // A line of hyphens has no letters to compare, and the search by likeness needs at least one.
    if (letters.isEmpty()) return line;
    for (auto* known : {&columns, &rows}) {
        if (auto whole = known->find(letters); !whole.isEmpty()) return whole;
    }
    if (m_clock.elapsed() > mendingEnds) return line;
    auto best = line;
    double likeness = 0.65;
    // The second reading has to beat the mark left by the first; otherwise the result so far
    // stays.
    for (auto* known : {&columns, &rows}) best = known->like(line, before, likeness).value_or(best);
    return best;
}

// The text from Qt and that from pdftotext both pass through here, so a ligature in one does not
// differ from plain letters in the other.
QString PDFLines::withSingleLetters(QString text) {
    // Ligatures in TeX's own fonts have only a number.
    static const std::pair<char16_t, const char*> joined[] = {
        {u'ﬀ', "ff"}, {u'ﬁ', "fi"}, {u'ﬂ', "fl"}, {u'ﬃ', "ffi"}, {u'ﬄ', "ffl"}, {u'ﬅ', "st"},
        {u'ﬆ', "st"}, {u'℃', "°C"}, {0x10, "“"},  {0x11, "”"},   {0x15, "–"},   {0x16, "—"},
        {0x1B, "ff"}, {0x1C, "fi"}, {0x1D, "fl"}, {0x1E, "ffi"}, {0x1F, "ffl"}};
    for (const auto& [letter, letters] : joined) text.replace(QChar(letter), letters);
    return text;
}

std::vector<PDFLines::Page> PDFLines::read(const QByteArray& pdf, const QStringList& options) {
    QProcess converter;
    converter.start("pdftotext", options + QStringList{"-enc", "UTF-8", "-", "-"});
    converter.write(pdf);
    // Tells pdftotext that its input is complete; it would otherwise keep waiting for more.
    converter.closeWriteChannel();
    if (!converter.waitForFinished(10'000) || converter.exitCode() != 0) return {};
    auto all = withSingleLetters(Text::composed(QString::fromUtf8(converter.readAllStandardOutput())));
    all.replace("-\n", "");
    std::vector<Page> pages;
    // Form feeds separate the pages. Empty pages are kept, so an index here is the page's number
    // counted from 0.
    for (const auto& text : all.split('\f')) pages.emplace_back(text);
    return pages;
}

} // namespace orvane
