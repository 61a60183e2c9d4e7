// Windows that other apps opened while a request works in one app: a file that was opened in the file manager, or a link. No
// look at the app shows them. A part of the request:
//
//     scope->part<OpenedElsewhere>().note(computer, app);      // at each look
//     text += scope->part<OpenedElsewhere>().told();
#pragma once

#include "platform/Apps.h"
#include "platform/Platform.h"

#include <optional>
#include <set>

namespace orvane {

class OpenedElsewhere {
public:
    void note(const Platform& computer, const App& working);
    // One line for each such app, for the model, once. Empty when there is none.
    QString told();
    // Whether the last of these windows is what the person sees.
    bool isInFront(const Platform& computer) const;

private:
    // Absent before the first look.
    std::optional<std::set<quint64>> m_known;
    std::set<QString> m_apps;
    quint64 m_last = 0;
};

} // namespace orvane
