// The interface of a runtime for language models. Everything here blocks and runs on the provider's worker.
//
//     auto model = runtime.load(files, {.capacity = 16384}, stop);
//     auto prompt = model->prompt(messages);
//     auto cache = model->makeCache();
//     cache->read(prompt.tokens, stop);                       // the logits for the reply's first token
#pragma once

#include "inference/InferenceProvider.h"
#include "inference/Vocabulary.h"
#include "models/ModelManifest.h"

#include <span>

namespace orvane {

struct ModelPrompt {
    std::vector<int> tokens;
    // Places where later prompts are likely to differ: after the system text, and before the reply.
    std::vector<int> partings;
    // The length of the system text, which holds nothing personal.
    int systemText = 0;
};

struct ReadOptions {
    // Positions, counted from the very beginning, to which the cache must be able to return exactly.
    std::span<const int> partings;
    // How many of the last tokens are a guess, which may soon be taken back. At most `longestGuess`.
    int guessed = 0;
};

// The tokens that a model has read and continues from. A model can have several caches and outlives them.
class ModelCache {
public:
    virtual ~ModelCache() = default;

    virtual const std::vector<int>& tokens() const = 0;
    // With the token before it 20: tokens are read together in fours, the rest one by one.
    static constexpr int longestGuess = 19;

    // Reads more tokens. A stop throws Cancelled; what was read until then stays.
    virtual void read(std::span<const int> tokens, const std::stop_token& stop, ReadOptions how = {}) = 0;
    // How likely each token is to come next: after the last token read, or after the one `before` places earlier, if
    // all later ones were a guess.
    virtual std::span<const float> logits(int before = 0) const = 0;

    // Forgets all but the first `count` tokens. Models with a running state cannot return to every place and may forget
    // more. Returns how many tokens are left.
    virtual int cutTo(int count) = 0;

    // Appends the cache's whole state to `bytes`.
    virtual void writeState(QByteArray& bytes) const = 0;
    // Replaces the state by one of the same model. False when the model refuses it; the cache is then empty. The
    // runtime trusts the bytes: they must be exactly those that were written.
    virtual bool readState(std::vector<int> tokens, QByteArrayView state) = 0;
};

class LanguageModel {
public:
    virtual ~LanguageModel() = default;

    // How many tokens all caches hold together.
    virtual int capacity() const = 0;
    // The tokens as text, for guided decoding.
    virtual std::shared_ptr<const Vocabulary> vocabulary() = 0;
    // The bytes that a token adds to the reply, markers such as "<think>" included. It may be part of a character.
    virtual QByteArrayView piece(int token) const = 0;
    virtual bool endsReply(int token) const = 0;
    // Splits a text as the model's tokenizer does.
    virtual std::vector<int> tokensOf(QByteArrayView text) const = 0;
    // Names all that its caches' states depend on, such as the runtime's build. Empty: states cannot be reused.
    virtual QByteArray stateKey() const { return {}; }

    // The conversation in the model's own format, up to where its reply begins. Messages always count as plain text:
    // they cannot end their turn.
    virtual ModelPrompt prompt(const std::vector<Message>& messages) = 0;
    // Nothing when there is no room for another one.
    virtual std::unique_ptr<ModelCache> makeCache() = 0;
    // The model's device has failed: the model must be loaded again.
    virtual bool isLost() const { return false; }
    // Whether a cache can return to any place in a guess at no cost. Otherwise it must read the right part again.
    virtual bool forgetsAtWill() const { return true; }
    // How much time a guessed token adds, where 1 is the time for a token alone. Little where loading the weights from
    // memory takes the time, 1 where a small model has them at hand.
    virtual double costOfGuess() const { return 0.2; }
    // Has the model read a picture and a question about it. An Error when it cannot see or the file is no picture.
    virtual void look(ModelCache& cache, const QString& picture, const QString& question,
                      const std::stop_token& stop) = 0;
};

class ModelRuntime {
public:
    struct Options {
        // Tokens that the caches may hold.
        int capacity = 16384;
        // 0: one for each core.
        int threads = 0;
    };

    virtual ~ModelRuntime() = default;
    virtual std::unique_ptr<LanguageModel> load(const ModelFiles& files, Options options,
                                                const std::stop_token& stop) = 0;
};

} // namespace orvane
