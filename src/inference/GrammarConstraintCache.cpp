/*
 * Gives each reply its own copy of a constraint that was compiled once for its model and schema.
 */
#include "inference/GrammarConstraintCache.h"

namespace orvane {

static constexpr size_t maxCompiled = 16;

GrammarConstraint GrammarConstraintCache::constraint(const QString& model, const QString& schema,
                                                     std::shared_ptr<const Vocabulary> vocabulary) {
    std::pair key(model, schema);
    {
        std::lock_guard lock(m_mutex);
        if (auto known = m_compiled.find(key); known != m_compiled.end()) return known->second;
    }
    // Compiled without the lock, since this may be slow. If two threads compile the same schema,
    // `emplace` keeps the first.
    GrammarConstraint compiled(std::move(vocabulary), schema);
    std::lock_guard lock(m_mutex);
    if (m_compiled.size() >= maxCompiled) m_compiled.clear();
    m_compiled.emplace(std::move(key), compiled);
    return compiled;
}

void GrammarConstraintCache::clear() {
    std::lock_guard lock(m_mutex);
    m_compiled.clear();
}

} // namespace orvane
