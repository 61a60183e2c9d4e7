// A real runtime whose models work as usual but then write known replies instead of their own.
#pragma once

#include "inference/ModelRuntime.h"

#include <deque>
#include <set>

namespace orvane {

class KnownReplies : public ModelRuntime {
public:
    explicit KnownReplies(ModelRuntime& runtime, int threads = 0) : m_runtime(runtime), m_threads(threads) {}

    // One reply for each prompt, except for prompts that are read ahead. Those end with one of these messages.
    std::deque<QString> replies;
    std::set<QString> readAhead;
    // A prompt that came since, and the tokens of its reply.
    struct Asked {
        ModelPrompt prompt;
        std::vector<int> reply;
    };
    std::vector<Asked> asked;
    // How many tokens the models read, and in how many goes.
    struct Work {
        int tokens = 0, goes = 0;
    } work;
    std::shared_ptr<const Vocabulary> vocabulary;
    // Replaces the cost that the models measure.
    std::optional<double> costOfGuess;
    // The model's own values for the last place.
    std::vector<float> own;

    std::unique_ptr<LanguageModel> load(const ModelFiles& files, Options options,
                                        const std::stop_token& stop) override {
        options.threads = m_threads;
        return std::make_unique<Model>(*this, m_runtime.load(files, options, stop));
    }

private:
    struct Model : LanguageModel {
        Model(KnownReplies& known, std::unique_ptr<LanguageModel> model)
            : known(known), model(std::move(model)) {}

        int capacity() const override { return model->capacity(); }
        std::shared_ptr<const Vocabulary> vocabulary() override { return model->vocabulary(); }
        QByteArrayView piece(int token) const override { return model->piece(token); }
        bool endsReply(int token) const override { return model->endsReply(token); }
        std::vector<int> tokensOf(QByteArrayView text) const override { return model->tokensOf(text); }
        QByteArray stateKey() const override { return model->stateKey(); }
        ModelPrompt prompt(const std::vector<Message>& messages) override {
            auto prompt = model->prompt(messages);
            if (known.replies.empty() || known.readAhead.contains(messages.back().content)) return prompt;
            replyBegins = prompt.tokens.size();
            reply = model->tokensOf(known.replies.front().toUtf8());
            known.replies.pop_front();
            known.asked.push_back({prompt, reply});
            known.vocabulary = model->vocabulary();
            return prompt;
        }
        std::unique_ptr<ModelCache> makeCache() override {
            auto cache = model->makeCache();
            return cache ? std::make_unique<Cache>(*this, std::move(cache)) : nullptr;
        }
        bool forgetsAtWill() const override { return model->forgetsAtWill(); }
        double costOfGuess() const override { return known.costOfGuess.value_or(model->costOfGuess()); }
        void look(ModelCache& cache, const QString& picture, const QString& question,
                  const std::stop_token& stop) override {
            model->look(*static_cast<Cache&>(cache).cache, picture, question, stop);
        }

        KnownReplies& known;
        std::unique_ptr<LanguageModel> model;
        size_t replyBegins = 0;
        std::vector<int> reply;
    };

    struct Cache : ModelCache {
        Cache(Model& model, std::unique_ptr<ModelCache> cache) : model(model), cache(std::move(cache)) {}

        const std::vector<int>& tokens() const override { return cache->tokens(); }
        void read(std::span<const int> tokens, const std::stop_token& stop, ReadOptions how) override {
            model.known.work.tokens += int(tokens.size());
            ++model.known.work.goes;
            cache->read(tokens, stop, how);
        }
        // Makes the known reply's next token the likeliest, as long as the model has followed the reply.
        std::span<const float> logits(int before) const override {
            auto own = cache->logits(before);
            model.known.own.assign(own.begin(), own.end());
            likely = model.known.own;
            const auto& read = cache->tokens();
            size_t written = read.size() - size_t(before) - model.replyBegins;
            bool followed = written < model.reply.size()
                            && std::equal(model.reply.begin(), model.reply.begin() + long(written),
                                          read.begin() + long(model.replyBegins));
            if (followed) likely[size_t(model.reply[written])] += 1000;
            return likely;
        }
        int cutTo(int count) override { return cache->cutTo(count); }
        void writeState(QByteArray& bytes) const override { cache->writeState(bytes); }
        bool readState(std::vector<int> tokens, QByteArrayView state) override {
            return cache->readState(std::move(tokens), state);
        }

        Model& model;
        std::unique_ptr<ModelCache> cache;
        mutable std::vector<float> likely;
    };

    ModelRuntime& m_runtime;
    const int m_threads;
};

} // namespace orvane
