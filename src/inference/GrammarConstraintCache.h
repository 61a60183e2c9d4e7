// Compiled schemas by model, so that a schema which comes with every request is compiled once. Any thread.
#pragma once

#include "inference/GrammarConstraint.h"

#include <map>

namespace orvane {

class GrammarConstraintCache {
public:
    // A new constraint for one reply. Throws an Error when the schema cannot be compiled.
    GrammarConstraint constraint(const QString& model, const QString& schema,
                                 std::shared_ptr<const Vocabulary> vocabulary);
    // Call this when the model is unloaded or memory is short.
    void clear();

private:
    std::mutex m_mutex;
    std::map<std::pair<QString, QString>, GrammarConstraint> m_compiled;
};

} // namespace orvane
