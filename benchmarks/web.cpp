// Measures turning pages into text. The worst pages of the largest size that is read may take no longer than others, and
// twice as long as those of half the size. An ordinary article is compared with libxml2.
#include "base/HTMLText.h"
#include "web/SearchProvider.h"

#include "support/Comparison.h"

#include <QCoreApplication>

#include <ctime>

#include <libxml/HTMLparser.h>

using namespace orvane;

namespace {

// Counts UTF-16 units of a QString, not bytes, and caps each built page; the second size is this
// divided by two, 750,000.
constexpr int longest = 1'500'000;

// The division drops the remainder, so a page ends on a whole piece and may be slightly short:
// "&#7871;" has 7 characters, which gives 214,285 copies and 1,499,995 characters. An empty piece
// would divide by zero.
QString repeated(const QString& piece, int length) { return piece.repeated(length / int(piece.size())); }

QString article() {
    QString html =
        "<!doctype html><html><head><title>Huế in the rain</title><style>p { margin: 0 }</style></head><body>"
        "<nav><ul>"
        + QString("<li><a href=\"/section\">Section</a></li>").repeated(40)
        + "</ul></nav><article><h1>Huế</h1>";
    for (int i = 0; i < 120; ++i) {
        html +=
            "<p class=\"text\">The river was <em>higher</em> than in any October since 1999, said <a "
            "href=\"https://news.example/people/lan\">Tr&#7847;n Lan</a> &mdash; and the bridges&nbsp;stayed "
            "closed until the evening of the third day, when the water went back.</p>\n<script>track("
            + QString::number(i) + ")</script>";
    }
    return html + "</article><footer>&copy; News</footer></body></html>";
}

// This thread's processor time, which a busy machine does not stretch.
Duration processorTime(const std::function<void()>& work) {
    // Reads the clock of the calling thread only, so `work` has to do its reading on this thread;
    // time spent on others would not be counted.
    auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    };
    auto start = now();
    work();
    return now() - start;
}

// The text of the whole page with its scripts, which is less work than ours.
qsizetype textLength(const QByteArray& html) {
    // The recover option makes libxml2 build a tree from faulty HTML too, and the no-network
    // option keeps it from fetching anything.
    auto* page =
        htmlReadMemory(html.constData(), int(html.size()), nullptr, "UTF-8",
                       HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET);
    // libxml2 allocates this string apart from the tree, so both need freeing. The length counts
    // UTF-8 bytes, not characters.
    auto* text = xmlNodeGetContent(xmlDocGetRootElement(page));
    auto length = xmlStrlen(text);
    xmlFree(text);
    xmlFreeDoc(page);
    return length;
}

} // namespace

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    Comparison bench("A page of 1.5 MB, beside one of half the size");
    const std::pair<const char*, QString> pieces[] = {
        {"only \"<\"", "<"},
        {"scripts that never end", "<script>"},
        {"tags that never end", "<nav "},
        {"blocks in blocks", "<nav><form><svg></nav></form>"},
        {"articles that never end", "<article>"},
        {"ends without a beginning", "</article></nav>"},
        {"links without an address", "<a href=\"\" "},
        {"links that never end", "<a href=\"http://a.example/\">"},
        {"only \"&\"", "&"},
        {"letters as numbers", "&#7871;"},
        {"numbers that never end", "&#1"},
        {"line breaks", "<br>\n"},
        {"tables in tables", "<table><tr><td>x"},
        {"rows in rows", "<div role=row><p role=cell>x"},
        {"cells over many others", "<tr><td rowspan=50 colspan=50>x"},
        {"hidden, and never closed", "<div hidden>"},
        {"raised numbers", "1<sup>2</sup>"},
    };
    for (const auto& [name, piece] : pieces) {
        auto whole = repeated(piece, longest), half = repeated(piece, longest / 2);
        // One measurement covers both readers, so a slow page in either one shows up in the sum.
        // The results are dropped.
        auto read = [](const QString& html) {
            HTMLText::readable(html);
            SearchProvider::results(html, QUrl("http://news.example/"));
        };
        // Time that grows with the length gives a ratio near 2 between the two sizes, and time
        // that grows with its square a ratio near 4, so 2.8 separates them with room for noise.
        // The lambdas hold `whole` and `half` by reference and must run before this pass of the
        // loop ends.
        bench.rowOfTimes(
            name, [&] { return processorTime([&] { read(whole); }); },
            [&] { return processorTime([&] { read(half); }); }, {.atMost = 30ms, .ratioAtMost = 2.8}, 15);
    }

    auto page = article();
    auto bytes = page.toUtf8();
    Comparison articles("An article of " + QString::number(bytes.size() / 1000) + " KB, beside libxml2");
    // Decoding the UTF-8 is part of our measured time, since libxml2 also starts from the bytes. A
    // ratio of 1 means no slower than libxml2.
    articles.row(
        "its text", [&] { HTMLText::readable(QString::fromUtf8(bytes)); }, [&] { textLength(bytes); },
        {.ratioAtMost = 1});
    return bench.exitCode() || articles.exitCode();
}
