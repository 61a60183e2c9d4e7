#include "platform/linux/EvolutionServer.h"

#include "platform/linux/KeyGroup.h"

#include <QDBusArgument>
#include <QDBusConnectionInterface>
#include <QDBusMetaType>
#include <QDBusObjectPath>

#include <algorithm>

#include <gio/gio.h>

namespace orvane::EvolutionServer {

namespace {

constexpr std::chrono::seconds patience(8);

struct Names {
    const char* group;
    const char* service;
    const char* factory;
    const char* open;
    const char* interface;
    const char* query;
    const char* setting;
    const char* first;
};

const Names& namesOf(Kind kind) {
    static constexpr Names names[] = {{"Calendar", "Calendar", "CalendarFactory", "OpenCalendar", "Calendar",
                                       "GetObjectList", "default-calendar", "system-calendar"},
                                      {"Task List", "Calendar", "CalendarFactory", "OpenTaskList", "Calendar",
                                       "GetObjectList", "default-task-list", "system-task-list"},
                                      {"Address Book", "AddressBook", "AddressBookFactory", "OpenAddressBook",
                                       "AddressBook", "GetContactList", "default-address-book",
                                       "system-address-book"}};
    return names[size_t(kind)];
}

const QString prefix = "org.gnome.evolution.dataserver.";
const QString root = "/org/gnome/evolution/dataserver/";

// The service names end with a number that changes from release to release.
QString serviceName(const QString& name) {
    auto isDigit = [](QChar c) { return c.isDigit(); };
    auto* bus = QDBusConnection::sessionBus().interface();
    if (!bus) throw Error("There is no session bus.");
    for (const auto& one : bus->activatableServiceNames().value()) {
        auto rest = one.mid(prefix.size() + name.size());
        if (one.startsWith(prefix + name) && std::ranges::all_of(rest, isDigit)) return one;
    }
    throw Error("The calendar service (evolution-data-server) is not installed.");
}

using Interfaces = QMap<QString, QVariantMap>;
using Objects = QMap<QDBusObjectPath, Interfaces>;

} // namespace

bool isInstalled() {
    try {
        return !serviceName("Sources").isEmpty();
    } catch (const Error&) {
        return false;
    }
}

Task<std::vector<Source>> sources(Kind kind) {
    Bus::Object manager{serviceName("Sources"), root + "SourceManager", "org.freedesktop.DBus.ObjectManager"};
    auto answer =
        co_await Bus::ask(QDBusConnection::sessionBus(), manager, "GetManagedObjects", {}, patience);

    std::map<QString, QByteArray> descriptions;
    for (const auto& object : qdbus_cast<Objects>(answer.value(0))) {
        auto source = object.value(prefix + "Source");
        descriptions.emplace(source.value("UID").toString(), source.value("Data").toString().toUtf8());
    }
    // A source is off when its parent is, for example an account.
    std::function<bool(const QString&, int)> isOn = [&](const QString& id, int depth) {
        auto found = descriptions.find(id);
        if (id.isEmpty() || found == descriptions.end() || depth > 10) return true;
        KeyGroup source(found->second, "Data Source");
        return source.value("Enabled") != "false" && isOn(source.value("Parent"), depth + 1);
    };
    std::vector<Source> sources;
    for (const auto& [id, description] : descriptions) {
        if (!KeyGroup(description, namesOf(kind).group).exists() || !isOn(id, 0)) continue;
        sources.push_back({id, KeyGroup(description, "Data Source").localized("DisplayName")});
    }
    co_return sources;
}

Task<std::optional<Source>> standardSource(Kind kind) {
    auto chosen = setting("org.gnome.Evolution.DefaultSources", namesOf(kind).setting);
    auto all = co_await sources(kind);
    for (const auto& id : {chosen, QString(namesOf(kind).first)}) {
        auto found = std::ranges::find(all, id, &Source::id);
        if (found != all.end()) co_return *found;
    }
    co_return std::nullopt;
}

Task<QVariantList> ask(Kind kind, Source source, QString method, QVariantList arguments) {
    const auto& names = namesOf(kind);
    auto bus = QDBusConnection::sessionBus();
    Bus::Object factory{serviceName(names.service), root + names.factory, prefix + names.factory};
    QVariantList id{source.id};
    auto place = co_await Bus::ask(bus, factory, names.open, id, patience);
    Bus::Object opened{place.value(1).toString(), place.value(0).toString(), prefix + names.interface};
    co_await Bus::ask(bus, opened, "Open", {}, patience);
    co_return co_await Bus::ask(bus, opened, method, arguments, patience);
}

Task<std::vector<Contents>> find(Kind kind, QString query) {
    auto all = co_await sources(kind);
    QVariantList arguments{query};
    std::vector<Task<QVariantList>> asked;
    for (const auto& source : all) asked.push_back(ask(kind, source, namesOf(kind).query, arguments));
    std::vector<Contents> contents;
    std::exception_ptr failure;
    for (size_t i = 0; i < all.size(); ++i) {
        try {
            auto answer = co_await asked[i];
            contents.push_back({all[i], answer.value(0).toStringList()});
        } catch (const Error& error) {
            qWarning("[Calendar] A source did not answer: %s", error.what());
            failure = std::current_exception();
        }
    }
    if (failure && contents.empty()) std::rethrow_exception(failure);
    co_return contents;
}

QString setting(const char* schema, const char* key) {
    auto* known = g_settings_schema_source_get_default();
    auto* found = known ? g_settings_schema_source_lookup(known, schema, true) : nullptr;
    // GLib ends the program when asked for a missing key.
    bool hasKey = found && g_settings_schema_has_key(found, key);
    if (found) g_settings_schema_unref(found);
    if (!hasKey) return {};
    // GLib would end the program together with the bus. Held, so that the settings keep using this connection.
    static auto* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (bus) g_dbus_connection_set_exit_on_close(bus, false);
    auto* settings = g_settings_new(schema);
    auto* text = g_settings_get_string(settings, key);
    auto value = QString::fromUtf8(text);
    g_free(text);
    g_object_unref(settings);
    return value;
}

} // namespace orvane::EvolutionServer
