#include "inference/JsonLayout.h"

namespace orvane {

void JsonLayout::learn(QByteArrayView json) {
    QByteArray blanks;
    char last = 0;
    bool isInText = false;
    for (qsizetype i = 0; i < json.size(); ++i) {
        char byte = json[i];
        if (isInText) {
            if (byte == '\\') ++i;
            if (byte == '"') isInText = false;
            continue;
        }
        if (byte == ' ' || byte == '\n' || byte == '\t') {
            blanks += byte;
            continue;
        }
        if (last) m_blanks[{last, byte}] = std::exchange(blanks, {});
        last = byte;
        isInText = byte == '"';
    }
}

QByteArray JsonLayout::between(char before, char after) const {
    auto known = m_blanks.find({before, after});
    if (known != m_blanks.end()) return known->second;
    return before == ':' || before == ',' ? " " : "";
}

} // namespace orvane
