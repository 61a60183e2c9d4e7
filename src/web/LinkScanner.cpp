/*
 * Walks through a page from left to right and hands out one link per call of next(), as views into
 * the page's own text, so that text must outlive the scanner and its links. next() finds the
 * opening tags and linkAt() judges each; the scan resumes behind the closing tag of the link last
 * returned. The last closing tag, found once at the start, bounds both.
 */
#include "web/LinkScanner.h"

#include "base/HTMLText.h"

namespace orvane {

static constexpr QStringView addressMark = u"href=\"";
static constexpr QStringView closingTag = u"</a>";

LinkScanner::LinkScanner(QStringView html)
    : m_html(html), m_lastClose(html.lastIndexOf(closingTag, -1, Qt::CaseInsensitive)) {}

std::optional<LinkScanner::Link> LinkScanner::next() {
    for (auto at = m_html.indexOf(u'<', m_from); at >= 0 && at < m_lastClose; at = m_html.indexOf(u'<', at)) {
        if (!HTMLText::opens(m_html, at, u"a")) {
            ++at;
            continue;
        }
        auto tagEnd = m_html.indexOf(u'>', at);
        if (tagEnd < 0) break;
        if (auto link = linkAt(at, tagEnd)) {
            m_from = link->end;
            return link;
        }
        // No other link that begins before the ">" has an address either.
        at = tagEnd + 1;
    }
    m_from = m_html.size();
    return {};
}

// The last complete address of the tag counts. Only this one can contain a ">".
std::optional<LinkScanner::Link> LinkScanner::linkAt(qsizetype begin, qsizetype tagEnd) const {
    auto tag = m_html.mid(begin, tagEnd - begin);
    for (auto mark = tag.lastIndexOf(addressMark, -1, Qt::CaseInsensitive); mark > 0;
         mark = tag.lastIndexOf(addressMark, -1, Qt::CaseInsensitive)) {
        tag = tag.first(mark);
        auto address = begin + mark + addressMark.size();
        auto addressEnd = m_html.indexOf(u'"', address);
        // Covers an empty address and a missing quote, where addressEnd is -1.
        if (addressEnd <= address) continue;
        // A missing ">" gives 1 + -1 = 0. As no title may begin behind the last closing tag, the
        // search for innerEnd below must succeed.
        auto inner = 1 + (addressEnd < tagEnd ? tagEnd : m_html.indexOf(u'>', addressEnd));
        if (inner == 0 || inner > m_lastClose) continue;
        auto innerEnd = m_html.indexOf(closingTag, inner, Qt::CaseInsensitive);
        return Link{.address = m_html.mid(address, addressEnd - address),
                    .inner = m_html.mid(inner, innerEnd - inner),
                    .begin = begin,
                    .end = innerEnd + closingTag.size()};
    }
    return {};
}

} // namespace orvane
