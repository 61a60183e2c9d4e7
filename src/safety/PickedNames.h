// The people and conversations that the person chose among several in this request:
// `scope->part<PickedNames>()`. They are not asked about them again.
#pragma once

#include <QString>

#include <vector>

namespace orvane {

class PickedNames {
public:
    void add(const QString& name);
    // Every one of the names, however it is written; false for none.
    bool have(const std::vector<QString>& names) const;

private:
    std::vector<QString> m_folded;
};

} // namespace orvane
