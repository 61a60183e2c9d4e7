/*
 * Works out the file locations as plain strings: standard() from the XDG variables or their usual
 * folders, below() from one given folder.
 */
#include "foundation/OrvanePaths.h"

#include <QDir>

namespace orvane {

// A folder of the XDG base directory rules, which ignore relative paths.
static QString baseFolder(const char* variable, const QString& usual) {
    auto folder = qEnvironmentVariable(variable);
    // An unset variable gives an empty string, which is not absolute and so takes the usual folder
    // too.
    return QDir::isAbsolutePath(folder) ? QDir::cleanPath(folder) : QDir::homePath() + "/" + usual;
}

OrvanePaths OrvanePaths::standard(const QString& identifier) {
    bool released = identifier.isEmpty() || identifier == "com.orvane.os";
    // The identifier "com.orvane.test" gives the folder name "OrvaneOS-com.orvane.test".
    QString name = released ? "OrvaneOS" : "OrvaneOS-" + identifier;
    auto settings = baseFolder("XDG_CONFIG_HOME", ".config") + "/" + name;
    return {baseFolder("XDG_DATA_HOME", ".local/share") + "/" + name,
            baseFolder("XDG_STATE_HOME", ".local/state") + "/" + name + "/logs", QDir::homePath(),
            settings + "/settings.json", settings + "/secrets"};
}

OrvanePaths OrvanePaths::below(const QString& folder) {
    return {folder + "/data", folder + "/logs", folder + "/home", folder + "/settings.json",
            folder + "/secrets"};
}

} // namespace orvane
