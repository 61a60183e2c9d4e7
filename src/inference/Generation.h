// One reply of a language model, held to its schema and its budgets, and streamed. On the provider's worker.
#pragma once

#include "inference/GrammarConstraintCache.h"
#include "inference/PromptPrefix.h"
#include "inference/ReplyGuess.h"

namespace orvane {

// A language model in memory, and what is kept for it alone.
struct LoadedModel {
    // `folder`: see PromptPrefix.
    LoadedModel(QString id, std::unique_ptr<LanguageModel> model, const QString& folder = {})
        : id(std::move(id)),
          model(std::move(model)),
          vocabulary(this->model->vocabulary()),
          prefix(*this->model, folder) {}

    const QString id;
    const std::unique_ptr<LanguageModel> model;
    // Created with the model, since this is slow and a request would wait for it.
    const std::shared_ptr<const Vocabulary> vocabulary;
    PromptPrefix prefix;
    GrammarConstraintCache grammars;
    // Learns how the model writes the replies to each kind of request.
    std::map<GenerateRequest::PrefixSlot, ReplyGuess> guesses;
};

class Generation {
public:
    struct Options {
        // Hold the reply to the request's schema.
        bool guided = true;
        // Reuse what the model has read of earlier prompts.
        bool reusePrefix = true;
        // Have the model read ahead what it will probably write. Makes replies faster, never different.
        bool guess = true;
    };

    Generation(LoadedModel& loaded, GenerateRequest request, Options options,
               std::shared_ptr<const Request> trace, EventSink<InferenceEvent> sink, std::stop_token stop);

    // Called once the prompt is read, and again if the reply starts over.
    std::function<void()> onBegin = [] {};

    // Sends the reply piece by piece and returns why it ended: "stop", "length" or "cancelled". A reply with a schema
    // is closed properly before its budget ends; only "length" tells that it was cut.
    QString run();

private:
    ModelPrompt prompt() const;
    int replyTokens() const;
    QString guided();
    QString free();
    // Reads the prompt and then `guess`. The reply continues from the returned cache.
    ModelCache& readPrompt(const char* note, const std::vector<int>& guess = {});
    // The token budget of a reply that begins like this: answers and long texts get more than other calls.
    int budgetFor(const QString& reply) const;
    void send(const QString& piece);

    LoadedModel& m_loaded;
    const GenerateRequest m_request;
    const Options m_options;
    const std::shared_ptr<const Request> m_trace;
    const EventSink<InferenceEvent> m_sink;
    const std::stop_token m_stop;
    ModelPrompt m_prompt;
    // The text sent since the reply last started.
    QString m_reply;
};

// Answers a question about a picture on the disk. `onBegin` as above. On the provider's worker.
QString describePicture(LoadedModel& loaded, const QString& path, const QString& question,
                        const std::function<void()>& onBegin, const std::stop_token& stop);

// Loads the system text of each slot's first request, if the disk holds it. On the provider's worker.
void loadSystemTexts(LoadedModel& loaded, const std::vector<GenerateRequest>& usual,
                     const std::stop_token& stop);

// Has the model read the system texts of such requests, so that later requests continue from there. Skips texts that
// the disk already holds. On the provider's worker.
void readSystemTexts(LoadedModel& loaded, const std::vector<GenerateRequest>& usual,
                     const std::stop_token& stop);

} // namespace orvane
