// A kind of file: its endings, what people call it, and how its text is read. To add a kind, add a row in FileKind.cpp
// and, if no reader fits, a reader in orvane-reader.
#pragma once

#include <QString>

#include <set>
#include <vector>

namespace orvane {

struct FileKind {
    enum class Reader {
        // Files of plain text.
        text,
        delimited,
        webPage,
        flatDocument,
        // These must be parsed.
        pdf,
        word,
        oldWord,
        richText,
        workbook,
        slides,
        openDocument,
        book,
        preview, // only the preview picture that it contains
        picture,
        none, // it holds no text
    };

    QString name = "text";
    Reader reader = Reader::text;
    // In lower case. People also name a file by one of the usual ones: "the budget xlsx".
    std::set<QString> endings = {}, rareEndings = {};
    // People's words for such a file, folded.
    std::set<QString> words = {};

    static const std::vector<FileKind>& all();
    // The kind by the ending of a name or path. Unknown endings count as text.
    static const FileKind& of(const QString& file);
    bool isKnown() const { return !endings.empty() || !rareEndings.empty(); }
    bool isPlain() const { return reader <= Reader::flatDocument; }

    // The kind with this usual ending; null for any other word.
    static const FileKind* said(const QString& word);
    // "pdf" for "Plan.PDF".
    static QString ending(const QString& file);
};

} // namespace orvane
