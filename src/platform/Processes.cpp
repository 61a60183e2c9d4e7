/*
 * Copies a fixed list of variables from Orvane's own environment; whatever else is set there stays
 * out of the result.
 */
#include "platform/Processes.h"

namespace orvane {

std::map<QString, QString> plainEnvironment(const QString& temporary) {
    std::map<QString, QString> variables;
    for (auto name : {"PATH", "HOME", "LANG", "LC_ALL", "LC_CTYPE", "TERM", "USER", "LOGNAME",
                      "DEVELOPER_DIR", "SDKROOT", "SOURCE_DATE_EPOCH"}) {
        auto value = qEnvironmentVariable(name);
        // An unset variable reads as empty too, so both are left out.
        if (!value.isEmpty()) variables[name] = value;
    }
    variables["TMPDIR"] = temporary + "/";
    return variables;
}

} // namespace orvane
