// Distils finished conversation turns into lasting memory, in the background, with the machine's own model:
// profile facts that the turns state or withdraw, and one sentence on what came of them. Main thread.
#pragma once

#include "inference/InferenceProvider.h"
#include "memory/MemoryStore.h"
#include "memory/ThreadStore.h"

namespace orvane {

class MemoryConsolidator {
public:
    struct ConsolidationReport {
        int upserted = 0;
        int invalidated = 0;
        bool episodeStored = false;
        // The last message that is distilled now; 0 when the model was not asked or gave nothing.
        qint64 throughMessageID = 0;
        bool operator==(const ConsolidationReport&) const = default;
    };

    MemoryConsolidator(MemoryStore& memory, ThreadStore& threads, InferenceProvider& provider, Clock& clock,
                       std::function<bool()> isKernelIdle);

    ~MemoryConsolidator();

    // Runs after the delay, if the kernel is idle then. Replaces an earlier run and takes over its unfinished threads.
    void scheduleAfterIdle(const QString& threadID, Duration delay);
    void cancelPending();
    // Distils one batch of turns. Does nothing while another run works.
    Task<ConsolidationReport> consolidateNow(QString threadID, std::stop_token stop = {});

    // True for passwords, codes and keys, which must never be remembered, and for an empty text.
    static bool isSensitiveOrTransient(const QString& text);
    static std::vector<Message> consolidationPrompt(const std::vector<ThreadStore::StoredMessage>& turns,
                                                    const std::vector<MemoryStore::Entry>& existingProfile);

private:
    Task<> runScheduled(std::stop_token stop);
    Task<ConsolidationReport> consolidate(QString threadID, std::stop_token stop);

    MemoryStore& m_memory;
    ThreadStore& m_threads;
    InferenceProvider& m_provider;
    Clock& m_clock;
    std::function<bool()> m_isKernelIdle;
    // Scheduled threads that were not read yet, latest last.
    std::vector<QString> m_waitingThreads;
    Subscription m_scheduled;
    std::stop_source m_scheduledStop;
    // Shared with the run, which may end after the consolidator.
    std::shared_ptr<bool> m_isRunning = std::make_shared<bool>(false);
};

} // namespace orvane
