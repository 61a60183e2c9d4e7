// The names of Orvane's creators, set at build time (ORVANE_CREATORS). Empty by default: then no prompt and no answer
// mentions creators.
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
    // Whether the text contains one of their first names as a word, with or without accents.
    bool firstNameIn(const QString& text) const;
};

} // namespace orvane
