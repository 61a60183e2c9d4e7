// A provider that gives prepared replies: the test bench of the agent loop and of everything above it.
//
//     ScriptedProvider model(clock, {
//         {.text = callOf("get_time")},
//         {.text = answerOf("It is nine."), .after = 2s},
//         {.text = R"({"needs":["none"]})", .when = "Understand this request", .always = true},
//     });
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane {

// A model's text for a tool call, and for a final answer.
QString callOf(const QString& tool, JsonObject arguments = {});
QString answerOf(const QString& text);

class ScriptedProvider : public InferenceProvider {
public:
    struct Reply {
        // Comes word by word.
        QString text;
        // The text that one of the request's messages must hold; empty fits every request.
        QString when;
        // Serves every matching request, not just one.
        bool always = false;
        // How long the model takes before the first word, and between two.
        Duration after{0};
        Duration between{0};
        // Sent first and then taken back.
        QString abandoned;
        QString stopReason = "stop";
        // Ends the reply with this error.
        QString failure;
    };

    // A request gets the first reply that matches it. Without a match it fails and says so.
    explicit ScriptedProvider(Clock& clock, std::vector<Reply> replies = {})
        : m_clock(clock), m_replies(std::move(replies)) {}

    void add(Reply reply) { m_replies.push_back(std::move(reply)); }
    void replace(std::vector<Reply> replies) { m_replies = std::move(replies); }
    const std::vector<GenerateRequest>& requests() const { return m_requests; }
    // How many replies were not used yet, without those that serve every request.
    size_t left() const;

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override;
    // Replies as to a request with the prompt as its only message.
    Task<QString> describeImage(QString path, QString prompt, RequestScope scope) override;
    bool isReady() const override { return true; }

private:
    Reply take(const GenerateRequest& request);
    static Task<> play(Clock& clock, Reply reply, EventSink<InferenceEvent> sink, std::stop_token stop);

    Clock& m_clock;
    std::vector<Reply> m_replies;
    std::vector<GenerateRequest> m_requests;
};

} // namespace orvane
