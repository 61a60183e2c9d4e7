#include "formats/Office.h"

#include "base/Text.h"
#include "formats/HTMLDocument.h"
#include "formats/ZipReader.h"

#include <algorithm>

namespace orvane {

namespace {

using Kind = XMLText::Rule::Kind;

const XMLText::Rules wordRules{
    {"t", {Kind::text}},
    {"p", {Kind::paragraph}},
    {"tab", {Kind::mark, "\t"}},
    {"br", {Kind::mark, "\n"}},
    {"cr", {Kind::mark, "\n"}},
    {"noBreakHyphen", {Kind::mark, "-"}},
    {"tc", {Kind::cell}},
    {"tr", {Kind::row}},
    // Where text stood before it was moved; deleted text is in elements of its own.
    {"moveFrom", {Kind::omitted}},
};

const XMLText::Rules slideRules{
    {"a:t", {Kind::text}},
    {"a:p", {Kind::paragraph}},
    {"a:br", {Kind::mark, "\n"}},
};

const XMLText::Rules openDocumentRules{
    {"text:p", {Kind::paragraph, "", true}},
    {"text:h", {Kind::paragraph, "", true}},
    {"text:tab", {Kind::mark, "\t"}},
    {"text:line-break", {Kind::mark, "\n"}},
    {"text:s", {Kind::space}},
    {"table:table-cell", {Kind::cell}},
    {"table:table-row", {Kind::row}},
    {"draw:page", {Kind::page}},
    {"text:tracked-changes", {Kind::omitted}},
    {"table:tracked-changes", {Kind::omitted}},
    // Beside the text, not in it: the number of a note, who wrote a comment, what a picture shows, its bytes.
    {"text:note-citation", {Kind::omitted}},
    {"dc:creator", {Kind::omitted}},
    {"dc:date", {Kind::omitted}},
    {"meta:creator-initials", {Kind::omitted}},
    {"svg:title", {Kind::omitted}},
    {"svg:desc", {Kind::omitted}},
    {"binary-data", {Kind::omitted}},
};

// Empty when there is no such part.
QString partText(const ZipReader& archive, const QString& name, const XMLText::Rules& rules) {
    XMLText text(rules);
    archive.stream(name, [&](QByteArrayView piece) { return text.read(piece); });
    return text.text();
}

} // namespace

std::optional<QString> Office::word(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive || !archive->has("word/document.xml")) return {};
    std::vector<QString> texts;
    for (auto part : {"word/document.xml", "word/footnotes.xml", "word/endnotes.xml"}) {
        if (archive->has(part)) texts.push_back(partText(*archive, part, wordRules));
    }
    return Text::joined(texts, "\n\n");
}

std::optional<QString> Office::wordML(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return {};
    return XMLText::read(file.readAll(), wordRules);
}

std::optional<Office::Pages> Office::slides(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive) return {};
    auto names = archive->names();
    std::erase_if(names, [](const QString& name) {
        return !name.startsWith("ppt/slides/slide") || !name.endsWith(".xml");
    });
    if (names.empty()) return {};
    std::ranges::stable_sort(names, {}, number);

    std::vector<QString> slides;
    for (auto& name : names) {
        auto slide =
            "— Slide " + QString::number(slides.size() + 1) + " —\n" + partText(*archive, name, slideRules);
        auto notes = partText(*archive, name.replace("slides/slide", "notesSlides/notesSlide"), slideRules);
        if (!notes.isEmpty()) slide += "\n(notes) " + notes;
        slides.push_back(slide);
    }
    return Pages{qsizetype(slides.size()), Text::joined(slides, "\n\n")};
}

std::optional<QString> Office::openDocument(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive || !archive->has("content.xml")) return {};
    return partText(*archive, "content.xml", openDocumentRules);
}

std::optional<QString> Office::epub(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive) return {};
    auto names = archive->names();
    std::erase_if(names,
                  [](const QString& name) { return !name.endsWith(".xhtml") && !name.endsWith(".html"); });
    std::ranges::sort(names, {}, [](const QString& name) { return Text::composed(name).toStdU32String(); });

    std::vector<QString> chapters;
    for (const auto& name : names) {
        if (auto page = archive->data(name)) chapters.push_back(HTMLDocument::text(QString::fromUtf8(*page)));
    }
    if (chapters.empty()) return {};
    return Text::joined(chapters, "\n\n");
}

qint64 Office::number(const QString& name) {
    auto isDigit = [](QChar c) { return c.isNumber(); };
    auto end = std::find_if(name.rbegin(), name.rend(), isDigit).base();
    auto begin = std::find_if_not(std::make_reverse_iterator(end), name.rend(), isDigit).base();
    return name.sliced(begin - name.begin(), end - begin).toLongLong();
}

} // namespace orvane
