/*
 * Holds the table of file kinds and finds a kind by a file's ending or by an ending that someone
 * said. of() and said() search the same rows from the top and hand out references into them, which
 * stay valid as the table is built once and never changed. An ending should therefore stand in one
 * row only, since a later one would not be found.
 */
#include "formats/FileKind.h"

#include <algorithm>

namespace orvane {

const std::vector<FileKind>& FileKind::all() {
    using enum Reader;
    // The words are shared by several rows, so one word can fit many kinds: "sheet" belongs to
    // csv, xlsx, xls, ods and numbers. They are written without accents, as the words in a kind
    // are folded.
    static const std::set<QString> sheet{"sheet", "spreadsheet", "bang tinh"},
        excel{"excel", "sheet", "spreadsheet", "bang tinh"},
        talk{"slide", "slides", "presentation", "trinh chieu"},
        photo{"photo", "image", "scan", "hinh", "hinh anh"};
    // Each row gives the name, the reader, the usual endings, the rare ones and the words; what is
    // left out at the end stays empty. Only usual endings are found by said(): "gif" is an image
    // for of(), but not a word for it.
    static const std::vector<FileKind> kinds{
        {"text", text, {"txt", "md"}, {"eml", "ics", "vcf", "svg"}},
        {"table", delimited, {"csv"}, {"tsv"}, excel},
        {"web page", webPage, {}, {"html", "htm", "xhtml"}},
        {"text", flatDocument, {}, {"fodt", "fods", "fodp", "fodg", "fb2", "abw", "wordml", "xml"}},
        {"PDF", pdf, {"pdf"}, {}, {"slide", "slides", "scan"}},
        {"Word document", word, {"docx"}, {"docm", "dotx", "dotm"}, {"word"}},
        {"Word document", oldWord, {"doc"}, {}, {"word"}},
        {"rich text", richText, {"rtf"}, {"rtfd"}},
        {"Excel workbook", workbook, {"xlsx"}, {"xlsm", "xltx", "xltm"}, excel},
        {"PowerPoint", slides, {"pptx"}, {"pptm", "potx", "potm", "ppsx", "ppsm"}, talk},
        // Old Office files with these endings are not read, but other programs write text under them.
        {"text", text, {"xls"}, {}, excel},
        {"text", text, {"ppt"}, {}, talk},
        {"OpenDocument", openDocument, {"odt"}, {"ott", "odm", "odf", "odg", "otg"}},
        {"OpenDocument", openDocument, {"ods"}, {"ots"}, sheet},
        {"OpenDocument", openDocument, {"odp"}, {"otp"}, talk},
        {"e-book", book, {"epub"}},
        {"Pages document", preview, {"pages"}},
        {"Numbers spreadsheet", preview, {"numbers"}, {}, sheet},
        {"Keynote presentation", preview, {"key"}, {}, talk},
        {"image", picture, {"png", "jpg", "jpeg", "heic"}, {}, photo},
        {"image", picture, {"gif", "webp"}, {"heif", "tif", "tiff", "bmp"}},
        {"archive", none, {"zip"}, {"rar", "7z", "tgz", "gz", "xz", "webarchive"}},
        {"sound", none, {}, {"mp3", "m4a", "ogg", "wav"}},
        {"film", none, {}, {"mov", "mp4", "mkv", "webm"}},
    };
    return kinds;
}

const FileKind& FileKind::of(const QString& file) {
    // Has the default name and reader for text but no endings, so isKnown() is false for it.
    static const FileKind unknown;
    auto ending = FileKind::ending(file);
    auto kind = std::ranges::find_if(all(), [&](const FileKind& kind) {
        return kind.endings.contains(ending) || kind.rareEndings.contains(ending);
    });
    return kind == all().end() ? unknown : *kind;
}

// Compares the word as it is, so it must be in lower case: "pdf" is found, "PDF" is not.
const FileKind* FileKind::said(const QString& word) {
    auto kind =
        std::ranges::find_if(all(), [&](const FileKind& kind) { return kind.endings.contains(word); });
    return kind == all().end() ? nullptr : &*kind;
}

QString FileKind::ending(const QString& file) {
    // Only the last part of the path counts, so a point in the name of a folder makes no ending.
    auto name = file.section('/', -1);
    auto dot = name.lastIndexOf('.');
    // A point at the very start makes a hidden file and no ending, as in ".profile". "a.tar.gz"
    // gives "gz", and "Plan." gives an empty ending. Lower case is needed to match the table.
    return dot > 0 ? name.sliced(dot + 1).toLower() : QString();
}

} // namespace orvane
