#include "formats/XMLText.h"

#include <algorithm>

namespace orvane {

using Kind = XMLText::Rule::Kind;

static bool isBlank(char c) { return c == ' ' || c == '\t'; }

std::string XMLText::withTidyCells(const std::string& text) {
    std::string tidy;
    tidy.reserve(text.size());
    // The text before this position is final.
    size_t settled = 0;
    auto dropBlanks = [&] {
        while (tidy.size() > settled && isBlank(tidy.back())) tidy.pop_back();
    };
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '|') {
            tidy += text[i];
            continue;
        }
        auto next = i + 1;
        while (next < text.size() && isBlank(text[next])) ++next;
        if (next < text.size() && text[next] == '\n') {
            dropBlanks();
            tidy += '\n';
            i = next;
        } else if (next > i + 1 && text[i + 1] == ' ' && tidy.size() > settled && isBlank(tidy.back())) {
            dropBlanks();
            tidy += " | ";
            ++i;
        } else {
            tidy += '|';
            continue;
        }
        settled = tidy.size();
    }
    return tidy;
}

QString XMLText::read(QByteArrayView xml, const Rules& rules) {
    XMLText text(rules);
    text.read(xml);
    return text.text();
}

QString XMLText::text() {
    while (m_levels.size() > 1) endParagraph("\n");
    return QString::fromStdString(withTidyCells(m_levels.front().text)).trimmed();
}

const XMLText::Rule* XMLText::rule(std::string_view name) const {
    auto found = m_rules.find(name);
    return found == m_rules.end() ? nullptr : &found->second;
}

void XMLText::started(std::string_view name, const Attributes& attributes) {
    auto* rule = this->rule(name);
    if (m_omitted > 0) return omit();
    if (!rule) return;
    if (rule->kind == Kind::omitted) {
        // A property may also be switched off.
        auto value = attributes["val"];
        if (value != "0" && value != "false") omit(rule->around);
        return;
    }
    if (rule->kind == Kind::object) {
        m_outerDepths.push_back(std::exchange(m_textDepth, 0));
        auto part = attributes[rule->characters];
        if (part.data() && m_elsewhere)
            addBetween(m_elsewhere(QString::fromUtf8(part.data(), qsizetype(part.size()))).toStdString()
                       + "\n");
    }
    if (rule->kind == Kind::raised) setPosition("super");
    if (rule->kind == Kind::lowered) setPosition("sub");
    if (rule->kind == Kind::position) setPosition(attributes[rule->characters]);
    if (rule->kind == Kind::paragraph) m_levels.emplace_back();
    if (rule->kind == Kind::cell) ++m_cells;
    if (rule->kind == Kind::text || rule->holdsText) ++m_textDepth;
}

void XMLText::setPosition(std::string_view name) {
    using Position = Typesetting::Position;
    bool isBelow = name.starts_with("sub") || name.starts_with('-');
    m_position.reset();
    if (!name.empty() && name != "baseline" && name[0] != '0')
        m_position = isBelow ? Position::below : Position::above;
}

void XMLText::said(std::string_view text) {
    if (m_omitted > 0 || m_isSilent || m_textDepth == 0) return;
    auto& line = m_levels.back().text;
    if (!m_position) {
        line += text;
        return;
    }
    auto before = QString::fromUtf8(line.data() + line.size() - !line.empty(), !line.empty());
    line += Typesetting::written(QString::fromUtf8(text.data(), qsizetype(text.size())), *m_position, before)
                .toStdString();
}

void XMLText::ended(std::string_view name) {
    if (m_omitted > 0) {
        --m_omitted;
        return;
    }
    auto* rule = this->rule(name);
    if (!rule) return;
    if (rule->kind == Kind::text || rule->holdsText) --m_textDepth;
    auto& text = m_levels.back().text;
    switch (rule->kind) {
    case Kind::paragraph:
        return endParagraph(m_cells > 0 ? " " : "\n");
    case Kind::mark:
        if (!m_isSilent) text += rule->characters;
        return;
    case Kind::space:
        if (!m_isSilent && !text.empty() && !isBlank(text.back()) && text.back() != '\n') text += ' ';
        return;
    case Kind::cell:
        --m_cells;
        return addBetween(" | ");
    case Kind::row:
        return addBetween("\n");
    case Kind::page:
        return addBetween("\n\n");
    case Kind::object:
        m_textDepth = m_outerDepths.back();
        m_outerDepths.pop_back();
        return;
    case Kind::raised:
    case Kind::lowered:
    case Kind::run:
        return setPosition({});
    case Kind::text:
    case Kind::omitted:
    case Kind::position:
        return;
    }
}

void XMLText::endParagraph(std::string_view separator) {
    auto [text, after] = std::move(m_levels.back());
    m_levels.pop_back();
    text += separator;
    text += after;
    addBetween(text);
}

void XMLText::addBetween(std::string_view separator) {
    auto& level = m_levels.back();
    (m_levels.size() > 1 ? level.after : level.text) += separator;
}

} // namespace orvane
