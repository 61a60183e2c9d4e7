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

    // "Result of get_time:\n…": a tool's result for models that know the two sides of a conversation alone.
    QString asResult() const { return "Result of " + toolName.value_or("tool") + ":\n" + content; }

    JsonValue toJson() const;
    static std::optional<Message> fromJson(const JsonValue& json);
    bool operator==(const Message&) const = default;
};

struct GenerateRequest {
    // Which kept prompt prefix the request may go on from.
    enum class PrefixSlot { orchestrator, understanding, none };

    std::vector<Message> messages;
    std::optional<QString> toolSchemasJson;
    // A JSON schema that the reply must follow; a provider that decodes under a grammar forces it.
    std::optional<QString> jsonSchema;
    // What such a reply mostly says: the model reads that ahead, and writes what it likes.
    QString usualReply{};
    int maxTokens = 1024;
    // A budget of its own for a final answer.
    std::optional<int> answerMaxTokens;
    // The tools whose calls hold a text that may fill what the model has left.
    std::set<QString> longCalls{};
    // 0 takes the most likely token each time.
    double temperature = 0;
    // A reading pass and not a step of the agent loop.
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

    // Returns at once. Tokens and restarts, then one `done`, then the end; a failure ends the stream with its
    // error. A reader that lets go stops the work. Until the reply begins, the request waits (`scope->waits`).
    virtual EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) = 0;
    // What the model says about one picture on disk.
    virtual Task<QString> describeImage(QString path, QString prompt, RequestScope scope) = 0;

    virtual bool isReady() const = 0;
    // How long texts are for the model. A careful guess until one is loaded.
    virtual std::shared_ptr<const TextMeasure> measure() const { return std::make_shared<TextMeasure>(); }
    // Readies the model ahead of its first request.
    virtual Task<> warmUp() { co_return; }
    // The same for a person who agreed to download what is missing. Nothing else fetches a model: without one, all
    // other calls fail.
    virtual Task<> download() { return warmUp(); }
    // Requests that begin as most do. A model that nobody needs right now reads their system texts ahead.
    virtual void expect(std::function<std::vector<GenerateRequest>()> /*usual*/) {}
    // Until no model works any more, at most for the time given.
    virtual Task<> waitUntilIdle(Duration /*timeout*/, std::stop_token = {}) { co_return; }

    // What only a model in our own memory can do.
    virtual Task<> unload() { co_return; }
    virtual Task<> handleMemoryPressure(bool /*critical*/) { co_return; }
    virtual void forgetPrefix() {}

    // The whole reply as one text.
    Task<QString> generateComplete(GenerateRequest request, RequestScope scope);
};

} // namespace orvane
