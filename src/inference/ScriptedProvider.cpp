#include "inference/ScriptedProvider.h"

#include <algorithm>

namespace orvane {

ScriptedProvider::ScriptedProvider(Clock& clock, std::vector<Reply> replies)
    : m_clock(clock),
      m_replies(std::make_move_iterator(replies.begin()), std::make_move_iterator(replies.end())) {}

EventStream<InferenceEvent> ScriptedProvider::generate(GenerateRequest request, RequestScope) {
    auto [stream, sink] = makeEventStream<InferenceEvent>();
    spawn(play(takeReply(request.messages.empty() ? QString() : request.messages.back().content), sink),
          "ScriptedProvider");
    m_requests.push_back(std::move(request));
    return std::move(stream);
}

Task<QString> ScriptedProvider::describeImage(QString, QString prompt, RequestScope scope) {
    Reply reply = takeReply(prompt);
    if (reply.after > Duration(0)) co_await m_clock.sleep(reply.after, scope.stop);
    if (reply.failure) throw InferenceError(InferenceError::Kind::failed, *reply.failure);
    co_return reply.reply;
}

ScriptedProvider::Reply ScriptedProvider::takeReply(const QString& asked) {
    auto found = std::find_if(m_replies.begin(), m_replies.end(),
                              [&](const Reply& reply) { return asked.contains(reply.when); });
    if (found == m_replies.end()) return {.failure = "The script has no reply to: " + asked};
    Reply reply = *found;
    m_replies.erase(found);
    return reply;
}

// A few pieces, so that whoever reads the stream sees replies that are not whole yet.
static std::vector<QString> pieces(const QString& reply) {
    qsizetype length = std::max<qsizetype>(reply.size() / 4, 1);
    std::vector<QString> pieces;
    for (qsizetype from = 0; from < reply.size();) {
        qsizetype to = std::min(from + length, reply.size());
        if (to < reply.size() && reply[to].isLowSurrogate()) ++to;
        pieces.push_back(reply.mid(from, to - from));
        from = to;
    }
    return pieces;
}

Task<> ScriptedProvider::play(Reply reply, EventSink<InferenceEvent> sink) {
    auto parts = pieces(reply.reply);
    auto pause = reply.after / int(parts.size() + 1);
    for (const QString& part : parts) {
        if (pause > Duration(0)) co_await m_clock.sleep(pause, sink.stop());
        sink.send({InferenceEvent::Kind::token, part});
    }
    if (pause > Duration(0)) co_await m_clock.sleep(pause, sink.stop());
    if (reply.failure) {
        sink.fail(std::make_exception_ptr(InferenceError(InferenceError::Kind::failed, *reply.failure)));
        co_return;
    }
    sink.send({InferenceEvent::Kind::done, reply.stopReason});
    sink.finish();
}

} // namespace orvane
