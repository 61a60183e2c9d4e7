#include "platform/linux/LinuxInput.h"

#include "platform/linux/Bus.h"

#include <QRegularExpression>

#include <xcb/screensaver.h>

namespace orvane {

static Bus::Object player(const QString& service) {
    return {service, "/org/mpris/MediaPlayer2", "org.mpris.MediaPlayer2.Player"};
}

// The one that plays, else one that was paused, else any that answers.
static Task<QString> currentPlayer(QDBusConnection bus) {
    Bus::Object names{"org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus"};
    auto answer = co_await Bus::call(bus, names, "ListNames", {});
    auto players = answer.value_or(QVariantList())
                       .value(0)
                       .toStringList()
                       .filter(QRegularExpression("^org\\.mpris\\.MediaPlayer2\\."));
    // All at once: several that hang take no longer than one.
    std::vector<Task<QVariant>> asked;
    for (const auto& name : players) asked.push_back(Bus::property(bus, player(name), "PlaybackStatus"));
    QString current;
    for (size_t i = 0; i < asked.size(); ++i) {
        auto status = co_await asked[i];
        if (status == "Playing") co_return players[i];
        if (status == "Paused" || (status.isValid() && current.isEmpty())) current = players[i];
    }
    co_return current;
}

Task<bool> LinuxInput::press(MediaKey key) {
    auto bus = QDBusConnection::sessionBus();
    auto service = co_await currentPlayer(bus);
    if (service.isEmpty()) co_return false;
    QString method = key == MediaKey::playPause ? "PlayPause" : key == MediaKey::next ? "Next" : "Previous";
    auto answer = co_await Bus::call(bus, player(service), method, {});
    co_return answer.has_value();
}

Duration LinuxInput::sinceLastInput() const {
    if (!m_server.has(xcb_screensaver_id)) return Duration(0);
    auto* connection = m_server.connection();
    XReply<xcb_screensaver_query_info_reply_t> reply(xcb_screensaver_query_info_reply(
        connection, xcb_screensaver_query_info(connection, m_server.root()), nullptr));
    return std::chrono::milliseconds(reply ? reply->ms_since_user_input : 0);
}

} // namespace orvane
