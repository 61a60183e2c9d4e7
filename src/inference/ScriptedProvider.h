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

// What a model writes to call a tool, and to end with an answer.
QString callOf(const QString& tool, JsonObject arguments = {});
QString answerOf(const QString& text);

class ScriptedProvider : public InferenceProvider {
public:
    struct Reply {
        // Comes word by word.
        QString text;
        // The text that one of the request's messages must hold; empty fits every request.
        QString when;
        // Serves every such request, and not one alone.
        bool always = false;
        // How long the model takes before the first word, and between two.
        Duration after{0};
        Duration between{0};
        // What it writes first and then takes back.
        QString abandoned;
        QString stopReason = "stop";
        // Breaks off with this error in place of an end.
        QString failure;
    };

    // A request gets the first reply that fits it. One that none fits fails, and says so.
    explicit ScriptedProvider(Clock& clock, std::vector<Reply> replies = {})
        : m_clock(clock), m_replies(std::move(replies)) {}

    void add(Reply reply) { m_replies.push_back(std::move(reply)); }
    // In place of what is left.
    void replace(std::vector<Reply> replies) { m_replies = std::move(replies); }
    // Everything that was asked so far, in order.
    const std::vector<GenerateRequest>& requests() const { return m_requests; }
    // The replies that nobody asked for yet, those for every request left out.
    size_t left() const;

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override;
    // The reply to a request with the prompt as its one message.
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
