// Reads XML from outside and tells of each element as it passes, without building a tree. It stops at the first fault,
// at declared entities (a few bytes of them can stand for gigabytes) and where elements lie too deep; what was told
// until then counts.
//
// Names come as they are written, with their prefixes, but for the prefix of the outermost element, which each program
// chooses for itself: both <w:document><w:p> and <document><p> tell of "document" and "p".
#pragma once

#include <QByteArray>

#include <memory>
#include <string_view>

struct XML_ParserStruct;

namespace orvane {

class XMLReader {
public:
    static constexpr int deepest = 256;

    // Of the element that just started, until the next one.
    class Attributes {
    public:
        Attributes(const char** all, std::string_view prefix) : m_all(all), m_prefix(prefix) {}
        // Nothing when there is none: `data()` is then null.
        std::string_view operator[](std::string_view name) const;

    private:
        const char** m_all;
        std::string_view m_prefix;
    };

    XMLReader();
    virtual ~XMLReader();
    XMLReader(const XMLReader&) = delete;

    // The next bytes; false once there is nothing more to tell.
    bool read(QByteArrayView bytes);

protected:
    virtual void started(std::string_view name, const Attributes& attributes) = 0;
    virtual void ended(std::string_view name) = 0;
    // Possibly in several pieces.
    virtual void said(std::string_view text) = 0;

    // Tells of nothing more.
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
