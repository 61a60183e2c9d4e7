// One reply of a language model: held to its schema where there is one, within its budgets, streamed as it comes.
// On the provider's worker.
#pragma once

#include "inference/GrammarConstraintCache.h"
#include "inference/PromptPrefix.h"

namespace orvane {

// A language model in memory, and what is kept for it alone.
struct LoadedModel {
    LoadedModel(QString id, std::unique_ptr<LanguageModel> model)
        : id(std::move(id)), model(std::move(model)), prefix(*this->model) {}

    const QString id;
    const std::unique_ptr<LanguageModel> model;
    PromptPrefix prefix;
    GrammarConstraintCache grammars;
};

class Generation {
public:
    struct Options {
        // Hold the reply to the request's schema.
        bool guided = true;
        // Go on from what the model has read of earlier prompts.
        bool reusePrefix = true;
    };

    Generation(LoadedModel& loaded, GenerateRequest request, Options options,
               std::shared_ptr<const Request> trace, EventSink<InferenceEvent> sink, std::stop_token stop);

    // Sends the reply piece by piece and gives why it ended: "stop", "length" or "cancelled".
    QString run();

private:
    QString guided();
    QString free();
    // The cache from which the reply goes on.
    ModelCache& readPrompt(const char* note);
    // Whether a reply that reached its budget is a final answer, which may be longer.
    bool isAnswer(const QString& reply) const;
    void send(const QString& piece);

    LoadedModel& m_loaded;
    const GenerateRequest m_request;
    const Options m_options;
    const std::shared_ptr<const Request> m_trace;
    const EventSink<InferenceEvent> m_sink;
    const std::stop_token m_stop;
    const int m_answerMaxTokens;
    ModelPrompt m_prompt;
    // What was sent since the reply began, or began again.
    QString m_reply;
};

// What a model says about a picture on the disk. On the provider's worker.
QString describePicture(LoadedModel& loaded, const QString& path, const QString& question,
                        const std::stop_token& stop);

} // namespace orvane
