// The text of one XML part of a document. Its rules say what each element means: which hold text, which end a line.
#pragma once

#include "formats/XMLReader.h"

#include <QString>

#include <string>
#include <unordered_map>
#include <vector>

namespace orvane {

class XMLText : private XMLReader {
public:
    struct Rule {
        enum class Kind {
            // Holds text and nothing else of interest.
            text,
            // A line of its own. One that lies in another (a note, a text box) comes after that, which stays whole.
            paragraph,
            // Stands for characters: a tab.
            mark,
            // A blank, where none was written before it.
            space,
            // Parts of a table; in a cell, paragraphs share one line.
            cell,
            row,
            // Ends with a blank line.
            page,
            // With all that lies in it: what was deleted, who wrote a note.
            omitted,
        };
        Kind kind;
        const char* characters = "";
        // For paragraphs: whether their characters count, or only those of text elements in them.
        bool holdsText = false;
    };
    using Rules = std::unordered_map<std::string_view, Rule>;

    explicit XMLText(const Rules& rules) : m_rules(rules) {}
    static QString read(QByteArrayView xml, const Rules& rules);
    // One blank on either side of what separates cells, and none of it at a line's end.
    static std::string withTidyCells(const std::string& text);

    using XMLReader::read;
    // Once everything was read.
    QString text();

private:
    void started(std::string_view name, const Attributes& attributes) override;
    void ended(std::string_view name) override;
    void said(std::string_view text) override;
    const Rule* rule(std::string_view name) const;
    void endParagraph(std::string_view separator);
    // Between the lines of a paragraph that is still open.
    void addBetween(std::string_view separator);

    // The document, and above it the open paragraphs.
    struct Level {
        std::string text;
        std::string after;
    };

    const Rules& m_rules;
    std::vector<Level> m_levels{1};
    int m_omitted = 0;
    int m_textDepth = 0;
    int m_cells = 0;
};

} // namespace orvane
