#include "platform/linux/DesktopScale.h"

#include "platform/linux/XServer.h"

#include <algorithm>
#include <cstring>

namespace orvane {

// A number from the desktop's settings for apps. Each entry has a name, padded to four bytes, a serial number and the value.
static std::optional<qint32> number(const QByteArray& settings, const QByteArray& name) {
    auto found = settings.indexOf(name);
    auto value = found + (name.size() + 3) / 4 * 4 + 4;
    if (found < 0 || value + 4 > settings.size()) return {};
    qint32 number = 0;
    std::memcpy(&number, settings.constData() + value, sizeof number);
    return number;
}

static QByteArray settings(const XServer& server) {
    auto cookie = xcb_get_selection_owner(server.connection(), server.atom("_XSETTINGS_S0"));
    XReply<xcb_get_selection_owner_reply_t> reply(
        xcb_get_selection_owner_reply(server.connection(), cookie, nullptr));
    if (!reply || reply->owner == XCB_WINDOW_NONE) return {};
    auto words = server.numbers(reply->owner, "_XSETTINGS_SETTINGS");
    return {reinterpret_cast<const char*>(words.data()), qsizetype(words.size() * sizeof(quint32))};
}

double scaleUnknownToQt(const XServer& server) {
    if (!server.isConnected()) return 1;
    auto told = settings(server);
    // Then the dots per inch that Qt reads are scaled already.
    if (number(told, "Gdk/UnscaledDPI")) return 1;
    double scale = number(told, "Gdk/WindowScalingFactor").value_or(1);
    // The person's own setting for all GTK apps takes precedence.
    if (double own = qEnvironmentVariable("GDK_SCALE").toDouble(); own > 0) {
        double ofText = qEnvironmentVariable("GDK_DPI_SCALE").toDouble();
        scale = own * (ofText > 0 ? ofText : 1);
    }
    return std::clamp(scale, 1.0, 4.0);
}

} // namespace orvane
