// Measures reading documents in the sandbox, beside established programs that read the same files; and finding one file
// among two hundred thousand.
#include "documents/Documents.h"
#include "documents/Pdf.h"
#include "documents/Xlsx.h"
#include "formats/Office.h"
#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/ProcessRunner.h"

#include "base/Files.h"
#include "support/Comparison.h"
#include "support/Finished.h"

#include <QFile>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

using namespace orvane;

// Waits without a time limit and throws the output away, so that showing it costs nothing. A
// program that is missing or reports an error ends the benchmark; otherwise its quick failure
// would pass for a fast reference.
static void run(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.setStandardOutputFile(QProcess::nullDevice());
    process.start(program, arguments);
    if (!process.waitForFinished(-1) || process.exitCode() != 0) qFatal("%s failed", qPrintable(program));
}

// Numbers the paragraphs across the pages, so no two are alike: page 0 has 0 to 8, page 1 begins
// with 9. A count of 300 gives 2,700 paragraphs, with a heading after each nine.
static QString pages(int count) {
    QString text;
    for (int page = 0; page < count; ++page) {
        for (int paragraph = 0; paragraph < 9; ++paragraph)
            text += "Khách hàng số " + QString::number(page * 9 + paragraph)
                    + " đã ký hợp đồng. The office finds five efficient flows, and nobody had expected that; "
                      "the rivers stayed low until the middle of August, and the harvest came late in every "
                      "province.\n";
        text += "# Chapter " + QString::number(page) + "\n";
    }
    return text;
}

// Writes a header and then count rows whose values repeat with different periods. Row 14, for
// example, has customer 14, a quantity of 14 % 13 = 1 and a total of 12.5.
static QString rows(int count) {
    QString table = "Ngày,Khu vực,Khách hàng,Số lượng,Đơn giá,Thành tiền\n";
    for (int row = 0; row < count; ++row)
        table += "2026-03-02,Miền Bắc,Khách " + QString::number(row % 997) + "," + QString::number(row % 13)
                 + ",12.5," + QString::number(row % 13 * 12.5) + "\n";
    return table;
}

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication app(argc, argv);
    QTemporaryDir home;
    SystemClock clock;
    // Each of these objects is built on the one before it, so this order also has the reader
    // destroyed before the sandbox, and the sandbox before the processes.
    ProcessRunner processes(clock);
    BubblewrapSandbox sandbox(processes);
    DocumentReader reader(sandbox);
    Comparison bench("Documents");

    auto pdf = home.filePath("report.pdf"), xlsx = home.filePath("sales.xlsx"),
         small = home.filePath("note.txt");
    // The files are written before any row starts, so making them does not count.
    Files::write(pdf, Pdf::make(pages(300)));
    Files::write(xlsx, Xlsx::make(rows(100'000)));
    Files::write(small, "Chào");

    auto readAll = [&](const QString& path) { finished(reader.read(path, {})); };
    bench.row(
        "a note (beside starting `true`)", [&] { readAll(small); }, [] { run("true", {}); },
        {.atMost = 100ms});
    bench.row(
        "a PDF of 300 pages (beside pdftotext)", [&] { readAll(pdf); },
        [&] {
            run("pdftotext", {pdf, "-"});
        },
        {.atMost = 3s}, 5);
    // The loop does nothing with a row but is needed: in read-only mode openpyxl parses rows as
    // they are asked for.
    auto openpyxl = [&] {
        run("/usr/bin/python3", {"-c",
                                 "import sys, openpyxl\n"
                                 "for row in openpyxl.load_workbook(sys.argv[1], read_only=True).active"
                                 ".iter_rows(values_only=True): pass",
                                 xlsx});
    };
    // Calls the parser within this process, so this row shows its cost without that of starting a
    // sandbox.
    bench.row(
        "100,000 rows of a sheet (beside openpyxl)", [&] { Office::sheets(xlsx, 200'000); }, openpyxl,
        {.ratioAtMost = 0.2}, 3);
    // openpyxl still reads the full 100,000 rows here while our side asks for 20,000. The limit is
    // therefore a fixed time and not a ratio.
    bench.row(
        "the same through the sandbox, 20,000 rows", [&] { finished(reader.sheets(xlsx, 20'000, {})); },
        openpyxl, {.atMost = 1s}, 3);

    auto folders = PersonFolders::below(home.path());
    // 40 × 50 folders with 100 files each make the 200,000 files. They are empty, since they are
    // looked for by name.
    for (int outer = 0; outer < 40; ++outer) {
        for (int inner = 0; inner < 50; ++inner) {
            auto folder =
                folders.documents + "/Dự án " + QString::number(outer) + "/" + QString::number(inner);
            Files::makeFolder(folder);
            // Opening for writing creates the file, and the temporary QFile closes it at the end
            // of the statement, so open handles do not pile up.
            for (int file = 0; file < 100; ++file)
                QFile(folder + "/Báo cáo " + QString::number(file) + " draft.docx").open(QFile::WriteOnly);
        }
    }
    // The wanted file lies in the folder made last, and no other name contains "budget", so
    // exactly one result is right.
    Files::write(folders.documents + "/Dự án 39/49/Household budget.xlsx", "");
    PathPolicy paths({.readable = {home.path()}}, home.path());
    FileFinder finder(paths, folders, processes);
    // Each run checks the number of results, so a search that quickly finds nothing, or too much,
    // cannot count as fast.
    auto find = [&] {
        if (finished(finder.find("the budget", FileFinder::Match::exact, {})).size() != 1)
            qFatal("not found");
    };
    bench.row(
        "one file among 200,000 (beside `find`)", find,
        [&] {
            run("find", {folders.documents, "-iname", "*budget*"});
        },
        {.atMost = 1s}, 10);
    return bench.exitCode();
}
