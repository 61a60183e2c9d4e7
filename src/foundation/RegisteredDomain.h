// The part of a host that one owner registers: "news.bbc.co.uk" gives "bbc.co.uk", and "lan.github.io" itself. Two hosts
// with the same registered domain are one site.
#pragma once

#include <QString>

namespace orvane {

// The host itself where nobody can register a part of it: a public suffix, one word, an IP address. Empty for an empty
// host.
QString registeredDomain(const QString& host);

} // namespace orvane
