// Asks the system's own language model, with one text for one text: no tools, no pictures, no schema. Reads requests
// where memory is scarce.
#pragma once

#include "inference/InferenceProvider.h"
#include "inference/SystemLanguageModel.h"

namespace orvane {

class AppleFoundationProvider : public InferenceProvider {
public:
    explicit AppleFoundationProvider(SystemLanguageModel& model) : m_model(model) {}

    bool isSystemAvailable() const { return !m_model.unavailable(); }
    bool isReady() const override { return isSystemAvailable(); }

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override;
    Task<QString> describeImage(QString path, QString prompt, RequestScope scope) override;

    // All system messages, joined.
    static QString instructions(const std::vector<Message>& messages);
    // The rest of the conversation as one text, ending where the assistant's turn begins.
    static QString transcript(const std::vector<Message>& messages);

private:
    Task<> respond(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink);

    SystemLanguageModel& m_model;
};

} // namespace orvane
