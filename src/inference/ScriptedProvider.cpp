/*
 * Answers requests from a list of prepared replies instead of a model. A request is stored first,
 * then the first reply that fits it is taken, and a coroutine sends that reply's events into the
 * stream that the caller already holds. The choice is made before generate returns, so replies are
 * used up in the order of the calls, however their delays overlap.
 */
#include "inference/ScriptedProvider.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

QString callOf(const QString& tool, JsonObject arguments) {
    return QString::fromUtf8(
        JsonValue(JsonObject{{"tool", tool}, {"arguments", std::move(arguments)}}).toJson());
}

QString answerOf(const QString& text) { return callOf("final_answer", {{"text", text}}); }

size_t ScriptedProvider::left() const {
    return size_t(
        std::count_if(m_replies.begin(), m_replies.end(), [](const Reply& reply) { return !reply.always; }));
}

ScriptedProvider::Reply ScriptedProvider::take(const GenerateRequest& request) {
    // The order of the list decides: an always reply that stands before others with the same
    // condition keeps them from being taken.
    auto found = std::find_if(m_replies.begin(), m_replies.end(), [&](const Reply& reply) {
        return reply.when.isEmpty()
               || std::any_of(request.messages.begin(), request.messages.end(),
                              [&](const Message& message) { return message.content.contains(reply.when); });
    });
    // A request that nothing fits still gets a reply, so its error arrives through the stream like
    // a scripted one.
    if (found == m_replies.end()) {
        auto asked = request.messages.empty() ? QString() : request.messages.back().content;
        return {.failure = "No scripted reply fits \"" + Text::shortened(asked, 200) + "\""};
    }
    // Copied first, because the erase destroys the element that found points to.
    auto reply = *found;
    if (!reply.always) m_replies.erase(found);
    return reply;
}

EventStream<InferenceEvent> ScriptedProvider::generate(GenerateRequest request, RequestScope scope) {
    m_requests.push_back(std::move(request));
    auto [events, sink] = makeEventStream<InferenceEvent>();
    spawn(play(m_clock, take(m_requests.back()), sink, scope.stop), "ScriptedProvider");
    return std::move(events);
}

Task<QString> ScriptedProvider::describeImage(QString, QString prompt, RequestScope scope) {
    return generateComplete({.messages = {Message::user(prompt)}}, std::move(scope));
}

Task<> ScriptedProvider::play(Clock& clock, Reply reply, EventSink<InferenceEvent> sink,
                              std::stop_token stop) {
    using Kind = InferenceEvent::Kind;
    // A stop from either side, the request or the stream, ends the waits below.
    EitherStop either(stop, sink.stop());
    try {
        if (reply.after > 0s) co_await clock.sleep(reply.after, either.token());
        if (!reply.abandoned.isEmpty()) {
            sink.send({Kind::token, reply.abandoned});
            sink.send({Kind::restart, {}});
        }
        for (qsizetype start = 0; start < reply.text.size();) {
            if (start > 0 && reply.between > 0s) co_await clock.sleep(reply.between, either.token());
            // Each piece keeps its blank, so that the pieces join to the exact text: "It is nine."
            // is sent as "It ", "is " and "nine."
            auto blank = reply.text.indexOf(' ', start);
            auto end = blank < 0 ? reply.text.size() : blank + 1;
            sink.send({Kind::token, reply.text.sliced(start, end - start)});
            start = end;
        }
        // Comes after the words, so a reply with both text and failure breaks off once its text is
        // sent.
        if (!reply.failure.isEmpty()) throw InferenceError(InferenceError::Kind::failed, reply.failure);
        sink.send({Kind::done, reply.stopReason});
        sink.finish();
    } catch (...) {
        sink.fail(std::current_exception());
    }
}

} // namespace orvane
