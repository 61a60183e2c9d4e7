/*
 * Compares addresses with fixed lists of networks, and names with the many spellings of such
 * addresses. The checks for IPv4 and IPv6 work on raw numbers, and isPrivate() picks one of them
 * by protocol. isPrivateOrLocalHost() first normalises the name, then tries plain prefixes, then
 * lets the system parse it, and last looks for an address among the labels.
 */
#include "web/PrivateHosts.h"

#include <QStringList>

#include <algorithm>
#include <vector>

#include <arpa/inet.h>

namespace orvane {

namespace {

bool isInNet(quint32 address, quint32 net, int bits) { return (address ^ net) >> (32 - bits) == 0; }

quint32 lastFour(const Q_IPV6ADDR& address, int from) {
    return quint32(address[from]) << 24 | quint32(address[from + 1]) << 16 | quint32(address[from + 2]) << 8
           | address[from + 3];
}

bool beginsWith(const Q_IPV6ADDR& address, std::initializer_list<quint8> bytes) {
    return std::equal(bytes.begin(), bytes.end(), address.c);
}

// Whether a name contains a private address, like 10.0.0.1.nip: some services resolve such names to that address.
bool carriesPrivateAddress(const QString& host) {
    // Labels that are not numbers are skipped wherever they stand: "app.10.0.0.1.example" yields
    // 10, 0, 0, 1.
    std::vector<int> numbers;
    for (const auto& label : host.split('.', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        int number = label.toInt(&isNumber);
        if (isNumber) numbers.push_back(number);
    }
    if (numbers.size() != 4 || std::ranges::any_of(numbers, [](int one) { return one < 0 || one > 255; }))
        return false;
    int first = numbers[0], second = numbers[1];
    return first == 0 || first == 10 || first == 127 || (first == 100 && second >= 64 && second <= 127)
           || (first == 169 && second == 254) || (first == 172 && second >= 16 && second <= 31)
           || (first == 192 && second == 168);
}

} // namespace

bool PrivateHosts::isPrivateIPv4HostOrder(quint32 address) {
    return isInNet(address, 0x00000000, 8) || isInNet(address, 0x0A000000, 8)
           || isInNet(address, 0x64400000, 10) || isInNet(address, 0x7F000000, 8)
           || isInNet(address, 0xA9FE0000, 16) || isInNet(address, 0xAC100000, 12)
           || isInNet(address, 0xC0A80000, 16)
           // Multicast, reserved, and broadcast.
           || isInNet(address, 0xE0000000, 3);
}

bool PrivateHosts::isPrivateIPv6(const Q_IPV6ADDR& address) {
    // Unique local, link-local, site-local, and multicast.
    if ((address[0] & 0xFE) == 0xFC || (address[0] == 0xFE && address[1] >= 0x80) || address[0] == 0xFF)
        return true;
    // IPv4 addresses within IPv6: mapped, compatible (with :: and ::1), translated (NAT64), and tunnelled (6to4).
    if (beginsWith(address, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF})
        || beginsWith(address, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})
        || beginsWith(address, {0, 0x64, 0xFF, 0x9B, 0, 0, 0, 0, 0, 0, 0, 0}))
        return isPrivateIPv4HostOrder(lastFour(address, 12));
    // 6to4 keeps the IPv4 address right behind the prefix, in bytes 2 to 5: 2002:c0a8:0101:: holds
    // 192.168.1.1.
    return beginsWith(address, {0x20, 0x02}) && isPrivateIPv4HostOrder(lastFour(address, 2));
}

bool PrivateHosts::isPrivate(const QHostAddress& address) {
    if (address.protocol() == QAbstractSocket::IPv4Protocol)
        return isPrivateIPv4HostOrder(address.toIPv4Address());
    // An address of neither protocol, such as a null one, counts as private.
    return address.protocol() != QAbstractSocket::IPv6Protocol || isPrivateIPv6(address.toIPv6Address());
}

bool PrivateHosts::isPrivateOrLocalHost(const QString& name) {
    auto host = name.toLower();
    while (host.startsWith('[') || host.startsWith(']')) host.remove(0, 1);
    while (host.endsWith('[') || host.endsWith(']')) host.chop(1);
    // A zone, like the "%eth0" in "fe80::1%eth0", would keep inet_pton from reading the address.
    host = host.section('%', 0, 0);
    while (host.endsWith('.')) host.chop(1);

    if (host.isEmpty() || host == "localhost" || host.endsWith(".localhost") || host.endsWith(".local"))
        return true;
    if (host == "::1" || host.startsWith("fe80:") || host.startsWith("::ffff:")
        || host.startsWith("0:0:0:0:0:ffff:"))
        return true;
    // The colon tells an address from a name like "fda.example".
    if (host.contains(':') && (host.startsWith("fc") || host.startsWith("fd"))) return true;
    if (host.startsWith("0x")) return true;
    // The whole address as one number, which some programs read.
    bool isNumber = std::ranges::all_of(host, [](QChar sign) { return sign >= u'0' && sign <= u'9'; });
    if (isNumber) {
        // 2130706433 is 127.0.0.1. A number that fits 32 bits is refused whatever it stands for; a
        // larger one makes isNumber false and goes on to the checks below.
        host.toUInt(&isNumber);
        if (isNumber) return true;
    }

    auto text = host.toUtf8();
    Q_IPV6ADDR longAddress;
    if (::inet_pton(AF_INET6, text.constData(), longAddress.c) == 1) return isPrivateIPv6(longAddress);
    // Short forms that the system accepts: "127.1", "0177.0.0.1".
    in_addr shortAddress{};
    // Once the system reads the text as IPv4, its network alone decides. The result comes in
    // network byte order, while the check wants host order.
    if (::inet_aton(text.constData(), &shortAddress) == 1)
        return isPrivateIPv4HostOrder(ntohl(shortAddress.s_addr));
    return carriesPrivateAddress(host);
}

} // namespace orvane
