/*
 * Learns a writing style in one scan over JSON bytes and answers from two tables: white space by
 * the characters on either side, and emptiness by key. In learn, later observations overwrite
 * earlier ones, while expect only fills entries that are still absent.
 */
#include "inference/JsonLayout.h"

namespace orvane {

void JsonLayout::learn(QByteArrayView json) {
    QByteArray blanks, text, key;
    char last = 0;
    bool isInText = false;
    for (qsizetype i = 0; i < json.size(); ++i) {
        char byte = json[i];
        if (isInText) {
            isInText = byte != '"';
            if (isInText) text += byte;
            // Skips the escaped byte, so \" does not end the text.
            if (byte == '\\') ++i;
            if (!isInText && !key.isEmpty()) m_isEmpty[std::exchange(key, {})] = text.isEmpty();
            continue;
        }
        if (byte == ' ' || byte == '\n' || byte == '\t') {
            blanks += byte;
            continue;
        }
        if (last) m_blanks[{last, byte}] = std::exchange(blanks, {});
        // The byte after [ decides: "k": [] marks k as empty, "k": ["" does not, and the key is
        // spent before the element's text is read.
        bool isListBegun = last == '[' && !key.isEmpty();
        if (byte == 't' || byte == 'f' || isListBegun) {
            if (!key.isEmpty()) m_isEmpty[std::exchange(key, {})] = byte == 'f' || byte == ']';
        }
        if (byte == ':') key = text;
        if (byte == '{') key.clear();
        last = byte;
        isInText = byte == '"';
        if (isInText) text.clear();
    }
}

void JsonLayout::expect(QByteArrayView json) {
    JsonLayout expected;
    expected.learn(json);
    m_blanks.merge(expected.m_blanks);
    m_isEmpty.merge(expected.m_isEmpty);
}

QByteArray JsonLayout::usualValue(QByteArrayView json) const {
    // For {"a": [ the bracket is taken off, then the colon with its quotation mark, which leaves
    // the key a after the last quotation mark.
    char begun = json.endsWith('"') || json.endsWith('[') ? json.back() : 0;
    if (begun) json.chop(1);
    json = json.trimmed();
    if (!json.endsWith("\":")) return {};
    json.chop(2);
    auto key = json.sliced(json.lastIndexOf('"') + 1).toByteArray();
    auto known = m_isEmpty.find(key);
    if (known == m_isEmpty.end()) return {};
    if (!known->second) return begun == '[' ? between('[', '"') + '"' : QByteArray();
    if (begun == '"') return "\"";
    return begun ? between('[', ']') + "]" : between(':', 'f') + "false";
}

QByteArray JsonLayout::between(char before, char after) const {
    auto known = m_blanks.find({before, after});
    if (known != m_blanks.end()) return known->second;
    return before == ':' || before == ',' ? " " : "";
}

} // namespace orvane
