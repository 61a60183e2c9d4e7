#include "platform/linux/TesseractRecognition.h"

#include "base/Files.h"

#include <QImage>
#include <QStandardPaths>
#include <QTemporaryDir>

namespace orvane {

// The table has a row for each word, preceded by rows for its page, block, paragraph and line.
static std::vector<RecognisedText> linesOf(const QByteArray& table, QSizeF page) {
    std::vector<RecognisedText> lines;
    constexpr int lineLevel = 4, wordLevel = 5;
    for (const auto& row : table.split('\n')) {
        auto columns = row.split('\t');
        if (columns.size() < 12) continue;
        int level = columns[0].toInt();
        if (level == lineLevel) {
            lines.push_back(
                {"", QRectF(columns[6].toInt() / page.width(), columns[7].toInt() / page.height(),
                            columns[8].toInt() / page.width(), columns[9].toInt() / page.height())});
        } else if (level == wordLevel && !lines.empty()) {
            lines.back().text = (lines.back().text + " " + QString::fromUtf8(columns[11])).trimmed();
        }
    }
    std::erase_if(lines, [](const RecognisedText& line) { return line.text.isEmpty(); });
    return lines;
}

Task<std::vector<RecognisedText>> TesseractRecognition::recognise(QByteArray picture, std::stop_token stop) {
    auto image = QImage::fromData(picture);
    if (image.isNull()) throw Error("That is no picture.");
    auto program = QStandardPaths::findExecutable("tesseract");
    if (program.isEmpty()) throw Error("Text recognition (tesseract-ocr) is not installed.");

    // Only this account can open the folder, which is deleted after this call.
    QTemporaryDir folder;
    auto file = folder.filePath("picture.png");
    Files::write(file, picture);
    auto environment = plainEnvironment(folder.path());
    // Tesseract's threads wait in busy loops: on a busy computer, several take a hundred times longer than one.
    environment["OMP_THREAD_LIMIT"] = "1";
    // 11 finds text all over a screen, instead of in the columns of a page.
    Command command{.program = program,
                    .arguments = {file, "stdout", "-l", "vie+eng", "--psm", "11", "--dpi", "150", "tsv"},
                    .environment = std::move(environment),
                    .outputLimit = 8'000'000,
                    .errors = Command::Errors::dropped};
    auto ended = co_await m_processes.run(command, stop);
    if (!ended.succeeded()) throw Error("The picture could not be read.");
    co_return linesOf(ended.output, image.size());
}

} // namespace orvane
