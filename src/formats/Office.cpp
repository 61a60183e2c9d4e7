/*
 * Gets the text of office documents by passing their XML through XMLText readers, each driven by a
 * table that tells what an element does to the text. For archives, the functions choose and order
 * the parts by name and join what the readers return, while flat() picks the table by the root
 * element of a single file. When a reader meets a chart or diagram, it calls back into Drawings,
 * which reads the part named there with a new reader. One Drawings serves a whole document, so its
 * record of parts already read spans all of them. Pages of e-books go through HTMLText instead.
 */
#include "formats/Office.h"

#include "base/HTMLText.h"
#include "base/Text.h"
#include "formats/OpenSheets.h"
#include "formats/Relations.h"
#include "formats/ZipReader.h"

#include <QDir>
#include <QHash>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <map>
#include <set>

namespace orvane {

namespace {

using Kind = XMLText::Rule::Kind;

// Serves both the parts of an archive and the single-file format of 2003. Word's own elements
// stand here without their usual "w:", while those of formulas and drawings keep their prefix, so
// a new entry has to follow the same form.
const XMLText::Rules wordRules{
    {"t", {Kind::text}},
    {"p", {Kind::paragraph}},
    {"tab", {Kind::mark, "\t"}},
    {"br", {Kind::mark, "\n"}},
    {"cr", {Kind::mark, "\n"}},
    {"noBreakHyphen", {Kind::mark, "-"}},
    {"r", {Kind::run}},
    {"vertAlign", {Kind::position, "val"}},
    {"tc", {Kind::cell}},
    {"tr", {Kind::row}},
    // Formulas.
    {"m:t", {Kind::text}},
    {"m:num", {Kind::mark, "/"}},
    {"c:chart", {Kind::object, "r:id"}},
    {"cx:chart", {Kind::object, "r:id"}},
    {"dgm:relIds", {Kind::object, "r:dm"}},
    // The old place of text that was moved. Deleted text is in elements of its own.
    {"moveFrom", {Kind::omitted}},
    // Hides the text around it.
    {"vanish", {.kind = Kind::omitted, .around = 2}},
};

// Also reads the notes of slides, and the diagrams of Word documents: Drawings uses this table for
// every part that is not a chart.
const XMLText::Rules slideRules{
    {"a:t", {Kind::text}},
    {"a:p", {Kind::paragraph}},
    {"a:br", {Kind::mark, "\n"}},
    {"a:r", {Kind::run}},
    {"a:rPr", {Kind::position, "baseline"}},
    {"m:t", {Kind::text}},
    {"m:num", {Kind::mark, "/"}},
    {"c:chart", {Kind::object, "r:id"}},
    {"cx:chart", {Kind::object, "r:id"}},
    {"dgm:relIds", {Kind::object, "r:dm"}},
};

// Titles, and a line for each row of data.
const XMLText::Rules chartRules{
    {"a:t", {Kind::text}}, {"a:p", {Kind::paragraph}}, {"pt", {Kind::cell, "", true}}, {"v", {Kind::text}},
    {"tx", {Kind::row}},   {"cat", {Kind::row}},       {"val", {Kind::row}},           {"xVal", {Kind::row}},
    {"yVal", {Kind::row}}, {"lvl", {Kind::row}},
};

// Serves text documents, presentations and the objects embedded in them. The elements of formulas
// are here because an embedded formula is a content.xml of its own, read by the same class.
const XMLText::Rules openDocumentRules{
    {"text:p", {Kind::paragraph, "", true}},
    {"text:h", {Kind::paragraph, "", true}},
    {"text:tab", {Kind::mark, "\t"}},
    {"text:line-break", {Kind::mark, "\n"}},
    {"text:s", {Kind::space}},
    {"text:span", {Kind::run}},
    {"table:table-cell", {Kind::cell}},
    {"table:table-row", {Kind::row}},
    {"draw:page", {Kind::page}},
    {"draw:object", {Kind::object, "xlink:href"}},
    // Formulas.
    {"math", {Kind::paragraph}},
    {"mi", {Kind::mark, " ", true}},
    {"mn", {Kind::mark, " ", true}},
    {"mo", {Kind::mark, " ", true}},
    {"mtext", {Kind::mark, " ", true}},
    {"text:tracked-changes", {Kind::omitted}},
    {"table:tracked-changes", {Kind::omitted}},
    // Not text: page headers, numbers of notes, authors of comments, descriptions and bytes of pictures.
    {"master-styles", {Kind::omitted}},
    {"text:note-citation", {Kind::omitted}},
    {"dc:creator", {Kind::omitted}},
    {"dc:date", {Kind::omitted}},
    {"meta:creator-initials", {Kind::omitted}},
    {"svg:title", {Kind::omitted}},
    {"svg:desc", {Kind::omitted}},
    {"binary-data", {Kind::omitted}},
};

// The text of an e-book with its title and authors, without the rest of its description.
const XMLText::Rules fictionBookRules{
    {"p", {Kind::paragraph, "", true}},
    {"v", {Kind::paragraph, "", true}},
    {"subtitle", {Kind::paragraph, "", true}},
    {"text-author", {Kind::paragraph, "", true}},
    {"book-title", {Kind::paragraph, "", true}},
    {"author", {Kind::paragraph}},
    {"first-name", {Kind::mark, " ", true}},
    {"middle-name", {Kind::mark, " ", true}},
    {"last-name", {Kind::mark, " ", true}},
    {"th", {Kind::cell, "", true}},
    {"td", {Kind::cell, "", true}},
    {"tr", {Kind::row}},
    {"sup", {Kind::raised}},
    {"sub", {Kind::lowered}},
    {"strikethrough", {Kind::omitted}},
    {"document-info", {Kind::omitted}},
};

const XMLText::Rules abiWordRules{
    {"p", {Kind::paragraph, "", true}},
    {"cell", {Kind::cell}},
    {"br", {Kind::mark, "\n"}},
};

// Excel's XML format of 2003.
const XMLText::Rules flatWorkbookRules{
    {"Data", {Kind::text}},
    {"Cell", {Kind::cell}},
    {"Row", {Kind::row}},
};

// Leaves out text that styles hide, and text that was deleted while changes were tracked. In flat files, deleted text
// is still in its place, between two marks.
class OpenDocumentText : public XMLText {
public:
    // Flat files and embedded objects are read without a lookup, so objects inside an embedded
    // object are not followed.
    explicit OpenDocumentText(Elsewhere elsewhere = {}) : XMLText(openDocumentRules, std::move(elsewhere)) {}

private:
    // Notes styles and deletions as they go by, so they must come before the text that refers to
    // them. All of this happens before the base class sees the element, since the list of changes
    // lies in an element whose text the table omits.
    void started(std::string_view name, const Attributes& attributes) override {
        if (name == "style:style") m_style = attributes["style:name"];
        if (name == "style:text-properties" && attributes["text:display"] == "none") m_hidden.insert(m_style);
        // Belongs to the style opened last. Properties without a position store an empty one.
        if (name == "style:text-properties") m_positions[m_style] = attributes["style:text-position"];
        if (name == "text:changed-region") m_change = attributes["text:id"];
        if (name == "text:deletion") m_deletions.insert(m_change);
        if (name == "text:change-start" || name == "text:change-end") {
            // Marks of insertions and other changes have ids that are not in m_deletions, so their
            // text stays.
            if (m_deletions.contains(attributes["text:change-id"])) setSilent(name == "text:change-start");
        }
        bool isHidden = name.starts_with("text:")
                        && (attributes["text:display"] == "none" || attributes["text:is-hidden"] == "true"
                            || (!m_hidden.empty() && m_hidden.contains(attributes["text:style-name"])));
        // Returns before the base class can apply a rule, so a hidden paragraph or span leaves no
        // trace of its own.
        if (isHidden) return omit();
        XMLText::started(name, attributes);
        if (name != "text:span") return;
        auto position = m_positions.find(attributes["text:style-name"]);
        // Comes after the base class has opened the run for this span, as the position is meant
        // for that run.
        if (position != m_positions.end()) setPosition(position->second);
    }

    std::string m_style;
    // std::less<> allows a search by string_view without building a string for every element.
    std::set<std::string, std::less<>> m_hidden;
    std::map<std::string, std::string, std::less<>> m_positions;
    std::string m_change;
    std::set<std::string, std::less<>> m_deletions;
};

// For XML that is in memory as a whole. The reader may be a temporary, since its text is taken
// before the call returns.
template <class Reader>
QString read(QByteArrayView xml, Reader&& reader) {
    reader.read(xml);
    return reader.text();
}

// Empty when there is no such part.
template <class Reader>
QString partText(const ZipReader& archive, const QString& name, Reader&& text) {
    // The reader keeps its state between pieces, so a tag may be cut anywhere and the part is not
    // needed in memory at once. Whatever the archive reports, the text gathered so far is
    // returned.
    archive.stream(name, [&](QByteArrayView piece) { return text.read(piece); });
    return text.text();
}

// The parts that another part refers to, by id.
QHash<QString, QString> related(const ZipReader& archive, const QString& part) {
    // For "ppt/slides/slide1.xml" the list is "ppt/slides/_rels/slide1.xml.rels". A target
    // "../charts/chart1.xml" in it is relative to the part's folder and becomes
    // "ppt/charts/chart1.xml"; one that begins with "/" counts from the root of the archive.
    // Without a list the result is empty, which notesOf relies on.
    Relations relations;
    auto folder = part.first(part.lastIndexOf('/') + 1);
    auto list = folder + "_rels/" + part.sliced(folder.size()) + ".rels";
    archive.stream(list, [&](QByteArrayView piece) { return relations.read(piece); });
    QHash<QString, QString> parts;
    for (const auto& [id, target] : relations.targets) {
        auto path =
            QDir::cleanPath("/" + (target.starts_with('/') ? "" : folder) + QString::fromStdString(target));
        parts.insert(QString::fromStdString(id), path.sliced(1));
    }
    return parts;
}

// Reads charts and diagrams, which are separate parts. Each is read once, however often it is named.
class Drawings {
public:
    explicit Drawings(const ZipReader& archive) : m_archive(archive) {}

    // Finds drawings by the ids in this part.
    XMLText::Elsewhere of(const QString& part) {
        // The list of ids is read once, when the lookup is made. The lookup keeps a pointer to
        // this object, which must outlive the reader that holds it.
        return [this, parts = related(m_archive, part)](const QString& id) {
            auto drawing = parts.value(id);
            auto& rules = drawing.contains("/charts/") ? chartRules : slideRules;
            // The new reader gets no lookup, so drawings within a drawing are not followed and the
            // reading cannot go in circles.
            return isNew(drawing) ? partText(m_archive, drawing, XMLText(rules)) : QString();
        };
    }
    // The same for OpenDocument, where the names are folders.
    XMLText::Elsewhere ofOpenDocument() {
        return [this](const QString& name) {
            // "./Object 1" becomes "Object 1/content.xml".
            auto part = QDir::cleanPath(name) + "/content.xml";
            return isNew(part) ? partText(m_archive, part, OpenDocumentText()) : QString();
        };
    }

private:
    // Asking also marks the part as read, so ask once, and only when about to read it.
    bool isNew(const QString& part) {
        if (m_read.contains(part)) return false;
        m_read.insert(part);
        return true;
    }

    const ZipReader& m_archive;
    QSet<QString> m_read;
};

// The part with a slide's notes. Notes are numbered independently of slides.
QString notesOf(const ZipReader& archive, const QString& slide) {
    auto parts = related(archive, slide);
    for (const auto& part : std::as_const(parts)) {
        if (part.startsWith("ppt/notesSlides/")) return part;
    }
    // Without any relations, the number is the best hint: "ppt/slides/slide3.xml" gives
    // "ppt/notesSlides/notesSlide3.xml". When there are relations but none leads to notes, the
    // slide has none, and a guess could bring those of another slide.
    return parts.isEmpty() ? QString(slide).replace("slides/slide", "notesSlides/notesSlide") : QString();
}

// Looks for the type anywhere in the bytes, so templates match too, and flat() can pass the
// beginning of a file.
bool isSpreadsheet(const QByteArray& type) {
    return type.contains("application/vnd.oasis.opendocument.spreadsheet");
}

} // namespace

std::optional<QString> Office::word(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive) return {};
    // Some programs add a number to its name.
    auto names = archive->names();
    auto isMain = [](const QString& name) {
        return name.startsWith("word/document") && name.endsWith(".xml");
    };
    auto main = std::ranges::find_if(names, isMain);
    // Another kind of archive ends here and gives nothing, which differs from a document with an
    // empty text.
    if (main == names.end()) return {};
    Drawings drawings(*archive);
    std::vector<QString> texts;
    // Ids are valid only within their own part, so each part gets its own lookup, while the record
    // of drawings is shared.
    for (const QString& part : {*main, QString("word/footnotes.xml"), QString("word/endnotes.xml")}) {
        if (archive->has(part))
            texts.push_back(partText(*archive, part, XMLText(wordRules, drawings.of(part))));
    }
    return Text::joined(texts, "\n\n");
}

std::optional<Office::Pages> Office::slides(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive) return {};
    auto names = archive->names();
    // The lists of relations are in "ppt/slides/_rels/", so the beginning of the name already
    // leaves them out.
    std::erase_if(names, [](const QString& name) {
        return !name.startsWith("ppt/slides/slide") || !name.endsWith(".xml");
    });
    if (names.empty()) return {};
    // By number, as by name "slide10.xml" would come before "slide2.xml".
    std::ranges::stable_sort(names, {}, number);

    Drawings drawings(*archive);
    std::vector<QString> slides;
    for (const auto& name : names) {
        // The heading counts positions, not file names: if the files are numbered 1, 2 and 5, the
        // last is slide 3.
        auto slide = "— Slide " + QString::number(slides.size() + 1) + " —\n"
                     + partText(*archive, name, XMLText(slideRules, drawings.of(name)));
        auto notes = partText(*archive, notesOf(*archive, name), XMLText(slideRules));
        if (!notes.isEmpty()) slide += "\n(notes) " + notes;
        slides.push_back(slide);
    }
    return Pages{qsizetype(slides.size()), Text::joined(slides, "\n\n")};
}

std::optional<QString> Office::openDocument(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive || !archive->has("content.xml")) return {};
    Drawings drawings(*archive);
    // An archive without a "mimetype" is read as a text document.
    if (isSpreadsheet(archive->data("mimetype").value_or("")))
        return partText(*archive, "content.xml", OpenSheets(drawings.ofOpenDocument()));
    return partText(*archive, "content.xml", OpenDocumentText(drawings.ofOpenDocument()));
}

std::optional<Office::Flat> Office::flat(const QByteArray& xml) {
    // Needs a letter after "<", so it passes over an XML declaration and a doctype. A prefix is
    // dropped: "w:wordDocument" gives "wordDocument".
    static const QRegularExpression firstElement(R"(<(?:\w+:)?([A-Za-z]\w*))");
    // Latin-1 makes one character of each byte, so the cut at 4096 cannot split one. The names
    // sought are plain ASCII.
    auto beginning = QString::fromLatin1(xml.first(std::min<qsizetype>(xml.size(), 4096)));
    auto root = firstElement.match(beginning).captured(1);
    if (root == "wordDocument") return Flat{"rich text", read(xml, XMLText(wordRules))};
    if (root == "FictionBook") return Flat{"e-book", read(xml, XMLText(fictionBookRules))};
    if (root == "abiword") return Flat{"rich text", read(xml, XMLText(abiWordRules))};
    if (root == "Workbook") return Flat{"Excel workbook", read(xml, XMLText(flatWorkbookRules))};
    // "document" is too common a name to tell the format, so the namespace has to appear near the
    // beginning as well.
    if (root != "document" || !beginning.contains("urn:oasis:names:tc:opendocument")) return {};
    bool hasSheets = isSpreadsheet(beginning.toLatin1());
    return Flat{"OpenDocument", hasSheets ? read(xml, OpenSheets()) : read(xml, OpenDocumentText())};
}

std::optional<QString> Office::epub(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive) return {};
    auto names = archive->names();
    std::erase_if(names,
                  [](const QString& name) { return !name.endsWith(".xhtml") && !name.endsWith(".html"); });
    // Composed names compare alike however their accents are stored. UTF-32 sorts by code point,
    // where UTF-16 would put characters beyond U+FFFF before some below it.
    std::ranges::sort(names, {}, [](const QString& name) { return Text::composed(name).toStdU32String(); });

    std::vector<QString> chapters;
    for (const auto& name : names) {
        // A chapter that cannot be read is left out, and the others still count.
        if (auto page = archive->data(name)) chapters.push_back(HTMLText::document(QString::fromUtf8(*page)));
    }
    if (chapters.empty()) return {};
    return Text::joined(chapters, "\n\n");
}

// Searches from the back. In "slide12.xml" the last digit is at 6, so `end` is 7; the first other
// character before it is at 4, so `begin` is 5, and the two characters between are "12". Without
// digits both stay at the start, and the empty string gives 0, as does a number too large for 64
// bits.
qint64 Office::number(const QString& name) {
    auto isDigit = [](QChar c) { return c.isNumber(); };
    auto end = std::find_if(name.rbegin(), name.rend(), isDigit).base();
    auto begin = std::find_if_not(std::make_reverse_iterator(end), name.rend(), isDigit).base();
    return name.sliced(begin - name.begin(), end - begin).toLongLong();
}

} // namespace orvane
