// The people and conversations that the person chose among several in this request: `scope->part<PickedNames>()`. They are
// not asked again.
#pragma once

#include <QString>

#include <vector>

namespace orvane {

class PickedNames {
public:
    void add(const QString& name);
    // True when every name was chosen, however it is written. False for an empty list.
    bool have(const std::vector<QString>& names) const;

private:
    std::vector<QString> m_folded;
};

} // namespace orvane
