// The text of one XML part of a document. Its rules say what each element means: which hold text, which end a line.
#pragma once

#include "base/Typesetting.h"
#include "formats/XMLReader.h"

#include <QString>

#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace orvane {

class XMLText : protected XMLReader {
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
            // A drawing within a paragraph: its own paragraphs count, nothing else that it holds is text. Where the
            // attribute `characters` names another part, it is that one's text.
            object,
            // With all that lies in it: what was deleted, who wrote a note.
            omitted,
            // Its text stands above the line, or below: "10⁶".
            raised,
            lowered,
            // The attribute `characters` says so of the text that follows, until the run ends.
            position,
            run,
        };
        Kind kind;
        const char* characters = "";
        // Whether its own characters count, or only those of text elements in it.
        bool holdsText = false;
        // For what is omitted: how many elements around it are left out from here on, too.
        int around = 0;
    };
    using Rules = std::unordered_map<std::string_view, Rule>;
    // The text that a name in one part stands for.
    using Elsewhere = std::function<QString(const QString& name)>;

    explicit XMLText(const Rules& rules, Elsewhere elsewhere = {})
        : m_rules(rules), m_elsewhere(std::move(elsewhere)) {}
    static QString read(QByteArrayView xml, const Rules& rules);
    // One blank on either side of what separates cells, and none of it at a line's end.
    static std::string withTidyCells(const std::string& text);

    using XMLReader::read;
    // Once everything was read.
    QString text();

protected:
    void started(std::string_view name, const Attributes& attributes) override;
    // Leaves out the element that just started, and the rest of so many around it.
    void omit(int around = 0) { m_omitted += 1 + around; }
    // As a property names it: "superscript", "sub 58%", "-25000", "baseline".
    void setPosition(std::string_view name);
    // From here on, across elements, text does not count, or counts again.
    void setSilent(bool isSilent) { m_isSilent = isSilent; }

private:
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
    const Elsewhere m_elsewhere;
    std::vector<Level> m_levels{1};
    int m_omitted = 0;
    bool m_isSilent = false;
    std::optional<Typesetting::Position> m_position;
    int m_textDepth = 0;
    // Of the texts around each open object.
    std::vector<int> m_outerDepths;
    int m_cells = 0;
};

} // namespace orvane
