#include "inference/llama/LlamaRuntime.h"

#include "foundation/OrvaneLog.h"
#include "inference/llama/ChatTemplate.h"

#include <QFile>

#include <llama-cpp.h>
#include <mtmd-helper.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <thread>

namespace orvane {

namespace {

// The runtime reports why something failed to its log alone. Loading happens on one worker at a time.
std::mutex lastWordsMutex;
std::string lastWords;

void takeLog(ggml_log_level level, const char* text, void*) {
    if (level < GGML_LOG_LEVEL_WARN || level == GGML_LOG_LEVEL_CONT) return;
    OrvaneLog::model.debug("[Model] " + QString::fromUtf8(text).trimmed());
    std::lock_guard lock(lastWordsMutex);
    if (level == GGML_LOG_LEVEL_ERROR) lastWords = text;
}

Error failure(const QString& what) {
    std::lock_guard lock(lastWordsMutex);
    auto why = QString::fromStdString(std::exchange(lastWords, {})).trimmed();
    return Error("model runtime", 0, why.isEmpty() ? what : what + " " + why);
}

// Two threads on one core only get in each other's way.
int physicalCores() {
    std::set<QByteArray> cores;
    for (int cpu = 0;; ++cpu) {
        QFile siblings(QString("/sys/devices/system/cpu/cpu%1/topology/thread_siblings").arg(cpu));
        if (!siblings.open(QFile::ReadOnly)) break;
        cores.insert(siblings.readAll());
    }
    return cores.empty() ? int(std::thread::hardware_concurrency()) : int(cores.size());
}

constexpr int maxCaches = 4;
// Tokens that are read at once. More make long prompts no faster, and cost memory.
constexpr int batchSize = 512;

// Threads that stay, in place of new ones for each token.
struct Threads {
    explicit Threads(int count) {
        auto params = ggml_threadpool_params_default(count);
        // Awake just long enough for the next token to be chosen.
        params.poll = 1;
        pool = call<decltype(&ggml_threadpool_new)>("ggml_threadpool_new")(&params);
    }
    Threads(const Threads&) = delete;
    ~Threads() { call<decltype(&ggml_threadpool_free)>("ggml_threadpool_free")(pool); }

    ggml_threadpool_t pool;

private:
    // The library for this processor was chosen at run time, so nothing links to it.
    template <class Function>
    static Function call(const char* name) {
        auto processor = ggml_backend_dev_by_type(GGML_BACKEND_DEVICE_TYPE_CPU);
        return Function(ggml_backend_reg_get_proc_address(ggml_backend_dev_backend_reg(processor), name));
    }
};

// The memory that all caches of a model share, each as one sequence in it. Made with the first and gone with
// the last of them, as it is large.
struct SharedMemory {
    SharedMemory(llama_model* model, ModelRuntime::Options options) : threads(options.threads) {
        auto params = llama_context_default_params();
        params.n_ctx = uint32_t(options.capacity);
        params.n_batch = params.n_ubatch = batchSize;
        params.n_seq_max = maxCaches;
        params.n_outputs_max = maxCaches;
        params.n_threads = params.n_threads_batch = options.threads;
        params.kv_unified = true;
        params.swa_full = false;
        params.abort_callback = [](void* stop) {
            auto current = *static_cast<const std::stop_token**>(stop);
            return current && current->stop_requested();
        };
        params.abort_callback_data = &stop;
        context.reset(llama_init_from_model(model, params));
        if (!context) throw failure("There is not enough memory for the model to read.");
        llama_attach_threadpool(context.get(), threads.pool, threads.pool);
        batch = llama_batch_init(batchSize, 0, 1);
    }
    ~SharedMemory() { llama_batch_free(batch); }

    llama_memory_t memory() const { return llama_get_memory(context.get()); }

    Threads threads;
    llama_context_ptr context;
    llama_batch batch{};
    const std::stop_token* stop = nullptr;
    bool taken[maxCaches] = {};
};

class LlamaCache : public ModelCache {
public:
    LlamaCache(std::shared_ptr<SharedMemory> shared, const llama_model* model, int sequence)
        : m_shared(std::move(shared)),
          m_sequence(sequence),
          m_vocabularySize(size_t(llama_vocab_n_tokens(llama_model_get_vocab(model)))),
          m_window(llama_model_n_swa(model)),
          m_forgets(m_window > 0 || llama_model_is_recurrent(model) || llama_model_is_hybrid(model)) {
        m_shared->taken[m_sequence] = true;
    }
    ~LlamaCache() override {
        llama_memory_seq_rm(m_shared->memory(), m_sequence, -1, -1);
        m_shared->taken[m_sequence] = false;
    }

    const std::vector<int>& tokens() const override { return m_tokens; }
    std::span<const float> logits() const override {
        return {llama_get_logits_ith(m_shared->context.get(), -1), m_vocabularySize};
    }

    void read(std::span<const int> tokens, const std::stop_token& stop,
              std::span<const int> partings) override {
        while (!tokens.empty()) {
            throwIfStopped(stop);
            auto count = std::min<size_t>(batchSize, tokens.size());
            if (m_forgets) {
                auto next = std::upper_bound(partings.begin(), partings.end(), int(m_tokens.size()));
                if (next != partings.end()) count = std::min(count, size_t(*next) - m_tokens.size());
            }
            readBatch(tokens.first(count), count == tokens.size(), stop);
            tokens = tokens.subspan(count);
            if (m_forgets && std::binary_search(partings.begin(), partings.end(), int(m_tokens.size())))
                mark();
        }
    }

    int cutTo(int count) override {
        if (count >= int(m_tokens.size())) return int(m_tokens.size());
        // Further back, the model needs what it has already let go of.
        int reach = std::max(0, count - std::max(m_window, 1));
        if (count > 0 && llama_memory_seq_pos_min(m_shared->memory(), m_sequence) > reach)
            return goBackTo(count);
        llama_memory_seq_rm(m_shared->memory(), m_sequence, count, -1);
        keep(count);
        return count;
    }

    // A part of a prompt that holds a picture.
    void read(mtmd_context* eyes, const mtmd_input_chunk* chunk, bool last, const std::stop_token& stop) {
        throwIfStopped(stop);
        m_shared->stop = &stop;
        int result = mtmd_helper_eval_chunk_single(eyes, m_shared->context.get(), chunk, m_position,
                                                   m_sequence, batchSize, last, &m_position);
        m_shared->stop = nullptr;
        throwIfStopped(stop);
        if (result != 0) throw failure("The model could not read the picture.");
    }

private:
    // What a model with a running state, or a sliding window, knew at one place.
    struct Mark {
        int place;
        std::vector<uint8_t> state;
    };

    void mark() {
        int place = int(m_tokens.size());
        // The first one is where the system text ends, to which every new conversation goes back.
        if (m_marks.size() == 3) m_marks.erase(m_marks.begin() + 1);
        auto context = m_shared->context.get();
        Mark mark{place, std::vector<uint8_t>(llama_state_seq_get_size_ext(
                             context, m_sequence, LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY))};
        llama_state_seq_get_data_ext(context, mark.state.data(), mark.state.size(), m_sequence,
                                     LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY);
        m_marks.push_back(std::move(mark));
    }

    void readBatch(std::span<const int> tokens, bool last, const std::stop_token& stop) {
        auto& batch = m_shared->batch;
        batch.n_tokens = int(tokens.size());
        for (int i = 0; i < batch.n_tokens; ++i) {
            batch.token[i] = tokens[size_t(i)];
            batch.pos[i] = m_position + i;
            batch.n_seq_id[i] = 1;
            batch.seq_id[i][0] = m_sequence;
            batch.logits[i] = last && i + 1 == batch.n_tokens;
        }
        m_shared->stop = &stop;
        int result = llama_decode(m_shared->context.get(), batch);
        m_shared->stop = nullptr;
        if (result != 0) {
            // Some of the batch may have been read, and a running state is then between two places.
            if (m_forgets) {
                goBackTo(int(m_tokens.size()));
            } else {
                llama_memory_seq_rm(m_shared->memory(), m_sequence, m_position, -1);
            }
            auto error =
                failure(result == 1 ? "The model has read as much as it can." : "The model could not go on.");
            throwIfStopped(stop);
            throw error;
        }
        m_tokens.insert(m_tokens.end(), tokens.begin(), tokens.end());
        m_position += batch.n_tokens;
    }

    int goBackTo(int count) {
        auto mark = std::find_if(m_marks.rbegin(), m_marks.rend(),
                                 [&](const Mark& mark) { return mark.place <= count; });
        int place = 0;
        if (mark != m_marks.rend()
            && llama_state_seq_set_data_ext(m_shared->context.get(), mark->state.data(), mark->state.size(),
                                            m_sequence, LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY)) {
            place = mark->place;
        }
        llama_memory_seq_rm(m_shared->memory(), m_sequence, place, -1);
        keep(place);
        return place;
    }

    void keep(int count) {
        m_tokens.resize(size_t(count));
        m_position = count;
        std::erase_if(m_marks, [&](const Mark& mark) { return mark.place > count; });
    }

    std::shared_ptr<SharedMemory> m_shared;
    const int m_sequence;
    const size_t m_vocabularySize;
    // How far back the layers with a sliding window see; 0 when all see everything.
    const int m_window;
    const bool m_forgets;
    std::vector<int> m_tokens;
    // The same as the number of tokens, but for pictures.
    llama_pos m_position = 0;
    std::vector<Mark> m_marks;
};

class LlamaModel : public LanguageModel {
public:
    LlamaModel(llama_model_ptr model, const ModelFiles& files, ModelRuntime::Options options)
        : m_model(std::move(model)),
          m_vocab(llama_model_get_vocab(m_model.get())),
          m_files(files),
          m_options(options) {
        const char* source = llama_model_chat_template(m_model.get(), nullptr);
        if (!source) throw Error("model runtime", 0, "The model has no chat template.");
        auto text = [&](llama_token token) {
            return token < 0 ? std::string() : std::string(llama_vocab_get_text(m_vocab, token));
        };
        m_template.emplace(source, text(llama_vocab_bos(m_vocab)), text(llama_vocab_eos(m_vocab)));

        m_pieces.resize(size_t(llama_vocab_n_tokens(m_vocab)));
        char buffer[1024];
        for (int token = 0; token < int(m_pieces.size()); ++token) {
            int length = llama_token_to_piece(m_vocab, token, buffer, sizeof buffer, 0, false);
            if (length > 0) m_pieces[size_t(token)] = QByteArray(buffer, length);
            if (isMarker(token)) m_markers.push_back(m_pieces[size_t(token)].toStdString());
        }
    }

    int capacity() const override { return m_options.capacity; }
    QByteArrayView piece(int token) const override { return m_pieces[size_t(token)]; }
    bool endsReply(int token) const override { return llama_vocab_is_eog(m_vocab, token); }

    std::shared_ptr<const Vocabulary> vocabulary() override {
        if (!m_vocabulary) {
            auto pieces = m_pieces;
            for (int token = 0; token < int(pieces.size()); ++token) {
                if (isMarker(token)) pieces[size_t(token)].clear();
            }
            m_vocabulary = std::make_shared<Vocabulary>(std::move(pieces));
        }
        return m_vocabulary;
    }

    ModelPrompt prompt(const std::vector<Message>& messages) override {
        ModelPrompt prompt;
        int plainParts = 0;
        size_t beforeReply = 0;
        for (const auto& part : m_template->write(messages)) {
            if (part.isPlain && ++plainParts == 2) prompt.partings.push_back(int(prompt.tokens.size()));
            const auto& tokens = tokensOf(part);
            prompt.tokens.insert(prompt.tokens.end(), tokens.begin(), tokens.end());
            if (part.isPlain) beforeReply = prompt.tokens.size();
        }
        if (beforeReply > 0) prompt.partings.push_back(int(beforeReply));
        return prompt;
    }

    std::unique_ptr<ModelCache> makeCache() override { return makeLlamaCache(); }

    void look(ModelCache& cache, const QString& picture, const QString& question,
              const std::stop_token& stop) override;

private:
    std::unique_ptr<LlamaCache> makeLlamaCache() {
        auto shared = m_shared.lock();
        if (!shared) m_shared = shared = std::make_shared<SharedMemory>(m_model.get(), m_options);
        auto free = std::find(std::begin(shared->taken), std::end(shared->taken), false);
        if (free == std::end(shared->taken)) return nullptr;
        return std::make_unique<LlamaCache>(shared, m_model.get(), int(free - shared->taken));
    }

    // Shown in replies but no text: "<think>", "<|channel>".
    bool isMarker(int token) const {
        return llama_vocab_get_attr(m_vocab, token) & LLAMA_TOKEN_ATTR_USER_DEFINED;
    }

    // Step by step most of a conversation stays the same, so its parts are remembered for a while.
    const std::vector<int>& tokensOf(const ChatTemplate::Part& part) {
        if (m_tokens.size() > 200) m_tokens.clear();
        auto [place, isNew] = m_tokens.try_emplace({part.isPlain, part.text});
        std::vector<int>& tokens = place->second;
        if (!isNew) return tokens;
        if (!part.isPlain) {
            addTokens(tokens, part.text, true);
            return tokens;
        }
        // The tokenizer would still see the markers in plain text; cut in two, they are none.
        size_t from = 0;
        for (size_t open = part.text.find('<'); open != std::string::npos;
             open = part.text.find('<', open + 1)) {
            auto rest = std::string_view(part.text).substr(open);
            if (std::any_of(m_markers.begin(), m_markers.end(),
                            [&](const std::string& marker) { return rest.starts_with(marker); })) {
                addTokens(tokens, std::string_view(part.text).substr(from, open + 1 - from), false);
                from = open + 1;
            }
        }
        addTokens(tokens, std::string_view(part.text).substr(from), false);
        return tokens;
    }

    void addTokens(std::vector<int>& tokens, std::string_view text, bool withControlTokens) const {
        size_t before = tokens.size();
        tokens.resize(before + text.size() + 8);
        int added = llama_tokenize(m_vocab, text.data(), int(text.size()), tokens.data() + before,
                                   int(tokens.size() - before), false, withControlTokens);
        tokens.resize(before + size_t(std::max(added, 0)));
    }

    llama_model_ptr m_model;
    const llama_vocab* m_vocab;
    const ModelFiles m_files;
    const ModelRuntime::Options m_options;
    std::optional<ChatTemplate> m_template;
    std::vector<QByteArray> m_pieces;
    std::vector<std::string> m_markers;
    std::map<std::pair<bool, std::string>, std::vector<int>> m_tokens;
    std::shared_ptr<const Vocabulary> m_vocabulary;
    std::weak_ptr<SharedMemory> m_shared;
    // Reads pictures; opened with the first one.
    mtmd::context_ptr m_eyes;
};

void LlamaModel::look(ModelCache& cache, const QString& picture, const QString& question,
                      const std::stop_token& stop) {
    if (!m_files.projector) throw Error("model runtime", 0, "The model cannot read pictures.");
    if (!m_eyes) {
        auto params = mtmd_context_params_default();
        params.n_threads = m_options.threads;
        params.print_timings = false;
        params.warmup = false;
        m_eyes.reset(
            mtmd_init_from_file(QFile::encodeName(*m_files.projector).constData(), m_model.get(), params));
        if (!m_eyes) throw failure("The model's part for pictures could not be loaded.");
    }
    mtmd::bitmap_ptr bitmap(mtmd_helper_bitmap_init_from_file(m_eyes.get(),
                                                              QFile::encodeName(picture).constData(), false,
                                                              mtmd_helper_init_opt_default())
                                .bitmap);
    if (!bitmap) throw failure("The file is no picture that the model can read.");

    // The template's text around the picture, and the question as plain text.
    std::vector<mtmd_input_text> texts;
    std::vector<const mtmd_input_part*> order;
    auto written = m_template->write({Message::user(question)}, true);
    texts.reserve(written.size() + 1);
    std::vector<mtmd_input_part> parts;
    parts.reserve(written.size() + 2);
    auto addText = [&](std::string_view text, bool isPlain) {
        if (text.empty()) return;
        texts.push_back({text.data(), text.size(), false, !isPlain});
        parts.push_back({&texts.back(), nullptr});
    };
    for (const auto& part : written) {
        auto place = part.isPlain ? std::string::npos : part.text.find(ChatTemplate::picture);
        addText(std::string_view(part.text).substr(0, place), part.isPlain);
        if (place == std::string::npos) continue;
        parts.push_back({nullptr, bitmap.get()});
        addText(std::string_view(part.text).substr(place + ChatTemplate::picture.size()), false);
    }
    for (const auto& part : parts) order.push_back(&part);
    mtmd::input_chunks chunks(mtmd_input_chunks_init());
    if (mtmd_tokenize_from_parts(m_eyes.get(), chunks.ptr.get(), order.data(), order.size(), false) != 0)
        throw failure("The picture could not be prepared for the model.");

    for (size_t i = 0; i < chunks.size(); ++i) {
        static_cast<LlamaCache&>(cache).read(m_eyes.get(), chunks[i], i + 1 == chunks.size(), stop);
    }
}

} // namespace

LlamaRuntime::LlamaRuntime() {
    llama_log_set(takeLog, nullptr);
    mtmd_helper_log_set(takeLog, nullptr);
}

std::unique_ptr<LanguageModel> LlamaRuntime::load(const ModelFiles& files, Options options,
                                                  const std::stop_token& stop) {
    // Not before a model is wanted: the kernels for every kind of processor are opened to choose among them.
    static std::once_flag once;
    std::call_once(once, [] {
        ggml_backend_load_all_from_path(MODEL_RUNTIME_BACKENDS);
        llama_backend_init();
    });
    if (options.threads <= 0) options.threads = physicalCores();
    auto params = llama_model_default_params();
    params.progress_callback = [](float, void* stop) {
        return !static_cast<const std::stop_token*>(stop)->stop_requested();
    };
    params.progress_callback_user_data = const_cast<std::stop_token*>(&stop);
    llama_model_ptr model(llama_model_load_from_file(QFile::encodeName(files.weights).constData(), params));
    throwIfStopped(stop);
    if (!model) throw failure("The model could not be loaded.");
    return std::make_unique<LlamaModel>(std::move(model), files, options);
}

} // namespace orvane
