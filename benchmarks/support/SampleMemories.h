// The memories that Orvane may gather in a few years.
#pragma once

#include "base/Files.h"
#include "memory/MemoryStore.h"
#include "memory/SentenceEmbedding.h"
#include "support/Finished.h"

#include <QRandomGenerator>

namespace orvane {

// 5,000 memories. Each joins halves of two realistic ones, so that words are as common as usual. 500 are English, with
// vectors.
inline void fillWithMemories(MemoryStore& store) {
    QStringList english, vietnamese;
    for (const auto& line :
         QString::fromUtf8(Files::read(MEMORIES).value()).split('\n', Qt::SkipEmptyParts)) {
        if (line.startsWith('#')) continue;
        auto content = line.section('|', -1).trimmed();
        (looksVietnamese(content) ? vietnamese : english).push_back(content);
    }
    QRandomGenerator random(7);
    auto half = [&](const QStringList& memories, bool isFirst) {
        auto words = memories[random.bounded(int(memories.size()))].split(' ');
        auto middle = words.size() / 2;
        return (isFirst ? words.first(middle) : words.sliced(middle)).join(' ');
    };
    for (int i = 0; i < 5000; ++i) {
        const auto& memories = i % 10 == 0 ? english : vietnamese;
        finished(store.remember({.content = half(memories, true) + " " + half(memories, false),
                                 .subject = "session",
                                 .kind = i % 2 ? MemoryStore::Kind::fact : MemoryStore::Kind::episode}));
    }
}

} // namespace orvane
