// The links of a page, one after the other: <a … href="ADDRESS" …>TITLE</a>. Looks at each part of the page a fixed
// number of times, so that no page can make it slow.
#pragma once

#include <QStringView>

#include <optional>

namespace orvane {

class LinkScanner {
public:
    struct Link {
        QStringView address;
        QStringView inner;
        qsizetype begin = 0, end = 0;
    };

    explicit LinkScanner(QStringView html);
    std::optional<Link> next();

private:
    std::optional<Link> linkAt(qsizetype begin, qsizetype tagEnd) const;

    QStringView m_html;
    qsizetype m_from = 0;
    // The place of the last "</a>".
    qsizetype m_lastClose;
};

} // namespace orvane
