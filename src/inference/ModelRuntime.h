// What the provider asks of a runtime for language models. Everything here blocks and belongs to the
// provider's worker.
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
    // Where a later prompt is likely to part from this one: after the system text, and before the reply.
    std::vector<int> partings;
    // So many tokens at the beginning are the system text, which holds nothing of the person's.
    int systemText = 0;
};

struct ReadOptions {
    // Places, counted from the beginning of everything, to which the cache is to go back exactly.
    std::span<const int> partings;
    // So many of the tokens, the last ones, are a guess, which may soon be taken back. At most `longestGuess`.
    int guessed = 0;
};

// What a model has read, and from where it goes on. A model can have several, and outlives them.
class ModelCache {
public:
    virtual ~ModelCache() = default;

    virtual const std::vector<int>& tokens() const = 0;
    // With the token before it a multiple of four: so many are read together, the rest one by one.
    static constexpr int longestGuess = 19;

    // Reads on. A stop ends it in the middle with Cancelled; what was read until then stays.
    virtual void read(std::span<const int> tokens, const std::stop_token& stop, ReadOptions how = {}) = 0;
    // How likely each token is to come next: after the last one read, or after one so many before it, where those
    // behind that were a guess.
    virtual std::span<const float> logits(int before = 0) const = 0;

    // Forgets what came after the first `count` tokens. Models with a running state cannot go back to every
    // place, and may have to forget more. Gives how many tokens are left.
    virtual int cutTo(int count) = 0;

    // All that the model knows here, added to `bytes`.
    virtual void writeState(QByteArray& bytes) const = 0;
    // Takes such a state of the same model in place of its own. False when the model refuses it; the cache is then
    // empty. The runtime trusts the bytes: they must be those that were written.
    virtual bool readState(std::vector<int> tokens, QByteArrayView state) = 0;
};

class LanguageModel {
public:
    virtual ~LanguageModel() = default;

    // How many tokens all caches hold together.
    virtual int capacity() const = 0;
    // The tokens as text, for guided decoding.
    virtual std::shared_ptr<const Vocabulary> vocabulary() = 0;
    // What a token adds to the reply, markers such as "<think>" included; part of a character, maybe.
    virtual QByteArrayView piece(int token) const = 0;
    virtual bool endsReply(int token) const = 0;
    // A text's tokens, as the model learnt them.
    virtual std::vector<int> tokensOf(QByteArrayView text) const = 0;
    // Names everything on which the states of its caches depend: one of another model or another build of the runtime
    // is of no use. Empty when they are of no use later.
    virtual QByteArray stateKey() const { return {}; }

    // The conversation in the model's own form, up to where its reply begins. The messages are plain text in
    // it, whatever they hold: they cannot end their turn.
    virtual ModelPrompt prompt(const std::vector<Message>& messages) = 0;
    // Nothing when there is no room for another one.
    virtual std::unique_ptr<ModelCache> makeCache() = 0;
    // The device on which it lies has failed: it must be loaded again.
    virtual bool isLost() const { return false; }
    // Whether a cache goes back to any place in a guess at no cost; else it reads again what was right.
    virtual bool forgetsAtWill() const { return true; }
    // What a guessed token adds to the time of a go, where 1 is a go for that token alone. Little where the weights come
    // from memory, all of it where a small model has them at hand.
    virtual double costOfGuess() const { return 0.2; }
    // Has the model look at a picture and read a question about it. An Error when it cannot see, or when the
    // file is no picture.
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
