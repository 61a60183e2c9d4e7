/*
 * Gives files to DocumentReader and checks the text that comes back through the process runner and
 * the Bubblewrap sandbox. Some of the files lie ready in the test data; others are put together
 * here as bytes, archives, PDFs or images and written to a temporary folder. The fixture's read
 * turns each outcome into one string, so a test can compare it whole or look for phrases in it.
 * Tables and pictures go through the reader's sheets and picture instead. One test puts a script
 * in the place of the reader program to see what a crash costs.
 */
#include "documents/DocumentReader.h"
#include "documents/Pdf.h"
#include "documents/Zip.h"

#include "base/Files.h"
#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/ProcessRunner.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QCoreApplication>
#include <QDir>
#include <QPainter>
#include <QPdfWriter>
#include <QStringEncoder>

#include <gmock/gmock.h>

namespace orvane {

// The members build on each other from top to bottom: the runner needs the clock, the sandbox the
// runner, and the reader the sandbox. Keep that order.
class DocumentReaderTest : public testing::Test {
protected:
    // "kind: text", or what was thrown.
    QString read(const QString& path) {
        try {
            // The test data may be given relative to the current folder, so the path is made
            // absolute first. One that is absolute already stays as it is.
            auto document = await(reader.read(QDir::current().absoluteFilePath(path), {}));
            return document ? document->kind + ": " + document->text : "nothing";
        } catch (const Error& error) {
            return error.description;
        }
    }
    // Returns the path, so that a call can stand directly inside read(). The name matters, since
    // its ending is part of what is tested.
    QString write(const QString& name, const QByteArray& bytes) {
        Files::write(home.path(name), bytes);
        return home.path(name);
    }

    TemporaryFolder home;
    SystemClock clock;
    ProcessRunner processes{clock};
    BubblewrapSandbox sandbox{processes};
    DocumentReader reader{sandbox};
};

// Each made by the program that people make it with; see make-documents.
TEST_F(DocumentReaderTest, FindsEveryPhraseInDocumentsOfOtherPrograms) {
    // The phrases of one letter that was saved in several formats. Table cells are expected with "
    // | " between them, whatever the format uses itself.
    const std::vector<QString> letter{"Hợp đồng thuê nhà", "The tenant pays 1,250 euro each month.",
                                      "Tiền cọc là hai tháng.", "Món | Số lượng | Giá",
                                      "Bàn gỗ sồi | 2 | 350.000 đ"};
    // These keep no changes, so deleted text is text.
    const std::vector<QString> page{"Hợp đồng thuê nhà", "The tenant pays 1,250 euro each month.",
                                    "Món | Số lượng | Giá", "Bàn gỗ sồi | 2 | 350.000 đ"};
    // A printed page has no cells any more, only words at places, so these phrases are shorter and
    // have no " | ".
    const std::vector<QString> printed{"Hợp đồng thuê nhà", "The tenant pays 1,250 euro each month.",
                                       "Số lượng Giá", "gỗ sồi", "350.000 đ"};
    const std::vector<QString> book{"Sổ tay", "It rained all day.", "In the north, that is.",
                                    "Trời nắng to."};
    const std::vector<QString> talk{"First steps", "Bắt đầu từ đâu?\nStart here.", "Say hello to everybody.",
                                    "Ask a question\nĐặt câu hỏi"};
    // Dates and times are expected in one form, whatever the workbook shows. A duration may pass a
    // day, as 36:00 does, an empty cell keeps its place, and a line break within a cell becomes a
    // space.
    const std::vector<QString> sales{
        "— Sheet \"Doanh thu\": 4 rows —\nNgày | Khu vực | Số tiền | Giờ | Khi nào | Xong\n",
        "2026-03-02 | Miền Bắc | 1234.5 | 14:30 | 2026-03-02 09:05 | TRUE",
        "2026-04-15 | Miền Nam | 1.234 | 36:00 |  | FALSE", " | dòng một dòng hai"};
    const std::vector<QString> scan{"Giấy mời họp phụ huynh", "ngày 14 tháng 9, tại phòng 203.",
                                    "Please bring the signed form."};
    // The kind must stand at the start of the result, while the phrases may be anywhere in it and
    // in any order.
    struct Case {
        const char* file;
        const char* kind;
        std::vector<QString> phrases;
    };
    // sales-from-1904.xlsx shares its phrases with sales.xlsx. Some workbooks count their days
    // from 1904 instead of 1900, and the same dates must come out of both.
    const Case cases[] = {
        {"letter.docx", "Word document", letter},
        {"letter.doc", "Word document", letter},
        {"letter.odt", "OpenDocument", letter},
        {"letter.rtf", "rich text", letter},
        {"letter.html", "web page", page},
        {"letter.epub", "e-book", page},
        {"letter.pdf", "PDF, 1 page", printed},
        {"book.docx", "Word document", book},
        {"book.odt", "OpenDocument", book},
        {"book.rtf", "rich text", book},
        {"book.epub", "e-book", book},
        {"book.html", "web page", book},
        {"talk.pptx", "PowerPoint, 2 slides", talk},
        {"talk.odp", "OpenDocument", talk},
        {"sales.xlsx", "Excel workbook, 2 sheets", sales},
        {"sales-from-1904.xlsx", "Excel workbook, 2 sheets", sales},
        {"sales.ods", "OpenDocument", {"Miền Bắc | 1234.5", "dòng một dòng hai"}},
        {"paper.pdf",
         "PDF, 2 pages",
         {"— Page 1 —\nEfficient offices", "nobody had expected that.", "North 1200 2024"}},
        {"scan.pdf", "PDF, 1 page", scan},
        {"scan.jpg", "image (its text, recognised)", scan},
        {"fax.tif",
         "image (its text, recognised)",
         {"The first page of the fax.", "Trang thứ hai của bản fax."}},
    };
    for (const auto& [file, kind, phrases] : cases) {
        auto text = read(QString(TEST_DATA) + "/" + file);
        EXPECT_TRUE(text.startsWith(kind)) << file << ": " << qPrintable(text);
        for (const auto& phrase : phrases)
            EXPECT_TRUE(text.contains(phrase)) << file << ": " << qPrintable(phrase) << "\n"
                                               << qPrintable(text);
    }
}

TEST_F(DocumentReaderTest, ReadsPlainTextAndTables) {
    // Spaces at the end of a line go, and the four line ends shrink to one empty line.
    EXPECT_EQ(read(write("notes", "Chào  \r\n\n\n\nchị")), "text: Chào\n\nchị");
    // The ending is recognised in capitals too. The heading is named as the columns and not
    // counted, nor is the empty line, which leaves 2 rows, but the text still has them both.
    EXPECT_EQ(read(write("sales.CSV", "Region,Amount\n\nNorth,12\nSouth,8\n")),
              "table, 2 rows; columns: Region,Amount: Region,Amount\n\nNorth,12\nSouth,8");
    // Four bytes that are no document of any kind. The ending alone must not lead to a result, nor
    // to an error. The length is given because the first byte is a zero.
    for (auto name : {"old.xls", "page.webarchive", "report.pdf", "plan.docx", "talk.key", "photo.png"})
        EXPECT_EQ(read(write(name, QByteArray("\0\1\2\3", 4))), "nothing") << name;
    EXPECT_EQ(read(home.path("missing.txt")), "nothing");
    auto log = write("huge.log", "Monday\n");
    // Grows the file to 65 MiB without writing them from here. Its first line is good text, so the
    // refusal comes from the size.
    ASSERT_TRUE(QFile::resize(log, 65 << 20));
    EXPECT_EQ(read(log), "Could not read huge.log: it is damaged or too large.");
}

// What these programs write beside plain letters, in files as small as they can be.
TEST_F(DocumentReaderTest, ReadsChartsTemplatesFlatFilesAndOldLetters) {
    // Ends in the middle of the mimetype. Each flat file below goes on with its own kind, as in
    // spreadsheet"> or text">.
    const QByteArray open =
        R"(<office:document xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0" )"
        R"(office:mimetype="application/vnd.oasis.opendocument.)";
    auto office = [](const std::vector<Zip::Entry>& parts) { return Zip::stored(parts); };
    const QByteArray chart =
        "<c:chartSpace><c:title><c:tx><a:p><a:t>Salt</a:t></a:p></c:tx></c:title><c:cat>"
        "<c:pt><c:v>Cà Ná</c:v></c:pt><c:pt><c:v>Sa Huỳnh</c:v></c:pt></c:cat></c:chartSpace>";
    // Each part has a single relation, with the id r7. The document's chart names that id, and the
    // relation leads on to the chart's own file.
    auto relation = [](const QByteArray& target) {
        return "<Relationships><Relationship Id='r7' Target='" + target + "'/></Relationships>";
    };
    // Each entry belongs to the text at the same place in the list below, so add or move them in
    // pairs. Several contain the word "unseen" or "deleted" in a hidden or removed passage, which
    // must be missing from the result. In note.fodt the removed passage runs over a paragraph's
    // end, while the inserted "Lan" after it is kept.
    const std::pair<const char*, QByteArray> files[] = {
        {"chart.docx", office({{"word/document.xml",
                                "<w:document><w:p><w:r><w:t>Seen</w:t></w:r><w:r><w:rPr><w:vanish/></w:rPr>"
                                "<w:t>unseen</w:t></w:r><c:chart r:id='r7'/></w:p><w:p><m:t>x=1</m:t></w:p>"
                                "</w:document>"},
                               {"word/_rels/document.xml.rels", relation("charts/chart1.xml")},
                               {"word/charts/chart1.xml", chart}})},
        // The notes to the second slide are the first that were written.
        {"notes.pptx",
         office({{"ppt/slides/slide1.xml", "<p:sld><a:p><a:t>One</a:t></a:p></p:sld>"},
                 {"ppt/slides/slide2.xml", "<p:sld><a:p><a:t>Two</a:t></a:p></p:sld>"},
                 {"ppt/slides/_rels/slide1.xml.rels", relation("../slideLayouts/slideLayout1.xml")},
                 {"ppt/slides/_rels/slide2.xml.rels", relation("../notesSlides/notesSlide1.xml")},
                 {"ppt/notesSlides/notesSlide1.xml", "<p:notes><a:p><a:t>Smile</a:t></a:p></p:notes>"}})},
        {"formula.ott",
         office(
             {{"content.xml",
               "<office:document-content><text:p>Speed<draw:object xlink:href='./Object 1'/></text:p>"
               "</office:document-content>"},
              {"Object 1/content.xml", "<math><mfrac><mi>way</mi><mi>time</mi></mfrac><annotation>way over "
                                       "time</annotation></math>"}})},
        {"list.fods",
         open
             + R"(spreadsheet"><table:table table:name="Kho"><table:table-row table:number-rows-repeated="2">)"
               R"(<table:table-cell office:value="0.5"><text:p>50 %</text:p></table:table-cell><table:table-cell )"
               R"(table:number-columns-repeated="2"/><table:table-cell office:date-value="2026-03-02T09:05:00">)"
               R"(<text:p>2/3</text:p></table:table-cell><table:table-cell office:value="1"><text:p>TRUE</text:p>)"
               R"(</table:table-cell><table:table-cell table:number-columns-repeated="9999"/>)"
               R"(</table:table-row></table:table></office:document>)"},
        {"note.fodt",
         open
             + R"(text"><style:style style:name="T1"><style:text-properties text:display="none"/>)"
               R"(</style:style><text:tracked-changes><text:changed-region text:id="c1"><text:deletion/>)"
               R"(</text:changed-region><text:changed-region text:id="c2"><text:insertion/></text:changed-region>)"
               R"(</text:tracked-changes><text:p>Chào <text:span text:style-name="T1">unseen</text:span>chị)"
               R"(<text:change-start text:change-id="c1"/> deleted<text:tab/></text:p><text:p>deleted)"
               R"(<text:change-end text:change-id="c1"/><text:change-start text:change-id="c2"/>Lan)"
               R"(<text:change-end text:change-id="c2"/></text:p></office:document>)"},
        {"novel.fb2",
         "<?xml version='1.0' encoding='windows-1251'?><FictionBook><binary>AAAA</binary><section><p>"
         "\xC4\xEE\xEC</p></section></FictionBook>"},
        {"data.xml", "<data><p>1</p></data>"},
        {"old.html", "<meta charset=windows-1258><p>Vi\xEA\xF2t &rarr; Nam</p>"},
        {"undeclared.htm", "<p>S\xE3o Jos\xE9</p>"},
        {"hidden.rtf", R"({\rtf1 Seen{\v unseen}.})"},
    };
    // In list.fods the stored value counts and not the shown one: 50 % comes out as 0.5 and 2/3 as
    // the full date and time. Only the 1 that is shown as TRUE stays TRUE. The two empty cells
    // between values keep their places, the 9999 at the end are dropped, and the row that is
    // repeated twice is written twice. In notes.pptx "Smile" must follow slide 2, because the
    // relation leads there, although its file is number 1.
    const char* const texts[] = {
        "Word document: Seen\nSalt\n\nCà Ná | Sa Huỳnh\nx=1",
        "PowerPoint, 2 slides: — Slide 1 —\nOne\n\n— Slide 2 —\nTwo\n(notes) Smile",
        "OpenDocument: Speed\nway time",
        "OpenDocument: — Sheet \"Kho\": 2 rows —\n0.5 |  |  | 2026-03-02 09:05 | TRUE\n0.5 |  |  | "
        "2026-03-02 09:05 | TRUE",
        "OpenDocument: Chào chị\nLan",
        "e-book: Дом",
        "text: <data><p>1</p></data>",
        "web page: Việt → Nam",
        "web page: São José",
        "rich text: Seen.",
    };
    for (size_t i = 0; i < std::size(files); ++i)
        EXPECT_EQ(read(write(files[i].first, files[i].second)), texts[i]) << files[i].first;
}

// What stands above its line, or below, is not the end of the number before it.
TEST_F(DocumentReaderTest, ReadsPowersAsPowersInEveryKindOfDocument) {
    // Each format marks the raised 6 in its own way: by a property of the run, a baseline, a named
    // style, a tag or a control word. Lost in any of them, 10⁶ would be read as 106.
    const std::pair<const char*, QByteArray> files[] = {
        {"power.docx",
         Zip::stored({{"word/document.xml",
                       "<w:document><w:p><w:r><w:t>10</w:t></w:r><w:r><w:rPr><w:vertAlign "
                       "w:val='superscript'/></w:rPr><w:t>6</w:t></w:r><w:r><w:t> m</w:t></w:r></w:p>"
                       "</w:document>"}})},
        {"power.pptx",
         Zip::stored({{"ppt/slides/slide1.xml",
                       "<p:sld><a:p><a:r><a:t>10</a:t></a:r><a:r><a:rPr baseline='30000'/><a:t>6</a:t>"
                       "</a:r><a:r><a:rPr/><a:t> m</a:t></a:r></a:p></p:sld>"}})},
        {"power.odt",
         Zip::stored(
             {{"content.xml", "<office:document-content><style:style style:name='T1'><style:text-properties "
                              "style:text-position='super 58%'/></style:style><text:p>10<text:span "
                              "text:style-name='T1'>6</text:span> m</text:p></office:document-content>"}})},
        {"power.fb2", "<?xml version='1.0'?><FictionBook><p>10<sup>6</sup> m</p></FictionBook>"},
        {"power.rtf", R"({\rtf1 10{\super 6} m})"},
    };
    for (const auto& [name, content] : files) {
        auto text = read(write(name, content));
        // Only the end is compared, because the kind at the start differs from file to file.
        EXPECT_TRUE(text.endsWith("10⁶ m")) << name << ": " << qPrintable(text);
    }
}

TEST_F(DocumentReaderTest, ReadsTextsThatAreOlderThanUnicode) {
    const QString russian = "Арендатор платит до пятого числа.",
                  japanese = "借主は毎月五日までに支払います。";
    // The same two sentences in six encodings. The file is called old.txt each time and says
    // nothing of its encoding, so the reader has to find it from the bytes alone.
    const std::pair<const char*, QString> texts[] = {{"windows-1251", russian}, {"KOI8-R", russian},
                                                     {"IBM866", russian},       {"Shift_JIS", japanese},
                                                     {"EUC-JP", japanese},      {"ISO-2022-JP", japanese}};
    for (const auto& [encoding, text] : texts)
        EXPECT_EQ(read(write("old.txt", QStringEncoder(encoding)(text))), "text: " + text) << encoding;
}

// The page shows words, but its file does not say what letters they are.
TEST_F(DocumentReaderTest, RecognisesPagesWhoseLettersHaveNoNames) {
    auto pdf = Pdf::make("Người thuê nhà trả tiền trước ngày mồng năm. The tenant pays before the fifth.");
    // Makes sure that there is something to replace. Otherwise the next step would change nothing,
    // and the test would pass on an ordinary PDF.
    ASSERT_TRUE(pdf.contains("/ToUnicode"));
    // Both names are ten characters long, so everything else in the PDF keeps its place and the
    // offsets in it stay right. Line breaks become spaces, since a phrase may run over the end of
    // a line.
    auto text = read(write("nameless.pdf", pdf.replace("/ToUnicode", "/ToNothing"))).simplified();
    for (auto phrase : {"thuê nhà trả tiền", "The tenant pays before"})
        EXPECT_TRUE(text.contains(phrase)) << qPrintable(text);
}

// The font lacks them, so the file cannot say what they are.
TEST_F(DocumentReaderTest, ReadsPagesWholeOnWhichSomeSignsAreUnknown) {
    QFont font("DejaVu Sans");
    // Otherwise Qt would take the missing signs from another font, and the file would know them
    // after all.
    font.setStyleStrategy(QFont::NoFontMerging);
    // One page has a single unknown line among known ones, the other has two, one of them at the
    // very top. The known lines must come through in both.
    for (const QStringList& lines :
         {QStringList{"The tenant pays.", "中文文本。中文文本。", "Last line 0123456789"},
          {"中文文本。", "The tenant pays.", "中", "Last line 0123456789"}}) {
        QPdfWriter writer(home.path("signs.pdf"));
        QPainter painter(&writer);
        painter.setFont(font);
        for (int row = 0; row < lines.size(); ++row) painter.drawText(400, 500 * (row + 1), lines[row]);
        // Finishes the PDF. The writer still exists while the file is read below, so this cannot
        // wait for the end of the block.
        painter.end();
        auto text = read(home.path("signs.pdf"));
        for (auto phrase : {"The tenant pays.", "Last line 0123456789"})
            EXPECT_TRUE(text.contains(phrase)) << qPrintable(text);
    }
}

TEST_F(DocumentReaderTest, ReadsWhatWasTypedIntoAForm) {
    // The name stands only as the field's value. The field has no drawn appearance, and the form
    // asks for one to be made, so reading the page's own content alone would miss it. The file has
    // no table of its objects' places, which lets the text be edited freely, but 53 is the exact
    // length of the line between stream and endstream and must change with it.
    const char* form = R"(%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]/DR<</Font<</F 6 0 R>>>>/NeedAppearances true>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]/Contents 4 0 R/Resources<</Font<</F 6 0 R>>>>/Annots[5 0 R]>>
endobj
4 0 obj <</Length 53>> stream
BT /F 12 Tf 20 150 Td (Name of whoever applies) Tj ET
endstream endobj
5 0 obj <</Subtype/Widget/FT/Tx/T(name)/V(Ada Faircloth)/Rect[20 100 300 120]/DA(/F 12 Tf 0 g)/F 4>> endobj
6 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
trailer <</Root 1 0 R/Size 7>>
)";
    EXPECT_EQ(read(write("form.pdf", form)), "PDF, 1 page: Name of whoever applies\nAda Faircloth");
}

TEST_F(DocumentReaderTest, ReadsPicturesThatLieOnTheirSide) {
    // Without the mark that says how the phone was held.
    ASSERT_TRUE(QImage(TEST_DATA "/scan.jpg").save(home.path("sideways.png")));
    auto text = read(home.path("sideways.png"));
    EXPECT_TRUE(text.contains("Please bring the signed form.")) << qPrintable(text);
}

TEST_F(DocumentReaderTest, GivesTheTablesOfAWorkbook) {
    // At most two rows of each sheet are asked for. The first sheet has four and is therefore not
    // whole, while the second fits.
    auto sheets = await(reader.sheets(QDir::current().absoluteFilePath(TEST_DATA "/sales.xlsx"), 2, {}));
    ASSERT_EQ(sheets.size(), 2u);
    EXPECT_FALSE(sheets[0].isWhole);
    // Cells carry their kind beside the text. A time of day counts as a date, and plain text is
    // the kind that needs no mention.
    const Sheet::Row first{{"2026-03-02", Cell::Kind::date},       {"Miền Bắc"},
                           {"1234.5", Cell::Kind::number},         {"14:30", Cell::Kind::date},
                           {"2026-03-02 09:05", Cell::Kind::date}, {"TRUE", Cell::Kind::truth}};
    // Row 0 holds the headings, so the first line of values is row 1.
    EXPECT_EQ(sheets[0].rows.at(1), first);
    EXPECT_TRUE(sheets[1].isWhole);
}

// What a file can do to its reader stays there.
TEST_F(DocumentReaderTest, GivesAPictureOfTheFirstPage) {
    // The size is a frame to fit into and not the size of the result, which keeps the page's
    // proportions.
    auto picture = [&](const QString& file) { return await(reader.picture(file, QSize(300, 400), {})); };
    QDir data(QDir::current().absoluteFilePath(TEST_DATA));
    for (const char* file : {"letter.pdf", "scan.jpg"}) {
        auto page = picture(data.filePath(file));
        // At least one side must fill the frame, so a picture that is merely small enough does not
        // pass.
        EXPECT_TRUE(page.width() == 300 || page.height() == 400) << file;
        EXPECT_LE(page.width(), 300) << file;
        // An all-white copy of the same size and format. Were the page equal to it, nothing would
        // have been drawn.
        auto blank = page;
        blank.fill(Qt::white);
        EXPECT_NE(page, blank) << file;
    }
    // Text has no page to show, and the answer is an empty picture, not an error.
    EXPECT_TRUE(picture(write("notes.txt", "milk")).isNull());
    // From the camera of a good phone.
    QImage photo(8160, 6120, QImage::Format_Grayscale8);
    // About 50 million pixels, at one byte each. The width decides the scale: 8160 / 300 = 27.2,
    // and 6120 / 27.2 = 225.
    photo.fill(Qt::gray);
    ASSERT_TRUE(photo.save(home.path("photo.jpg")));
    EXPECT_EQ(picture(home.path("photo.jpg")).size(), QSize(300, 225));
}

// As programs of their countries wrote them before there was one encoding for all.
TEST_F(DocumentReaderTest, ReadsOldTextsOfOtherScripts) {
    // Short texts in three scripts, again without a word about their encoding. There is little to
    // judge by, and the whole sentence has to be right, so a single wrong letter fails.
    const std::pair<const char*, const char*> texts[] = {
        {"\xCF\xF0\xE8\xE2\xE5\xF2, \xEA\xE0\xEA \xE4\xE5\xEB\xE0? \xD1\xE5\xE3\xEE\xE4\xED\xFF "
         "\xF5\xEE\xF0\xEE\xF8\xE0\xFF \xEF\xEE\xE3\xEE\xE4\xE0.",
         "text: Привет, как дела? Сегодня хорошая погода."},
        {"\x82\xB1\x82\xF1\x82\xC9\x82\xBF\x82\xCD\x81\x41\x8D\xA1\x93\xFA\x82\xCD\x89\xEF\x8B\x63\x82\xAA"
         "\x82\xA0\x82\xE8\x82\xDC\x82\xB7\x81\x42",
         "text: こんにちは、今日は会議があります。"},
        {"S\xE3o Jos\xE9 n\xE3o \xE9 longe.", "text: São José não é longe."}};
    for (const auto& [bytes, text] : texts) EXPECT_EQ(read(write("old.txt", bytes)), text);
}

TEST_F(DocumentReaderTest, AFileThatBreaksTheReaderCostsAnErrorMessage) {
    // The script does two things that a damaged file might bring a reader to do: it writes what it
    // has read to a place outside, and then it dies of a segmentation fault.
    auto program = write("reader", "#!/bin/sh\ncat \"$2\" /etc/hostname > " + home.path("stolen").toUtf8()
                                       + "; kill -SEGV $$\n");
    // The file was written as plain data and could not be started without this.
    QFile(program).setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    DocumentReader broken(sandbox, program);
    auto file = write("report.pdf", "%PDF");
    try {
        await(broken.read(file, {}));
        // Reached only if the read returns normally, that is, if the crash went unnoticed.
        FAIL();
    } catch (const Error& error) {
        // The same words as for a damaged or oversized file. The caller learns nothing of the
        // crash itself.
        EXPECT_EQ(error.description, "Could not read report.pdf: it is damaged or too large.");
    }
    // Looked for from outside the sandbox, in the very folder the script was told to write to.
    EXPECT_FALSE(QFile::exists(home.path("stolen"))) << "it can write nothing";
}

} // namespace orvane
