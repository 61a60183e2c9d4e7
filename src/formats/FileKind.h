// A kind of file: by which endings it goes, what people call it, and how its text is read. A new kind is a row in
// FileKind.cpp; one that is read like no other also needs its reader in orvane-reader.
#pragma once

#include <QString>

#include <set>
#include <vector>

namespace orvane {

struct FileKind {
    enum class Reader {
        // Text as it stands, whatever more is made of it.
        text,
        delimited,
        webPage,
        flatDocument,
        // What somebody has to take apart.
        pdf,
        word,
        oldWord,
        richText,
        workbook,
        slides,
        openDocument,
        book,
        preview, // only the picture of itself that it carries
        picture,
        none, // it holds no text
    };

    QString name = "text";
    Reader reader = Reader::text;
    // In lower case. People also name a file by one of the usual ones: "the budget xlsx".
    std::set<QString> endings = {}, rareEndings = {};
    // What people call such a file, folded.
    std::set<QString> words = {};

    static const std::vector<FileKind>& all();
    // The kind that the ending of a name or path tells. What nobody knows is text.
    static const FileKind& of(const QString& file);
    bool isKnown() const { return !endings.empty() || !rareEndings.empty(); }
    bool isPlain() const { return reader <= Reader::flatDocument; }

    // By a usual ending that somebody says; null for any other word.
    static const FileKind* said(const QString& word);
    // "pdf" for "Plan.PDF".
    static QString ending(const QString& file);
};

} // namespace orvane
