// The links of a page, one after the other: <a … href="ADDRESS" …>TITLE</a>. However the page is written, each part of
// it is looked at a fixed number of times.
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
    // Where the last "</a>" stands.
    qsizetype m_lastClose;
};

} // namespace orvane
