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
        // Up to where the thread is distilled now; 0 when the model was not asked or gave nothing.
        qint64 throughMessageID = 0;
        bool operator==(const ConsolidationReport&) const = default;
    };

    MemoryConsolidator(MemoryStore& memory, ThreadStore& threads, InferenceProvider& provider, Clock& clock,
                       std::function<bool()> isKernelIdle);

    ~MemoryConsolidator();

    // Runs once the time has passed, if the kernel is idle then. Replaces a run that waits or works; the next
    // one takes up the threads that it did not get to.
    void scheduleAfterIdle(const QString& threadID, Duration delay);
    void cancelPending();
    // One batch of turns. While another run works, nothing happens.
    Task<ConsolidationReport> consolidateNow(QString threadID, std::stop_token stop = {});

    // Passwords, codes, keys: what must never be remembered. True for an empty text as well.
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
    // Scheduled and not read yet, the last one at the end.
    std::vector<QString> m_waitingThreads;
    Subscription m_scheduled;
    std::stop_source m_scheduledStop;
    // Shared with the run, which may end after the consolidator.
    std::shared_ptr<bool> m_isRunning = std::make_shared<bool>(false);
};

} // namespace orvane
