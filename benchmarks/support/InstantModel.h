// A language model that takes no time, so that only our own time is measured.
#pragma once

#include "inference/InferenceProvider.h"

#include <functional>

namespace orvane {

class InstantModel : public InferenceProvider {
public:
    using Reply = std::function<QString(const GenerateRequest&)>;

    explicit InstantModel(Reply reply) : m_reply(std::move(reply)) {}

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope) override {
        auto [events, sink] = makeEventStream<InferenceEvent>();
        sink.send({InferenceEvent::Kind::token, m_reply(request)});
        sink.send({InferenceEvent::Kind::done, "stop"});
        sink.finish();
        return std::move(events);
    }
    Task<QString> describeImage(QString, QString, RequestScope) override { co_return QString(); }
    bool isReady() const override { return true; }

private:
    Reply m_reply;
};

} // namespace orvane
