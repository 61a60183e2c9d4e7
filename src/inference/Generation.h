// One reply of a language model: held to its schema where there is one, within its budgets, streamed as it comes.
// On the provider's worker.
#pragma once

#include "inference/GrammarConstraintCache.h"
#include "inference/PromptPrefix.h"
#include "inference/ReplyGuess.h"

namespace orvane {

// A language model in memory, and what is kept for it alone.
struct LoadedModel {
    // `folder`: as PromptPrefix takes it.
    LoadedModel(QString id, std::unique_ptr<LanguageModel> model, const QString& folder = {})
        : id(std::move(id)),
          model(std::move(model)),
          vocabulary(this->model->vocabulary()),
          prefix(*this->model, folder) {}

    const QString id;
    const std::unique_ptr<LanguageModel> model;
    // What is slow the first time is done before a request waits for it.
    const std::shared_ptr<const Vocabulary> vocabulary;
    PromptPrefix prefix;
    GrammarConstraintCache grammars;
    // How it writes the replies of each kind of request.
    std::map<GenerateRequest::PrefixSlot, ReplyGuess> guesses;
};

class Generation {
public:
    struct Options {
        // Hold the reply to the request's schema.
        bool guided = true;
        // Go on from what the model has read of earlier prompts.
        bool reusePrefix = true;
        // Have the model read ahead what it will probably write. Changes no reply, only its time.
        bool guess = true;
    };

    Generation(LoadedModel& loaded, GenerateRequest request, Options options,
               std::shared_ptr<const Request> trace, EventSink<InferenceEvent> sink, std::stop_token stop);

    // Called once the prompt is read, and again should the reply begin anew.
    std::function<void()> onBegin = [] {};

    // Sends the reply piece by piece and gives why it ended: "stop", "length" or "cancelled". A reply held to its schema
    // is closed properly before its budget ends; that it was cut only this says.
    QString run();

private:
    ModelPrompt prompt() const;
    int replyTokens() const;
    QString guided();
    QString free();
    // The cache from which the reply goes on. `guess` may be read along.
    ModelCache& readPrompt(const char* note, const std::vector<int>& guess = {});
    // How many tokens a reply may have that begins so: answers and long texts may be longer than other calls.
    int budgetFor(const QString& reply) const;
    void send(const QString& piece);

    LoadedModel& m_loaded;
    const GenerateRequest m_request;
    const Options m_options;
    const std::shared_ptr<const Request> m_trace;
    const EventSink<InferenceEvent> m_sink;
    const std::stop_token m_stop;
    ModelPrompt m_prompt;
    // What was sent since the reply began, or began again.
    QString m_reply;
};

// What a model says about a picture on the disk. `onBegin` as above. On the provider's worker.
QString describePicture(LoadedModel& loaded, const QString& path, const QString& question,
                        const std::function<void()>& onBegin, const std::stop_token& stop);

// Has the model know how the likeliest of such requests begin, as far as the disk holds that. On the provider's worker.
void loadSystemTexts(LoadedModel& loaded, const std::vector<GenerateRequest>& usual,
                     const std::stop_token& stop);

// Has the model read the system texts of such requests, so that later ones go on from there. What the disk knows
// already is spared. On the provider's worker.
void readSystemTexts(LoadedModel& loaded, const std::vector<GenerateRequest>& usual,
                     const std::stop_token& stop);

} // namespace orvane
