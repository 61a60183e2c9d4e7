// A provider that gives prepared replies: the test bench of the agent loop and of everything above it.
//
//     ScriptedProvider provider({{.reply = R"({"tool":"get_time","arguments":{}})"}, {.reply = "…"}});
#pragma once

#include "inference/InferenceProvider.h"

#include <deque>

namespace orvane {

class ScriptedProvider : public InferenceProvider {
public:
    struct Reply {
        QString reply;
        // How long the model takes; the text then comes piece by piece.
        Duration after{0};
        QString stopReason = "stop";
        // Ends the stream with an InferenceError instead of `done`.
        std::optional<QString> failure;
        // What the request's last message must contain for this reply to be the one; empty fits every
        // request.
        QString when;
    };

    ScriptedProvider(Clock& clock, std::vector<Reply> replies);

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override;
    Task<QString> describeImage(QString path, QString prompt, RequestScope scope) override;
    bool isReady() const override { return true; }

    void add(Reply reply) { m_replies.push_back(std::move(reply)); }
    // Everything that was asked so far.
    const std::vector<GenerateRequest>& requests() const { return m_requests; }
    size_t left() const { return m_replies.size(); }

private:
    // The first one that fits what was asked.
    Reply takeReply(const QString& asked);
    Task<> play(Reply reply, EventSink<InferenceEvent> sink);

    Clock& m_clock;
    std::deque<Reply> m_replies;
    std::vector<GenerateRequest> m_requests;
};

} // namespace orvane
