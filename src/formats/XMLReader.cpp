#include "formats/XMLReader.h"

#include <QStringDecoder>

#include <algorithm>

#include <expat.h>

namespace orvane {

// The parser's callbacks.
struct XMLReaderEvents {
    static XMLReader& reader(void* data) { return *static_cast<XMLReader*>(data); }

    static void XMLCALL start(void* data, const XML_Char* name, const XML_Char** attributes) {
        auto& self = reader(data);
        if (self.m_stopped) return;
        if (self.m_depth++ == 0) {
            std::string_view whole(name);
            self.m_prefix = whole.substr(0, whole.find(':') + 1);
        }
        if (self.m_depth > XMLReader::deepest) return self.stop();
        self.started(self.plain(name), XMLReader::Attributes(attributes, self.m_prefix));
    }
    static void XMLCALL end(void* data, const XML_Char* name) {
        auto& self = reader(data);
        if (self.m_stopped) return;
        --self.m_depth;
        self.ended(self.plain(name));
    }
    static void XMLCALL text(void* data, const XML_Char* text, int size) {
        auto& self = reader(data);
        if (!self.m_stopped) self.said({text, size_t(size)});
    }
    // The parser knows Unicode and Latin 1. Older files have other encodings, with one byte for each character.
    static int XMLCALL encoding(void*, const XML_Char* name, XML_Encoding* encoding) {
        QStringDecoder decoder(name);
        if (!decoder.isValid()) return XML_STATUS_ERROR;
        for (int i = 0; i < 256; ++i) {
            char byte = char(i);
            QString letter = QStringDecoder(name, QStringDecoder::Flag::Stateless)(QByteArrayView(&byte, 1));
            encoding->map[i] = letter.size() == 1 ? letter.front().unicode() : -1;
        }
        encoding->convert = nullptr;
        encoding->release = nullptr;
        return XML_STATUS_OK;
    }
    static void XMLCALL entity(void* data, const XML_Char*, int, const XML_Char*, int, const XML_Char*,
                               const XML_Char*, const XML_Char*, const XML_Char*) {
        reader(data).stop();
    }
};

static std::string_view withoutPrefix(std::string_view name, std::string_view prefix) {
    return name.starts_with(prefix) ? name.substr(prefix.size()) : name;
}

std::string_view XMLReader::Attributes::operator[](std::string_view name) const {
    for (auto* each = m_all; *each; each += 2) {
        if (withoutPrefix(each[0], m_prefix) == name) return each[1];
    }
    return {};
}

XMLReader::XMLReader() : m_parser(XML_ParserCreate(nullptr), XML_ParserFree) {
    if (!m_parser) throw std::bad_alloc();
    XML_SetUserData(m_parser.get(), this);
    XML_SetElementHandler(m_parser.get(), XMLReaderEvents::start, XMLReaderEvents::end);
    XML_SetCharacterDataHandler(m_parser.get(), XMLReaderEvents::text);
    XML_SetUnknownEncodingHandler(m_parser.get(), XMLReaderEvents::encoding, nullptr);
    XML_SetEntityDeclHandler(m_parser.get(), XMLReaderEvents::entity);
}

XMLReader::~XMLReader() = default;

bool XMLReader::read(QByteArrayView bytes) {
    constexpr qsizetype most = 1 << 20;
    while (!m_stopped && !bytes.isEmpty()) {
        auto piece = bytes.first(std::min(bytes.size(), most));
        bytes = bytes.sliced(piece.size());
        if (XML_Parse(m_parser.get(), piece.data(), int(piece.size()), false) != XML_STATUS_OK)
            m_stopped = true;
    }
    return !m_stopped;
}

void XMLReader::stop() {
    if (std::exchange(m_stopped, true)) return;
    XML_StopParser(m_parser.get(), false);
}

std::string_view XMLReader::plain(const char* name) const { return withoutPrefix(name, m_prefix); }

} // namespace orvane
