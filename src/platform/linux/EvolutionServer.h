// Evolution Data Server, where desktops keep calendars, tasks and contacts, those of online accounts included. All
// functions but `isInstalled` throw an Error.
#pragma once

#include "platform/linux/Bus.h"

#include <QStringList>

namespace orvane::EvolutionServer {

enum class Kind { calendar, taskList, addressBook };

struct Source {
    QString id;
    QString name;
    bool operator==(const Source&) const = default;
};

bool isInstalled();

// The sources that the person has switched on.
Task<std::vector<Source>> sources(Kind kind);
// The source for new entries; nothing when it is gone.
Task<std::optional<Source>> standardSource(Kind kind);

// Opens the source and calls the method. Sources on the network may be slow.
Task<QVariantList> ask(Kind kind, Source source, QString method, QVariantList arguments);

struct Contents {
    Source source;
    QStringList texts;
};
// The entries that match a query, from all sources at once. A source that fails is logged and left out; throws only when all
// fail.
Task<std::vector<Contents>> find(Kind kind, QString query);

// A value of the desktop's settings; empty where it has none.
QString setting(const char* schema, const char* key);

} // namespace orvane::EvolutionServer
