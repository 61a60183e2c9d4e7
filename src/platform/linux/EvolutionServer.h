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

// What the person has switched on.
Task<std::vector<Source>> sources(Kind kind);
// Where new entries go; nothing when it is gone.
Task<std::optional<Source>> standardSource(Kind kind);

// Opens the source and asks it. One on the network may take its time.
Task<QVariantList> ask(Kind kind, Source source, QString method, QVariantList arguments);

struct Contents {
    Source source;
    QStringList texts;
};
// The entries that fit a query, of all sources at once. One that does not answer is left out, with a line in the log; only
// when none does, it throws.
Task<std::vector<Contents>> find(Kind kind, QString query);

// A value of the desktop's settings; empty where it has none.
QString setting(const char* schema, const char* key);

} // namespace orvane::EvolutionServer
