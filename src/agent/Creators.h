// Who built Orvane, by name. A setting of the build (ORVANE_CREATORS), empty by default: then no prompt and no answer
// speaks of creators.
#pragma once

#include "foundation/AppLanguage.h"

#include <vector>

namespace orvane {

struct Creators {
    std::vector<QString> names;

    static Creators ofThisBuild();

    bool empty() const { return names.empty(); }
    // "Ada Lovelace and Alan Turing".
    QString joined(AppLanguage language) const;
    // Whether the text has one of their first names as a word, with or without its accents.
    bool firstNameIn(const QString& text) const;
};

} // namespace orvane
