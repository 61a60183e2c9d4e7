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
            // A line of its own. A paragraph inside another one (a note, a text box) comes after the outer one.
            paragraph,
            // Replaced by characters, such as a tab.
            mark,
            // A blank, unless one was written before it.
            space,
            // Parts of a table; in a cell, paragraphs share one line.
            cell,
            row,
            // Ends with a blank line.
            page,
            // A drawing in a paragraph: only its own paragraphs count as text. If the attribute `characters` names
            // another part, that part gives the text.
            object,
            // Left out with everything in it: deleted text, a note's author.
            omitted,
            // Text above the line, or below: "10⁶".
            raised,
            lowered,
            // The attribute `characters` tells the position of the text that follows, until the run ends.
            position,
            run,
        };
        Kind kind;
        const char* characters = "";
        // Whether its own characters count, or only those of text elements in it.
        bool holdsText = false;
        // For `omitted`: how many enclosing elements are left out from here on, too.
        int around = 0;
    };
    using Rules = std::unordered_map<std::string_view, Rule>;
    // Gives the text of another part by its name in this one.
    using Elsewhere = std::function<QString(const QString& name)>;

    explicit XMLText(const Rules& rules, Elsewhere elsewhere = {})
        : m_rules(rules), m_elsewhere(std::move(elsewhere)) {}
    static QString read(QByteArrayView xml, const Rules& rules);
    // Puts one blank on either side of each cell separator, and removes separators at the end of a line.
    static std::string withTidyCells(const std::string& text);

    using XMLReader::read;
    // Call this once everything was read.
    QString text();

protected:
    void started(std::string_view name, const Attributes& attributes) override;
    // Leaves out the element that just started, and the rest of `around` enclosing ones.
    void omit(int around = 0) { m_omitted += 1 + around; }
    // `name` is the value of a property: "superscript", "sub 58%", "-25000", "baseline".
    void setPosition(std::string_view name);
    // Ignores text from here on, across elements, or counts it again.
    void setSilent(bool isSilent) { m_isSilent = isSilent; }

private:
    void ended(std::string_view name) override;
    void said(std::string_view text) override;
    const Rule* rule(std::string_view name) const;
    void endParagraph(std::string_view separator);
    // Adds text between the lines of a paragraph that is still open.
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
    // The values of `m_textDepth` around each open object.
    std::vector<int> m_outerDepths;
    int m_cells = 0;
};

} // namespace orvane
