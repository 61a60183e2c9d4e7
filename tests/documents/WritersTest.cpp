// What Orvane writes, as other programs read it.
#include "documents/DocumentMarkup.h"
#include "documents/Docx.h"
#include "documents/Pdf.h"
#include "documents/Xlsx.h"
#include "documents/Zip.h"
#include "formats/ZipReader.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"

#include <QProcess>

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;

// Standard output and errors are joined, so a complaint by the program shows up in the text that
// is compared. The arguments go to the program without a shell, so paths need no quotes.
static QString run(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished(-1);
    return QString::fromUtf8(process.readAllStandardOutput() + process.readAllStandardError());
}

TEST(ZipTest, OthersOpenItsArchives) {
    TemporaryFolder folder;
    // CBF43926 is the well-known check value of CRC-32 for these nine digits. An archive without
    // entries is just the 22 bytes of its end record.
    EXPECT_EQ(Zip::crc32("123456789"), 0xCBF43926u);
    EXPECT_EQ(Zip::stored({}).size(), 22);
    auto archive =
        Zip::stored({{"word/a.xml", "one"}, {"Tiếng Việt.txt", ""}, {"b", QByteArray(100'000, 'x')}});
    Files::write(folder.path("a.zip"), archive);
    // testzip reads the entries and compares their checksums; None means that no bad one was
    // found.
    EXPECT_EQ(run("python3", {"-c",
                              "import sys, zipfile; z = zipfile.ZipFile(sys.argv[1]); print(z.testzip(), "
                              "[(i.filename, i.file_size) for i in z.infolist()])",
                              folder.path("a.zip")}),
              "None [('word/a.xml', 3), ('Tiếng Việt.txt', 0), ('b', 100000)]\n");
}

TEST(MarkdownTest, ReadsHeadingsPointsAndBoldWords) {
    using Kind = DocumentMarkup::Line::Kind;
    using Run = DocumentMarkup::Run;
    auto read = [](const QString& text) {
        QString all;
        for (const auto& line : DocumentMarkup::lines(text)) {
            // The number of the kind picks the sign, so the order of Line::Kind counts: title,
            // three headings, point, plain line.
            all += QString("t123-.")[int(line.kind)];
            for (const auto& run : line.runs) all += run.isBold ? "*" + run.text + "*" : run.text;
            all += "\n";
        }
        return all;
    };
    struct Case {
        const char* text;
        const char* lines;
    };
    // The first line is a title only when the next is quite empty; one with a blank and a tab is
    // not enough. Two stars open bold words just before a word, which is why 2**10 and 2 ** 10
    // stay as they are, and bold that is not closed runs to the end of the line. A heading needs a
    // space after its signs, and four signs make none.
    const Case cases[] = {
        {"Report\n\nFirst line", "tReport\n.First line\n"},
        {"Report\nSecond line", ".Report\n.Second line\n"},
        {"\r\n\r\n# Sales\r\n- **North**: 12\n\n\n\n## Next\n### Then\n#### no\n",
         "1Sales\n-• *North*: 12\n2Next\n3Then\n.#### no\n"},
        {"#Notes", ".#Notes\n"},
        {"* one\n\ntwo", "-• one\n.two\n"},
        {"a\n \t\n  **open to the end", ".a\n.*open to the end*\n"},
        {"a\n2**10, 2 ** 10 and (a+b)**2 are **1024** and more",
         ".a\n.2**10, 2 ** 10 and (a+b)**2 are *1024* and more\n"},
        {"", ""},
        {" \n\n ", ""},
    };
    for (const auto& [text, lines] : cases) EXPECT_EQ(read(text), lines) << text;
    EXPECT_THAT(DocumentMarkup::runs("Total: **42** items"),
                ElementsAre(Run{"Total: "}, Run{"42", true}, Run{" items"}));
    EXPECT_THAT(DocumentMarkup::runs("****"), ElementsAre(Run{"****"}));
    EXPECT_EQ(DocumentMarkup::lines("## x").front().kind, Kind::heading2);
}

TEST(DocxTest, WritesAParagraphForEachLine) {
    // XML 1.0 has no place for the sign \x01, even escaped, so it must be dropped or the document
    // could not be parsed.
    auto package = ZipReader::open(Docx::make("Report\n\nA & B <c> \"d\"\x01 is **bold**"));
    ASSERT_TRUE(package);
    EXPECT_THAT(package->names(), ElementsAre("[Content_Types].xml", "_rels/.rels", "word/document.xml"));
    auto document = QString::fromUtf8(*package->data("word/document.xml"));
    // The size is in half points, so 36 is 18 points. Without xml:space the blank before the bold
    // word could be lost, and keepNext holds the title on the page of the text below it.
    EXPECT_TRUE(document.contains(
        R"(<w:body><w:p><w:pPr><w:keepNext/><w:spacing w:after="200"/></w:pPr><w:r><w:rPr><w:b/><w:sz w:val="36"/></w:rPr><w:t xml:space="preserve">Report</w:t></w:r></w:p>)"
        R"(<w:p><w:pPr><w:spacing w:after="200"/></w:pPr><w:r><w:t xml:space="preserve">A &amp; B &lt;c&gt; &quot;d&quot; is </w:t></w:r>)"
        R"(<w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">bold</w:t></w:r></w:p><w:sectPr/></w:body>)"))
        << qPrintable(document);
}

TEST(XlsxTest, ReadsTablesHoweverTheyAreWritten) {
    using Row = std::vector<QString>;
    struct Case {
        const char* text;
        std::vector<Row> rows;
    };
    // Quotes count only where a cell begins, so the inch sign in 5" pipe stays, and a quote
    // without its partner does not swallow the next line. In a Markdown table the line of dashes
    // is dropped, and a bar after a backslash is plain text.
    const Case cases[] = {
        {"| Name | Amount |\r\n|---|---:|\r\n| An | 1200 |", {{"Name", "Amount"}, {"An", "1200"}}},
        {"Sales\n|  | Q1 |\n||2|", {{"Sales"}, {"", "Q1"}, {"", "2"}}},
        {"| a \\| b | c\\| |", {{"a | b", "c|"}}},
        {"a,b\n\"x, y\",2", {{"a", "b"}, {"x, y", "2"}}},
        {"a, \"b, c\" ,d", {{"a", "b, c ", "d"}}},
        {"note,\"a|b\"", {{"note", "a|b"}}},
        {"\tQ1\tQ2\nAn\t1,5\t", {{"", "Q1", "Q2"}, {"An", "1,5", ""}}},
        {"5\" pipe,\"6\" wide\n7,8", {{"5\" pipe", "6 wide"}, {"7", "8"}}},
        {"a,\"never closed\nb,c", {{"a", "\"never closed"}, {"b", "c"}}},
        {"\"one\ntwo\",\"say \"\"hi\"\"\"", {{"one\ntwo", "say \"hi\""}}},
        {"Món;Giá\nTrà;12,5\nCơm;35,0", {{"Món", "Giá"}, {"Trà", "12,5"}, {"Cơm", "35,0"}}},
        {"\n\n", {}},
    };
    for (const auto& [text, rows] : cases) EXPECT_EQ(Xlsx::parseRows(text), rows) << text;
    // There are 26 + 26 * 26 = 702 names of one or two letters, so counting from 0, 701 is ZZ and
    // 702 is AAA.
    EXPECT_EQ(Xlsx::columnName(0) + Xlsx::columnName(25) + Xlsx::columnName(26) + Xlsx::columnName(701)
                  + Xlsx::columnName(702),
              "AZAAZZAAA");
}

TEST(XlsxTest, WritesNumbersOnlyWhereNothingIsLost) {
    auto sheet = [](const QString& cell) {
        // The tab after x settles the separator, so the comma in 1,200 does not split the cell,
        // and what is tested lands in B1.
        auto package = ZipReader::open(Xlsx::make("x\t" + cell));
        return QString::fromUtf8(*package->data("xl/worksheets/sheet1.xml"));
    };
    for (auto number : {"0", "0.5", "-0.5", "12", " 42 ", "1e3", ".5", "123456789012345"})
        EXPECT_TRUE(sheet(number).contains("<c r=\"B1\"><v>" + QString(number).trimmed() + "</v></c>"))
            << number;
    // As numbers, 007 would lose its zeros, +84901234567 its plus, and the sixteen digits their
    // last one, since spreadsheets keep fifteen.
    for (auto text : {"007", "-007", "1,200", "$5", "12%", "N/A", "inf", "nan", "0x1F", "+84901234567",
                      "1234567890123456", "1-2", "e5", "-"})
        EXPECT_TRUE(sheet(text).contains("<c r=\"B1\" t=\"inlineStr\"><is><t xml:space=\"preserve\">"
                                         + QString(text)))
            << text;
}

// Programs that do not find the height of a row would let its lines cover those above.
TEST(XlsxTest, ARowIsAsHighAsItsLongestText) {
    QString text = "short\tone\ntwo\n" + QString("word ").repeated(30) + "\t1\n\"a\nb\"\t2";
    auto package = ZipReader::open(Xlsx::make(text));
    auto sheet = QString::fromUtf8(*package->data("xl/worksheets/sheet1.xml"));
    // The 150 signs of the long text take three lines of 15 points, hence 45, and the quoted break
    // gives two lines, hence 30. Style 1 goes to the whole row, even to the number in B4.
    for (auto part :
         {"<row r=\"1\">", "<row r=\"3\" ht=\"45\"><c r=\"A3\" s=\"1\" t=\"inlineStr\">",
          "<row r=\"4\" ht=\"30\"><c r=\"A4\" s=\"1\" t=\"inlineStr\">", "<c r=\"B4\" s=\"1\"><v>2</v>"})
        EXPECT_TRUE(sheet.contains(part)) << part << qPrintable(sheet);
}

TEST(PdfTest, NothingIsLostAndNothingWrittenTwice) {
    TemporaryFolder folder;
    auto read = [&](const QString& text) {
        Files::write(folder.path("a.pdf"), Pdf::make(text));
        return run("pdftotext", {folder.path("a.pdf"), "-"});
    };
    EXPECT_EQ(read("").trimmed(), "") << "one empty page";
    // These words hold ffi, fi and fl, which many fonts draw as one glyph; the text must still
    // come out as single letters.
    auto page =
        read("Báo cáo quý\n\nThe office finds five **efficient** flows: 12:30, Nguyễn Thị Thủy.\n- một điểm");
    EXPECT_EQ(page.simplified(),
              "Báo cáo quý The office finds five efficient flows: 12:30, Nguyễn Thị Thủy. • một điểm");

    // Letters whose accents stand apart, and signs that only other fonts have, change nothing of what is beside them.
    EXPECT_EQ(read("Gửi Anh (CEO): 12:30, Huế.\nXong \U0001F680 rồi (OK): 1\uFE0F\u20E3 gọi \U0001F4DE Lan.")
                  .remove(QChar(0x2800))
                  .simplified(),
              "Gửi Anh (CEO): 12:30, Huế. Xong rồi (OK): 1 gọi Lan.");

    // Without a blank to break at, these 220 signs must be split between letters, with nothing but
    // line breaks put in.
    QString address = "https://example.com/" + QString("abcdefghij").repeated(20);
    EXPECT_EQ(read(address).remove('\n').trimmed(), address);

    // One paragraph that is longer than a page, and many short ones.
    QStringList words;
    // No word comes twice, so a lost, doubled or misplaced one shows in the comparison.
    for (int i = 0; i < 3000; ++i) words.push_back("w" + QString::number(i));
    auto text = words.first(1500).join(' ') + "\n" + words.sliced(1500).join("\n# ");
    auto pages = read(text);
    EXPECT_EQ(pages.simplified().split(' '), words);
    EXPECT_GT(pages.count('\f'), 20);
}

TEST(PdfTest, PicturesHaveTheirSizeInEachDocument) {
    TemporaryFolder folder;
    // Both are made in one process, so what is kept from the first document must not leave the
    // second without its picture.
    for (int document = 0; document < 2; ++document) {
        Files::write(folder.path("a.pdf"), Pdf::make("Title\n\nGo \U0001F680 now"));
        // Below two lines of headings: page, number, kind, width, height.
        auto picture =
            run("pdfimages", {"-list", folder.path("a.pdf")}).split('\n').value(2).simplified().split(' ');
        // value(2) is empty where the list has no such line, and this stops the test before the
        // fourth and fifth parts are read.
        ASSERT_GT(picture.size(), 4) << "no picture";
        EXPECT_NEAR(picture[3].toInt(), picture[4].toInt(), 10) << document;
    }
}

TEST(PdfTest, NoLineStandsAloneOnAPage) {
    TemporaryFolder folder;
    // Each paragraph has three lines, and the page ends somewhere else each time.
    const QString words = QString("word ").repeated(42);
    for (int before = 0; before < 12; ++before) {
        auto text = QString("x\n").repeated(before);
        for (int chapter = 0; chapter < 12; ++chapter) text += "# Chapter\n## Part\n" + words + "\n";
        Files::write(folder.path("a.pdf"), Pdf::make(text));
        // The form feed after the last page leaves an empty part, which is no page.
        auto pages = run("pdftotext", {folder.path("a.pdf"), "-"}).split('\f', Qt::SkipEmptyParts);
        ASSERT_GT(pages.size(), 1);
        for (const auto& page : pages) {
            // Three lines could be split only into one and two, leaving one alone, so a paragraph
            // has to stay whole. A page that ends with Chapter or Part has lost the text below its
            // heading, and one that begins with word has torn a paragraph.
            EXPECT_TRUE(page.trimmed().endsWith("word")) << before << qPrintable(page);
            EXPECT_TRUE(page.startsWith("Chapter") || page.startsWith("x")) << before << qPrintable(page);
        }
    }
}

} // namespace orvane
