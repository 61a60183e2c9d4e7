// A call that only looks odd is refused once, with the reason and how to go on. The repeated call is carried out.
//
//     if (scope->part<Doubts>().isNew("time"))
//         co_return ToolResult::failed("They said half past six. Call again to set 19:45 anyway.");
#pragma once

#include <QString>

#include <set>

namespace orvane {

class Doubts {
public:
    // True the first time that this request meets the doubt, false afterwards.
    bool isNew(const QString& doubt) { return m_raised.insert(doubt).second; }

private:
    std::set<QString> m_raised;
};

} // namespace orvane
