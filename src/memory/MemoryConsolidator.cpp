/*
 * Turns stored chat messages into profile changes and a session summary. scheduleAfterIdle() lists
 * a thread and starts a timer; on an idle kernel, runScheduled() then hands the waiting threads,
 * latest first, to consolidateNow(), which lets one run work at a time. consolidate() reads a
 * batch, drops failed and secret messages, asks the model, filters its reply, writes what passes
 * and marks the batch last. A run stopped on the way leaves the batch unmarked, so a later run can
 * read it again.
 */
#include "memory/MemoryConsolidator.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "inference/ModelReading.h"
#include "safety/Redactor.h"
#include "tools/FormatLeak.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

using Report = MemoryConsolidator::ConsolidationReport;
using StoredMessage = ThreadStore::StoredMessage;

static constexpr size_t batchSize = 12;

static const QString instructions =
    R"(You are Orvane's local background memory consolidator. Analyze the verified conversation turns and update the user's structured long-term profile ONLY for durable facts, preferences, habits, active projects, workflows, or recurring contacts. NEVER store passwords, API keys, OTP codes, bank card numbers, or one-off transient questions (e.g. today's gold price, weather, temporary social feed posts). Reuse existing slot_key names when updating a preference or habit (for example, changing default_browser or reply_language), or emit action "invalidate" if the user explicitly stopped or rejected something previously stored. Return JSON only matching the schema:
{"operations": [{"action": "upsert"|"invalidate", "category": "identity"|"preference"|"habit"|"project"|"workflow"|"contact", "slot_key": "snake_case_key", "subject": "Human label", "content": "Concise durable fact", "confidence": 0.0-1.0}], "episode_summary": "1-2 sentence summary of any lasting outcome from this session, or empty string if trivial."})";

// The actions must stay the two that operationFrom() accepts, and a new category must be known to
// profileCategory(), or it is stored as general.
static const QString replySchema =
    R"({"type":"object","properties":{"operations":{"type":"array","items":{"type":"object","properties":{"action":{"type":"string","enum":["upsert","invalidate"]},"category":{"type":"string","enum":["identity","preference","habit","project","workflow","contact"]},"slot_key":{"type":"string"},"subject":{"type":"string"},"content":{"type":"string"},"confidence":{"type":"number"}},"required":["action","category","slot_key","subject","content","confidence"]}},"episode_summary":{"type":"string"}},"required":["operations","episode_summary"]})";

namespace {

// A change that the model wants to one slot of the profile.
struct Operation {
    enum class Action { upsert, invalidate };
    Action action;
    MemoryStore::Memory memory;
};

struct Reply {
    std::vector<Operation> operations;
    QString episodeSummary;
};

} // namespace

// An unknown action drops the operation, but other gaps are filled: an unknown category becomes
// general, and a missing confidence becomes 0.8, which passes the limit of 0.6 in consolidate().
static std::optional<Operation> operationFrom(const JsonValue& json) {
    auto text = [&](const char* key) { return json[key].stringValue().value_or("").trimmed(); };
    auto action = Text::lower(json["action"].stringValue().value_or(""));
    if (action != "upsert" && action != "invalidate") return {};
    auto category = profileCategory(Text::lower(json["category"].stringValue().value_or("")));
    return Operation{action == "upsert" ? Operation::Action::upsert : Operation::Action::invalidate,
                     {.content = text("content"),
                      .subject = text("subject"),
                      .kind = MemoryStore::Kind::profile,
                      .category = category.value_or(MemoryStore::ProfileCategory::general),
                      .slotKey = MemoryStore::normalizeSlotKey(text("slot_key")),
                      .confidence = json["confidence"].doubleValue().value_or(0.8)}};
}

// A reply without readable JSON gives no operations and an empty summary. consolidate() then
// stores nothing but still goes on to mark the batch as read.
static Reply parseReply(const QString& reply) {
    auto object = ModelReading::json(reply).value_or(JsonObject());
    Reply parsed;
    parsed.episodeSummary = object["episode_summary"].stringValue().value_or("").trimmed();
    if (auto* operations = object["operations"].array()) {
        for (const auto& json : *operations) {
            if (auto operation = operationFrom(json)) parsed.operations.push_back(std::move(*operation));
        }
    }
    return parsed;
}

bool MemoryConsolidator::isSensitiveOrTransient(const QString& text) {
    static const std::vector<QString> markers = {
        "password:",      "password is", "mật khẩu:", "mật khẩu là", "mật khẩu của",
        "my password is", "api key",     "api_key",   "secret key",  "secret:",
        "access_token",   "bearer ",     "mã otp",    "otp code",    "otp:",
        "otp là",         "mã xác nhận", "cvv",       "pin code",    "mã pin",
    };
    // Only at the start of a word: "desk-top" and "Slovakia" are no secrets.
    static const QRegularExpression tokenPrefix(R"(\b(sk-|ghp_|akia))");
    // Markers and token prefixes are matched against this lower-case copy, so new ones must be
    // written in lower case: AKIA is found as akia. The Redactor gets the text as it came.
    auto lower = Text::lower(text.trimmed());
    return lower.isEmpty()
           || std::any_of(markers.begin(), markers.end(),
                          [&](const QString& one) { return lower.contains(one); })
           || lower.contains(tokenPrefix) || Redactor::containsSecret(text);
}

// Lists the known slots first, so that the model can reuse a key when a fact changes instead of
// making a second one. An entry without a key is shown with one made from its subject. Long turns
// are cut to 500 characters to bound the prompt.
std::vector<Message>
MemoryConsolidator::consolidationPrompt(const std::vector<StoredMessage>& turns,
                                        const std::vector<MemoryStore::Entry>& existingProfile) {
    QString text = "Existing structured profile slots:\n";
    for (const auto& entry : existingProfile) {
        auto key = entry.slotKey.value_or(MemoryStore::normalizeSlotKey(entry.subject));
        text += "- [" + rawValue(entry.category) + "] slot_key=" + key + ": " + entry.content + "\n";
    }
    if (existingProfile.empty()) text += "(none)\n";
    text += "\nVerified conversation turns:\n";
    for (const auto& turn : turns) {
        text += (turn.role == "user" ? "User: " : "Orvane: ") + Text::first(turn.content, 500) + "\n";
    }
    return {Message::system(instructions), Message::user(text)};
}

MemoryConsolidator::MemoryConsolidator(MemoryStore& memory, ThreadStore& threads, InferenceProvider& provider,
                                       Clock& clock, std::function<bool()> isKernelIdle)
    : m_memory(memory),
      m_threads(threads),
      m_provider(provider),
      m_clock(clock),
      m_isKernelIdle(std::move(isKernelIdle)) {}

MemoryConsolidator::~MemoryConsolidator() { cancelPending(); }

void MemoryConsolidator::cancelPending() {
    m_scheduled.end();
    m_scheduledStop.request_stop();
}

void MemoryConsolidator::scheduleAfterIdle(const QString& threadID, Duration delay) {
    cancelPending();
    // Removing the thread first keeps it in the list once and moves it to the end, where
    // runScheduled() looks first: with A, B waiting, scheduling A gives B, A.
    std::erase(m_waitingThreads, threadID);
    m_waitingThreads.push_back(threadID);
    // A stop source cannot be reset, so without a new one the next run would stop at its first
    // check.
    m_scheduledStop = std::stop_source();
    m_scheduled = m_clock.after(delay, [this] {
        // Not tried again: the next answer schedules the next run.
        if (m_isKernelIdle()) spawn(runScheduled(m_scheduledStop.get_token()), "MemoryConsolidator");
    });
}

// Reads one batch per listed thread. A thread leaves the list after its batch came back without a
// stop or an error, so an interrupted one is still there for the next run.
Task<> MemoryConsolidator::runScheduled(std::stop_token stop) {
    // No model is loaded for this alone, unless the person asks for it.
    while (!m_waitingThreads.empty() && !*m_isRunning && m_provider.isReady()) {
        auto thread = m_waitingThreads.back();
        co_await consolidateNow(thread, stop);
        throwIfStopped(stop);
        std::erase(m_waitingThreads, thread);
    }
}

Task<Report> MemoryConsolidator::consolidateNow(QString threadID, std::stop_token stop) {
    // No wait lies between this test and setting the flag, so two runs on the main thread cannot
    // both pass. Run clears the flag on an exception too; otherwise no later run could start.
    if (*m_isRunning) co_return Report();
    struct Run {
        std::shared_ptr<bool> isRunning;
        ~Run() { *isRunning = false; }
    } run{m_isRunning};
    *m_isRunning = true;
    co_return co_await consolidate(threadID, stop);
}

// The turns from which something can be learnt.
static std::vector<StoredMessage> usable(const std::vector<StoredMessage>& batch) {
    // An answer is tested for a format leak against the latest request before it. That request is
    // noted before the filters, so it still serves when it is itself dropped for holding a secret.
    std::vector<StoredMessage> turns;
    QString request;
    for (const auto& message : batch) {
        bool isRequest = message.role == "user";
        if (isRequest) request = message.content;
        bool isFailure =
            !isRequest
            && (looksLikeFormatLeak(message.content, request) || message.content.startsWith("⚠️"));
        if (!isFailure && !MemoryConsolidator::isSensitiveOrTransient(message.content))
            turns.push_back(message);
    }
    auto has = [&](const QString& role) {
        return std::any_of(turns.begin(), turns.end(), [&](const auto& turn) { return turn.role == role; });
    };
    // Both sides must be left. If the only request held a password, its answer alone teaches
    // nothing, and the whole batch counts as empty.
    return has("user") && has("assistant") ? turns : std::vector<StoredMessage>();
}

static QString requestsIn(const std::vector<StoredMessage>& turns) {
    QString requests;
    for (const auto& turn : turns) {
        if (turn.role == "user") requests += turn.content + "\n";
    }
    return requests;
}

// After a wait on a member, throwIfStopped() must come before another member is used, because the
// stop may come from the destructor.
Task<Report> MemoryConsolidator::consolidate(QString threadID, std::stop_token stop) {
    // Taken before the first wait and compared before each write to memory. If the person erases
    // something in between, the run ends there and the batch stays unmarked.
    int erasures = m_memory.erasures();
    auto batch = co_await m_threads.unconsolidatedVerifiedMessages(threadID);
    throwIfStopped(stop);
    bool isFull = batch.size() >= batchSize;
    // With 20 messages waiting, the batch is cut to 12, or to 13 when the twelfth is a request.
    // The thirteenth exists, since the size is above 12.
    if (batch.size() > batchSize) {
        // A request stays with its answer.
        batch.resize(batch[batchSize - 1].role == "user" ? batchSize + 1 : batchSize);
    }
    auto turns = usable(batch);
    if (turns.empty()) {
        // The turns may still get their answer, so read them again. Skip a full batch, or it would block the rest.
        if (!isFull) co_return Report();
        auto through = batch.back().id;
        co_await m_threads.markConsolidated(threadID, through);
        co_return Report{.throughMessageID = through};
    }

    auto profile = co_await m_memory.profile({}, 30);
    throwIfStopped(stop);
    GenerateRequest question{.messages = consolidationPrompt(turns, profile),
                             .jsonSchema = replySchema,
                             .maxTokens = 500,
                             .prefixSlot = GenerateRequest::PrefixSlot::none};
    auto scope = RequestScope::background(m_clock, stop);
    auto reply = co_await ModelReading::reply(m_provider, m_clock, question, 25s, scope);
    throwIfStopped(stop);
    // Nothing is marked here, so a later run can put the same turns to the model again.
    if (reply.isEmpty()) co_return Report();

    // Do not bring back what the person deleted while the model was reading.
    auto thread = co_await m_threads.thread(threadID);
    throwIfStopped(stop);
    if (!thread) co_return Report();

    Report report;
    auto parsed = parseReply(reply);
    for (auto& [action, memory] : parsed.operations) {
        if (memory.slotKey->isEmpty() || memory.confidence < 0.6) continue;
        // An empty text counts as sensitive, so an empty subject must be let through here; for an
        // upsert the slot key replaces it below.
        if (!memory.subject.isEmpty() && isSensitiveOrTransient(memory.subject)) continue;
        if (action == Operation::Action::upsert && isSensitiveOrTransient(memory.content)) continue;
        // Tested for each operation, because each write waits and the person may delete something
        // meanwhile. The report keeps the counts of what was already written.
        if (m_memory.erasures() != erasures) co_return report;
        if (action == Operation::Action::invalidate) {
            bool invalidated = co_await m_memory.invalidateProfile(*memory.slotKey, memory.content);
            report.invalidated += invalidated;
        } else {
            if (memory.subject.isEmpty()) memory.subject = *memory.slotKey;
            memory.sourceThreadID = threadID;
            auto upsert = co_await m_memory.upsertProfile(memory);
            report.upserted += upsert.stored;
        }
        throwIfStopped(stop);
    }

    auto& summary = parsed.episodeSummary;
    if (m_memory.erasures() != erasures) co_return report;
    if (Text::length(summary) >= 20 && !isSensitiveOrTransient(summary)
        && !looksLikeFormatLeak(summary, requestsIn(turns))) {
        MemoryStore::Memory episode{
            .content = summary, .subject = "session", .confidence = 0.9, .sourceThreadID = threadID};
        co_await m_memory.remember(episode);
        throwIfStopped(stop);
        report.episodeStored = true;
    }
    // The end of the batch, not of the usable turns, so that dropped messages count as read too.
    // If 41 to 44 were read and 44 was a failed answer, the mark still goes to 44.
    report.throughMessageID = batch.back().id;
    co_await m_threads.markConsolidated(threadID, report.throughMessageID);
    OrvaneLog::kernel.info(QString("[MemoryConsolidator] thread=%1 upserted=%2 invalidated=%3 episode=%4")
                               .arg(threadID, QString::number(report.upserted),
                                    QString::number(report.invalidated),
                                    report.episodeStored ? "true" : "false"));
    co_return report;
}

} // namespace orvane
