// A model runtime of bytes: each byte is a token, and a model writes prepared replies, whatever it reads.
#pragma once

#include "inference/ModelRuntime.h"

#include <deque>

namespace orvane {

struct ScriptedRuntime : ModelRuntime {
    static constexpr int endOfReply = 256, reply = 257, tokenCount = 258;

    // Given one after the other.
    std::deque<QByteArray> replies;
    int capacity = 16384;
    // A model with a running state, which goes back to marked places alone.
    bool forgets = false;
    double costOfGuess = 0.2;
    // What happened: models loaded and still there, and tokens read.
    int loads = 0, models = 0;
    int tokensRead = 0;
    std::optional<QString> failure;
    // What the model computes for some of the tokens in place of numbers.
    struct {
        float value = 0;
        int first = 0, count = 0;
    } nonsense;
    // The device with the model fails at the next reading, and is gone. The next load finds another one.
    std::atomic<bool> isLost = false;
    // Names the states of its caches; without a name nobody keeps them.
    QByteArray stateKey;
    // What the last prompt was made of.
    std::vector<Message> asked;
    // Called before each read of several tokens.
    std::function<void()> beforeReading;

    std::unique_ptr<LanguageModel> load(const ModelFiles&, Options, const std::stop_token&) override;
};

class ScriptedModel : public LanguageModel {
public:
    explicit ScriptedModel(ScriptedRuntime& runtime) : m_runtime(runtime) {
        for (int byte = 0; byte < 256; ++byte) m_pieces.push_back(QByteArray(1, char(byte)));
        m_pieces.resize(ScriptedRuntime::tokenCount);
        ++runtime.models;
    }
    ~ScriptedModel() override { --m_runtime.models; }

    int capacity() const override { return m_runtime.capacity; }
    std::shared_ptr<const Vocabulary> vocabulary() override {
        return std::make_shared<const Vocabulary>(m_pieces);
    }
    QByteArrayView piece(int token) const override { return m_pieces[size_t(token)]; }
    bool endsReply(int token) const override { return token == ScriptedRuntime::endOfReply; }
    std::vector<int> tokensOf(QByteArrayView text) const override {
        std::vector<int> tokens;
        for (char byte : text) tokens.push_back(uint8_t(byte));
        return tokens;
    }
    QByteArray stateKey() const override { return m_runtime.stateKey; }
    bool forgetsAtWill() const override { return !m_runtime.forgets; }
    double costOfGuess() const override { return m_runtime.costOfGuess; }
    bool isLost() const override { return m_runtime.isLost; }

    ModelPrompt prompt(const std::vector<Message>& messages) override {
        m_runtime.asked = messages;
        ModelPrompt prompt;
        for (const Message& message : messages) {
            // As with templates that leave a part out.
            if (message.content.isEmpty()) continue;
            for (char byte : message.content.toUtf8()) prompt.tokens.push_back(uint8_t(byte));
            if (prompt.partings.size() < 2) prompt.partings.push_back(int(prompt.tokens.size()));
            prompt.partings.back() = int(prompt.tokens.size());
        }
        if (messages.front().role == Message::Role::system && !prompt.partings.empty())
            prompt.systemText = prompt.partings.front();
        prompt.tokens.push_back(ScriptedRuntime::reply);
        return prompt;
    }

    std::unique_ptr<ModelCache> makeCache() override {
        if (m_caches == 3) return nullptr;
        return std::make_unique<Cache>(*this);
    }
    void look(ModelCache& cache, const QString& picture, const QString& question,
              const std::stop_token& stop) override {
        if (picture.isEmpty()) throw Error("no picture");
        cache.read(prompt({Message::user(question)}).tokens, stop);
    }

private:
    struct Cache : ModelCache {
        explicit Cache(ScriptedModel& model) : model(model) { ++model.m_caches; }
        ~Cache() override { --model.m_caches; }

        const std::vector<int>& tokens() const override { return held; }
        void read(std::span<const int> more, const std::stop_token& stop, ReadOptions how) override {
            if (more.size() > 1 && model.m_runtime.beforeReading) model.m_runtime.beforeReading();
            throwIfStopped(stop);
            if (model.m_runtime.isLost) throw Error("The device is lost.");
            if (how.guessed > 0) beforeGuess = int(held.size());
            held.insert(held.end(), more.begin(), more.end());
            if (!how.partings.empty()) marks.assign(how.partings.begin(), how.partings.end());
            model.m_runtime.tokensRead += int(more.size());
            auto prompt = std::ranges::find(more, ScriptedRuntime::reply);
            if (prompt == more.end()) return;
            begin = held.size() - size_t(more.end() - prompt) + 1;
            // Without another one the prompt is only read again.
            if (model.m_runtime.replies.empty()) return;
            text = model.m_runtime.replies.front();
            model.m_runtime.replies.pop_front();
        }
        std::span<const float> logits(int before) const override {
            auto at = qsizetype(held.size() - size_t(before) - begin);
            next.assign(ScriptedRuntime::tokenCount, 0);
            next[at < text.size() ? uint8_t(text[at]) : size_t(ScriptedRuntime::endOfReply)] = 100;
            const auto& nonsense = model.m_runtime.nonsense;
            std::fill_n(next.begin() + nonsense.first, nonsense.count, nonsense.value);
            return next;
        }
        int cutTo(int count) override {
            if (model.m_runtime.forgets && count < int(held.size())) {
                while (!marks.empty() && marks.back() > count) marks.pop_back();
                int mark = marks.empty() ? 0 : marks.back();
                count = beforeGuess <= count ? std::max(mark, beforeGuess) : mark;
            }
            held.resize(std::min(held.size(), size_t(count)));
            return int(held.size());
        }

        void writeState(QByteArray& bytes) const override { bytes += "state"; }
        bool readState(std::vector<int> tokens, QByteArrayView state) override {
            held = std::move(tokens);
            marks = {int(held.size())};
            return state == "state";
        }

        ScriptedModel& model;
        std::vector<int> held, marks;
        int beforeGuess = 0;
        size_t begin = 0;
        QByteArray text;
        mutable std::vector<float> next;
    };

    ScriptedRuntime& m_runtime;
    std::vector<QByteArray> m_pieces;
    int m_caches = 0;
};

inline std::unique_ptr<LanguageModel> ScriptedRuntime::load(const ModelFiles&, Options,
                                                            const std::stop_token&) {
    ++loads;
    isLost = false;
    if (failure) throw Error(*failure);
    return std::make_unique<ScriptedModel>(*this);
}

} // namespace orvane
