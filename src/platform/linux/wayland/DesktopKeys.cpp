/*
 * Tells whether the desktop already uses a key combination, by asking GNOME's settings or KDE's
 * shortcut service, whichever desktop runs. For GNOME, both sides are brought into one notation
 * and compared as text: name() converts the combination in question, fromGnome() each shortcut in
 * the settings, and both finish with joined(). KDE gets the combination as a number and answers
 * with its owners. On other desktops nothing counts as taken.
 */
#include "platform/linux/wayland/DesktopKeys.h"

#include "platform/linux/wayland/Session.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>

#include <map>
#include <memory>

#undef signals
#include <gio/gio.h>

namespace orvane {

// The modifiers come out in this fixed order, whatever order they had before, so that equal
// combinations give equal text: "<Alt><Primary>space" and "<Primary><Alt>space" both become
// "CTRL+ALT+space".
static QString joined(Qt::KeyboardModifiers modifiers, const QString& key) {
    QString name;
    for (auto [modifier, word] :
         {std::pair(Qt::ControlModifier, "CTRL+"), std::pair(Qt::AltModifier, "ALT+"),
          std::pair(Qt::ShiftModifier, "SHIFT+"), std::pair(Qt::MetaModifier, "LOGO+")}) {
        if (modifiers & modifier) name += word;
    }
    return name + key;
}

QString DesktopKeys::name(QKeyCombination key) {
    QString bare;
    if (key.key() == Qt::Key_Space) bare = "space";
    if (key.key() == Qt::Key_MicMute) bare = "XF86AudioMicMute";
    // Qt numbers these keys like the capital letters, so the code converts directly to a
    // character. It is lowered because fromGnome() lowers single letters too.
    if (key.key() >= Qt::Key_A && key.key() <= Qt::Key_Z) bare = QChar(key.key()).toLower();
    return bare.isEmpty() ? bare : joined(key.keyboardModifiers(), bare);
}

QString DesktopKeys::fromGnome(const QString& accelerator) {
    static const std::map<QString, Qt::KeyboardModifier> names{
        {"primary", Qt::ControlModifier}, {"control", Qt::ControlModifier}, {"ctrl", Qt::ControlModifier},
        {"alt", Qt::AltModifier},         {"mod1", Qt::AltModifier},        {"shift", Qt::ShiftModifier},
        {"super", Qt::MetaModifier},      {"mod4", Qt::MetaModifier}};
    // "<Super>L" splits into "<Super" and "L": the last part is the key, the others are modifiers
    // whose leading "<" is dropped by mid(1). The result is "LOGO+l".
    auto parts = accelerator.split('>');
    auto key = parts.takeLast();
    Qt::KeyboardModifiers modifiers;
    for (const auto& part : parts) {
        auto found = names.find(part.mid(1).toLower());
        if (found != names.end()) modifiers |= found->second;
    }
    if (key.isEmpty()) return {};
    return joined(modifiers, key.size() == 1 ? key.toLower() : key);
}

static bool isTakenByGnome(const QString& name) {
    for (auto* group : {"org.gnome.desktop.wm.keybindings", "org.gnome.shell.keybindings",
                        "org.gnome.mutter.keybindings", "org.gnome.settings-daemon.plugins.media-keys"}) {
        // g_settings_new() ends the program when a schema is not installed, so each one is looked
        // up first.
        auto* source = g_settings_schema_source_get_default();
        auto* schema = source ? g_settings_schema_source_lookup(source, group, true) : nullptr;
        if (!schema) continue;
        std::unique_ptr<GSettings, void (*)(gpointer)> settings(g_settings_new(group), g_object_unref);
        std::unique_ptr<gchar*, void (*)(gchar**)> keys(g_settings_schema_list_keys(schema), g_strfreev);
        bool isFound = false;
        for (auto** key = keys.get(); *key; ++key) {
            std::unique_ptr<GVariant, void (*)(GVariant*)> value(g_settings_get_value(settings.get(), *key),
                                                                 g_variant_unref);
            if (!g_variant_is_of_type(value.get(), G_VARIANT_TYPE_STRING_ARRAY)) continue;
            // The strings belong to the value; only the array around them is freed here.
            std::unique_ptr<const gchar*, void (*)(gpointer)> all(g_variant_get_strv(value.get(), nullptr),
                                                                  g_free);
            for (auto** one = all.get(); *one; ++one) isFound |= DesktopKeys::fromGnome(*one) == name;
        }
        g_settings_schema_unref(schema);
        if (isFound) return true;
    }
    return false;
}

// Ignores our own entry: KDE remembers the keys that an app had.
static bool isTakenByKde(QKeyCombination key) {
    auto question = QDBusMessage::createMethodCall("org.kde.kglobalaccel", "/kglobalaccel",
                                                   "org.kde.KGlobalAccel", "getGlobalShortcutsByKey");
    question.setArguments({key.toCombined()});
    auto answer = QDBusConnection::sessionBus().call(question, QDBus::Block, 2000).arguments().value(0);
    // An error or a timeout leaves no array to read, and the key counts as free.
    if (answer.userType() != qMetaTypeId<QDBusArgument>()) return false;
    const auto owners = answer.value<QDBusArgument>();
    bool isTaken = false;
    owners.beginArray();
    while (!owners.atEnd()) {
        QString action, actionTitle, app;
        owners.beginStructure();
        // Only the first three fields matter; endStructure() skips the rest.
        owners >> action >> actionTitle >> app;
        owners.endStructure();
        isTaken |= app != "com.orvane.os";
    }
    owners.endArray();
    return isTaken;
}

bool DesktopKeys::isTaken(QKeyCombination key) {
    if (Session::desktop() == Session::Desktop::gnome) return isTakenByGnome(name(key));
    return Session::desktop() == Session::Desktop::kde && isTakenByKde(key);
}

} // namespace orvane
