// Reads untrusted XML and reports each element as it passes, without building a tree. It stops at the first error, at
// declared entities (a few bytes can expand to gigabytes) and at elements that are nested too deeply. What was reported
// until then counts.
//
// Names keep their prefixes, except for the prefix of the outermost element, which each program chooses for itself:
// both <w:document><w:p> and <document><p> give "document" and "p".
#pragma once

#include <QByteArray>

#include <memory>
#include <string_view>

struct XML_ParserStruct;

namespace orvane {

class XMLReader {
public:
    static constexpr int deepest = 256;

    // Valid until the next element starts.
    class Attributes {
    public:
        Attributes(const char** all, std::string_view prefix) : m_all(all), m_prefix(prefix) {}
        // `data()` is null when there is no such attribute.
        std::string_view operator[](std::string_view name) const;

    private:
        const char** m_all;
        std::string_view m_prefix;
    };

    XMLReader();
    virtual ~XMLReader();
    XMLReader(const XMLReader&) = delete;

    // Reads the next bytes. False once nothing more will be reported.
    bool read(QByteArrayView bytes);

protected:
    virtual void started(std::string_view name, const Attributes& attributes) = 0;
    virtual void ended(std::string_view name) = 0;
    // One text may come in several pieces.
    virtual void said(std::string_view text) = 0;

    // Reports nothing more.
    void stop();

private:
    friend struct XMLReaderEvents;
    std::string_view plain(const char* name) const;

    std::unique_ptr<XML_ParserStruct, void (*)(XML_ParserStruct*)> m_parser;
    std::string m_prefix;
    int m_depth = 0;
    bool m_stopped = false;
};

} // namespace orvane
