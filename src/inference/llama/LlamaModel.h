// A language model of llama.cpp: its words, its way of writing a conversation, and what it can see.
#pragma once

#include "inference/llama/ChatTemplate.h"
#include "inference/llama/Eyes.h"
#include "inference/llama/LlamaCache.h"

#include <map>

namespace orvane {

class LlamaModel : public LanguageModel {
public:
    // `graphics`: the model's device; null for the main processor. Throws an Error without a chat template.
    LlamaModel(llama_model_ptr model, ModelFiles files, ModelRuntime::Options options,
               std::shared_ptr<GraphicsProcessor> graphics = {});
    ~LlamaModel() override;

    int capacity() const override { return m_options.capacity; }
    std::shared_ptr<const Vocabulary> vocabulary() override;
    QByteArrayView piece(int token) const override { return m_pieces[size_t(token)]; }
    bool endsReply(int token) const override { return llama_vocab_is_eog(m_vocab, token); }

    std::vector<int> tokensOf(QByteArrayView text) const override;
    QByteArray stateKey() const override;

    ModelPrompt prompt(const std::vector<Message>& messages) override;
    std::unique_ptr<ModelCache> makeCache() override;
    bool isLost() const override { return m_device->isLost || m_device->isFull; }
    // Allocates the memory for the first cache ahead of time. Throws NoRoom.
    void reserve() { m_reserved = memory(); }
    bool forgetsAtWill() const override { return !LlamaCache::hasRunningState(m_model.get()); }
    double costOfGuess() const override;
    void look(ModelCache& cache, const QString& picture, const QString& question,
              const std::stop_token& stop) override;

private:
    // Shown in replies but no text: "<think>", "<|channel>".
    bool isMarker(int token) const;
    // Step by step most of a conversation stays the same, so its parts are remembered for a while.
    const std::vector<int>& rememberedTokens(const ChatTemplate::Part& part);
    void addPlainTokens(std::vector<int>& tokens, std::string_view text) const;
    void addTokens(std::vector<int>& tokens, std::string_view text, bool withControlTokens) const;

    llama_model_ptr m_model;
    const llama_vocab* const m_vocab;
    const ModelFiles m_files;
    const ModelRuntime::Options m_options;
    const ChatTemplate m_template;
    const std::shared_ptr<SharedMemory::Device> m_device;
    std::vector<QByteArray> m_pieces;
    std::vector<std::string> m_markers;
    std::map<std::pair<bool, std::string>, std::vector<int>> m_tokens;
    std::shared_ptr<const Vocabulary> m_vocabulary;
    std::shared_ptr<SharedMemory> memory();
    std::weak_ptr<SharedMemory> m_shared;
    std::shared_ptr<SharedMemory> m_reserved;
    // Opened with the first picture.
    std::optional<Eyes> m_eyes;
};

} // namespace orvane
