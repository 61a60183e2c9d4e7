// Asks the system's own language model, as one text and for one text: no tools, no pictures, no schema. For reading
// requests where the computer is too small for two readings of ours.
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

    // What all system messages say together.
    static QString instructions(const std::vector<Message>& messages);
    // The rest of the conversation as one text, which ends where the assistant has its turn.
    static QString transcript(const std::vector<Message>& messages);

private:
    Task<> respond(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink);

    SystemLanguageModel& m_model;
};

} // namespace orvane
