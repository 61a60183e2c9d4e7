// The one interface through which everything talks to a language model.
//
//     auto events = provider.generate({.messages = conversation, .maxTokens = 800}, scope);
//     while (auto event = co_await events.next(scope.stop)) …
#pragma once

#include "base/EventStream.h"
#include "base/JsonValue.h"
#include "request/ReadingRoom.h"
#include "request/RequestScope.h"

#include <set>

namespace orvane {

struct Message {
    enum class Role { system, user, assistant, tool };

    Role role = Role::user;
    QString content;
    // For a tool's result: the tool that gave it.
    std::optional<QString> toolName;

    static Message system(QString text) { return {Role::system, std::move(text), {}}; }
    static Message user(QString text) { return {Role::user, std::move(text), {}}; }
    static Message assistant(QString text) { return {Role::assistant, std::move(text), {}}; }
    static Message toolResult(QString text, QString tool) {
        return {Role::tool, std::move(text), std::move(tool)};
    }

    // "Result of get_time:\n…": a tool's result for models that know only two sides of a conversation.
    QString asResult() const { return "Result of " + toolName.value_or("tool") + ":\n" + content; }

    JsonValue toJson() const;
    static std::optional<Message> fromJson(const JsonValue& json);
    bool operator==(const Message&) const = default;
};

struct GenerateRequest {
    // The kept prompt prefix that the request may reuse.
    enum class PrefixSlot { orchestrator, understanding, none };

    std::vector<Message> messages;
    std::optional<QString> toolSchemasJson;
    // A JSON schema that the reply must follow; a provider that decodes under a grammar forces it.
    std::optional<QString> jsonSchema;
    // A typical reply. The model reads it ahead to save time and still writes what it likes.
    QString usualReply{};
    int maxTokens = 1024;
    // A separate budget for a final answer.
    std::optional<int> answerMaxTokens;
    // The tools whose calls may hold a long text: these get a larger budget.
    std::set<QString> longCalls{};
    // 0 takes the most likely token each time.
    double temperature = 0;
    // A reading pass, not a step of the agent loop.
    bool reading = false;
    // Absent: `understanding` for a reading pass, else `orchestrator`.
    std::optional<PrefixSlot> prefixSlot;

    PrefixSlot slot() const {
        return prefixSlot.value_or(reading ? PrefixSlot::understanding : PrefixSlot::orchestrator);
    }
    bool operator==(const GenerateRequest&) const = default;
};

struct InferenceEvent {
    enum class Kind {
        // The next piece of the reply.
        token,
        // The reply is complete; the text says why: "stop", "length" or "cancelled".
        done,
        // Everything streamed so far is void; the reply starts again.
        restart,
    };
    Kind kind = Kind::token;
    QString text;
    bool operator==(const InferenceEvent&) const = default;
};

class InferenceError : public Error {
public:
    enum class Kind { unavailable, failed };
    InferenceError(Kind kind, const QString& text) : Error("inference", int(kind), text), kind(kind) {}
    Kind kind;
};

class InferenceProvider {
public:
    virtual ~InferenceProvider() = default;

    // Returns at once. The stream gives tokens and restarts, then one `done`; a failure ends it with an error. Dropping
    // the stream stops the work. Until the reply begins, the request waits (`scope->waits`).
    virtual EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) = 0;
    virtual Task<QString> describeImage(QString path, QString prompt, RequestScope scope) = 0;

    virtual bool isReady() const = 0;
    // Measures texts in the model's tokens. A careful guess until a model is loaded.
    virtual std::shared_ptr<const TextMeasure> measure() const { return std::make_shared<TextMeasure>(); }
    // Loads the model before its first request.
    virtual Task<> warmUp() { co_return; }
    // The same, but downloads what is missing. Only if the person agreed. Without a model, all other calls fail.
    virtual Task<> download() { return warmUp(); }
    // `usual` gives typical requests. An idle model reads their system texts ahead.
    virtual void expect(std::function<std::vector<GenerateRequest>()> /*usual*/) {}
    virtual Task<> waitUntilIdle(Duration /*timeout*/, std::stop_token = {}) { co_return; }

    // Only a model in our own memory needs these.
    virtual Task<> unload() { co_return; }
    virtual Task<> handleMemoryPressure(bool /*critical*/) { co_return; }
    virtual void forgetPrefix() {}

    Task<QString> generateComplete(GenerateRequest request, RequestScope scope);
};

} // namespace orvane
