// Which hosts are this computer, its local network, or a way of writing one of their addresses. Nothing that a page or
// a model names is ever fetched from there.
#pragma once

#include <QHostAddress>

namespace orvane::PrivateHosts {

// By the name alone, without asking where it leads.
bool isPrivateOrLocalHost(const QString& host);

bool isPrivateIPv4HostOrder(quint32 address);
bool isPrivateIPv6(const Q_IPV6ADDR& address);
bool isPrivate(const QHostAddress& address);

} // namespace orvane::PrivateHosts
