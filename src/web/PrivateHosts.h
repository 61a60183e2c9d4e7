// Recognises this computer and its local network, however their addresses are written. Nothing that a page or a model
// names is ever fetched from there.
#pragma once

#include <QHostAddress>

namespace orvane::PrivateHosts {

// Judges the name alone, without resolving it.
bool isPrivateOrLocalHost(const QString& host);

bool isPrivateIPv4HostOrder(quint32 address);
bool isPrivateIPv6(const Q_IPV6ADDR& address);
bool isPrivate(const QHostAddress& address);

} // namespace orvane::PrivateHosts
