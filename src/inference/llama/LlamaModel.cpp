/*
 * Turns conversations and pictures into what a model of llama.cpp reads, and hands out the caches
 * that read it. The chat template splits a conversation into plain parts and parts of its own, and
 * the two take different ways to tokens, so that markers in a message are read as ordinary text.
 * The caches share one memory, which is made on demand and lives as long as a cache or the
 * reservation holds it. What happens to the device is noted in m_device, which that memory gets as
 * well.
 */
#include "inference/llama/LlamaModel.h"

#include <algorithm>

namespace orvane {

static ChatTemplate chatTemplate(const llama_model* model) {
    const char* source = llama_model_chat_template(model, nullptr);
    if (!source) throw Error("model runtime", 0, "The model has no chat template.");
    const auto* vocab = llama_model_get_vocab(model);
    auto text = [&](llama_token token) {
        return token < 0 ? std::string() : std::string(llama_vocab_get_text(vocab, token));
    };
    return ChatTemplate(source, text(llama_vocab_bos(vocab)), text(llama_vocab_eos(vocab)));
}

// Beyond the length that it was trained on, a model writes nonsense.
static ModelRuntime::Options within(const llama_model* model, ModelRuntime::Options options) {
    options.capacity = std::min(options.capacity, llama_model_n_ctx_train(model));
    return options;
}

// m_model must stay declared before the members that are read from it. It also frees the model
// when a missing chat template throws.
LlamaModel::LlamaModel(llama_model_ptr model, ModelFiles files, ModelRuntime::Options options,
                       std::shared_ptr<GraphicsProcessor> graphics)
    : m_model(std::move(model)),
      m_vocab(llama_model_get_vocab(m_model.get())),
      m_files(std::move(files)),
      m_options(within(m_model.get(), options)),
      m_template(chatTemplate(m_model.get())),
      m_device(std::make_shared<SharedMemory::Device>(std::move(graphics))),
      m_pieces(size_t(llama_vocab_n_tokens(m_vocab))) {
    char buffer[1024];
    for (int token = 0; token < int(m_pieces.size()); ++token) {
        // The last argument leaves control tokens without text, so their pieces stay empty, as do
        // those that do not fit the buffer.
        int length = llama_token_to_piece(m_vocab, token, buffer, sizeof buffer, 0, false);
        if (length > 0) m_pieces[size_t(token)] = QByteArray(buffer, length);
        if (isMarker(token)) m_markers.push_back(m_pieces[size_t(token)].toStdString());
    }
}

LlamaModel::~LlamaModel() {
    if (!m_device->isLost) return;
    // Freeing anything on a lost device would end the program.
    m_model.release();
    if (m_eyes) m_eyes->leave();
}

// Words

bool LlamaModel::isMarker(int token) const {
    return llama_vocab_get_attr(m_vocab, token) & LLAMA_TOKEN_ATTR_USER_DEFINED;
}

std::shared_ptr<const Vocabulary> LlamaModel::vocabulary() {
    if (m_vocabulary) return m_vocabulary;
    // A copy, as piece() must still return the text of markers.
    auto pieces = m_pieces;
    for (int token = 0; token < int(pieces.size()); ++token) {
        if (isMarker(token)) pieces[size_t(token)].clear();
    }
    return m_vocabulary = std::make_shared<Vocabulary>(std::move(pieces));
}

const std::vector<int>& LlamaModel::rememberedTokens(const ChatTemplate::Part& part) {
    // Clearing comes before the new entry is made, as the caller gets a reference into the map.
    // That reference holds until a later call clears the map.
    if (m_tokens.size() > 200) m_tokens.clear();
    auto [place, isNew] = m_tokens.try_emplace({part.isPlain, part.text});
    std::vector<int>& tokens = place->second;
    if (isNew && part.isPlain) addPlainTokens(tokens, part.text);
    if (isNew && !part.isPlain) addTokens(tokens, part.text, true);
    return tokens;
}

// The tokenizer would also recognise markers in plain text, so this cuts them in two.
void LlamaModel::addPlainTokens(std::vector<int>& tokens, std::string_view text) const {
    size_t from = 0;
    for (size_t open = text.find('<'); open != text.npos; open = text.find('<', open + 1)) {
        auto isHere = [&](const std::string& marker) { return text.substr(open).starts_with(marker); };
        if (std::ranges::none_of(m_markers, isHere)) continue;
        // With the marker "<think>", the text "so <think> on" becomes "so <" and "think> on", and
        // neither half holds the marker.
        addTokens(tokens, text.substr(from, open + 1 - from), false);
        from = open + 1;
    }
    addTokens(tokens, text.substr(from), false);
}

void LlamaModel::addTokens(std::vector<int>& tokens, std::string_view text, bool withControlTokens) const {
    size_t before = tokens.size();
    // Room for one token per byte and a few more. A negative result means that even this was too
    // little, and then nothing is added.
    tokens.resize(before + text.size() + 8);
    int added = llama_tokenize(m_vocab, text.data(), int(text.size()), tokens.data() + before,
                               int(tokens.size() - before), false, withControlTokens);
    tokens.resize(before + size_t(std::max(added, 0)));
}

std::vector<int> LlamaModel::tokensOf(QByteArrayView text) const {
    std::vector<int> tokens;
    addTokens(tokens, {text.data(), size_t(text.size())}, false);
    return tokens;
}

// Prompts

ModelPrompt LlamaModel::prompt(const std::vector<Message>& messages) {
    ModelPrompt prompt;
    int plainParts = 0;
    size_t beforeReply = 0;
    for (const auto& part : m_template.write(messages)) {
        // With parts of 3, 50, 5, 20 and 4 tokens, the second and fourth of them plain, the
        // partings are 58, where the second plain part starts, and 78, where the last one ends.
        // They ascend, as LlamaCache::read needs.
        if (part.isPlain && ++plainParts == 2) {
            prompt.partings.push_back(int(prompt.tokens.size()));
            if (messages.front().role == Message::Role::system) prompt.systemText = prompt.partings.front();
        }
        const auto& tokens = rememberedTokens(part);
        prompt.tokens.insert(prompt.tokens.end(), tokens.begin(), tokens.end());
        if (part.isPlain) beforeReply = prompt.tokens.size();
    }
    if (beforeReply > 0) prompt.partings.push_back(int(beforeReply));
    return prompt;
}

QByteArray LlamaModel::stateKey() const {
    // Without the hash nothing tells these weights from others, so there is no key.
    if (m_files.weightsSha256.isEmpty()) return {};
    return m_files.weightsSha256.toLatin1() + " " MODEL_RUNTIME_BUILD " " + SharedMemory::stateKind()
           + (m_device->graphics ? " graphics" : "");
}

std::shared_ptr<SharedMemory> LlamaModel::memory() {
    auto shared = m_shared.lock();
    if (!shared) m_shared = shared = std::make_shared<SharedMemory>(m_model.get(), m_options, m_device);
    return shared;
}

double LlamaModel::costOfGuess() const {
    auto shared = m_shared.lock();
    auto measured = shared ? shared->costOfGuess() : std::nullopt;
    return measured.value_or(LanguageModel::costOfGuess());
}

std::unique_ptr<ModelCache> LlamaModel::makeCache() {
    std::shared_ptr<SharedMemory> shared;
    try {
        shared = memory();
    } catch (const NoRoom&) {
        // From then on isLost() returns true. On the main processor `graphics` is null, and the
        // flag stays false.
        m_device->isFull = bool(m_device->graphics);
        throw;
    }
    // Only now, as `shared` holds the memory: an earlier reset could free what was reserved. From
    // here on the caches alone keep it alive.
    m_reserved.reset();
    if (std::ranges::find(shared->taken, false) == std::end(shared->taken)) return nullptr;
    return std::make_unique<LlamaCache>(shared, m_model.get());
}

void LlamaModel::look(ModelCache& cache, const QString& picture, const QString& question,
                      const std::stop_token& stop) {
    if (!m_files.projector) throw Error("model runtime", 0, "The model cannot read pictures.");
    if (!m_eyes)
        m_eyes.emplace(*m_files.projector, m_model.get(), m_options.threads, bool(m_device->graphics));
    // Opened before anything is read, so that a file that is no picture leaves the cache as it
    // was.
    auto pieces = m_eyes->open(picture);
    for (const auto& part : m_template.write({Message::user(question)}, true)) {
        if (!part.isPicture) {
            cache.read(rememberedTokens(part), stop);
            continue;
        }
        for (size_t i = 0; i < mtmd_input_chunks_size(pieces.get()); ++i) {
            const auto* piece = mtmd_input_chunks_get(pieces.get(), i);
            static_cast<LlamaCache&>(cache).readPicture(*m_eyes, piece, stop);
        }
    }
}

} // namespace orvane
