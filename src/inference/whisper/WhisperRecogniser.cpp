#include "inference/whisper/WhisperRecogniser.h"

#include "inference/llama/Backends.h"
#include "inference/llama/RuntimeLog.h"

#include <QFile>

#include <whisper.h>

#include <cmath>
#include <span>

namespace orvane {

namespace {

struct FreeModel {
    void operator()(whisper_context* model) const { whisper_free(model); }
};
using ModelPointer = std::unique_ptr<whisper_context, FreeModel>;

// Whether the file is complete. The runtime does not check that and works on with whatever is in its memory.
bool isWhole(QFile& file) {
    auto number = [&] {
        int32_t number = 0;
        return file.read(reinterpret_cast<char*>(&number), sizeof number) == sizeof number ? number : -1;
    };
    auto skip = [&](qint64 bytes) {
        return bytes >= 0 && bytes <= file.size() - file.pos() && file.seek(file.pos() + bytes);
    };
    constexpr int32_t sign = 0x67676d6c, settings = 11;
    if (number() != sign || !skip(settings * sizeof(int32_t))) return false;
    qint64 pitches = number(), frequencies = number();
    if (pitches <= 0 || frequencies <= 0 || !skip(pitches * frequencies * qint64(sizeof(float))))
        return false;
    for (auto words = number(); words > 0; --words) {
        if (!skip(number())) return false;
    }
    if (file.atEnd()) return false;
    while (!file.atEnd()) {
        auto dimensions = number(), name = number(), type = number();
        if (dimensions < 1 || dimensions > 4 || type < 0 || type >= GGML_TYPE_COUNT) return false;
        auto kind = ggml_type(type);
        if (ggml_blck_size(kind) <= 0) return false;
        qint64 count = 1;
        for (int i = 0; i < dimensions; ++i) {
            count *= number();
            if (count <= 0 || count > 8 * file.size()) return false;
        }
        if (!skip(name) || !skip(count / ggml_blck_size(kind) * qint64(ggml_type_size(kind)))) return false;
    }
    return file.seek(0);
}

// The runtime reads a model through this.
struct ModelFile {
    QFile file;
    const std::stop_token& stop;

    static size_t read(void* self, void* output, size_t size) {
        auto count = static_cast<ModelFile*>(self)->file.read(static_cast<char*>(output), qint64(size));
        return count > 0 ? size_t(count) : 0;
    }
    // Asked before each tensor: a stop ends the load as if the file were incomplete.
    static bool isAtEnd(void* self) {
        auto& from = *static_cast<ModelFile*>(self);
        return from.file.atEnd() || from.stop.stop_requested();
    }
};

// Reduces "Stop. Stop. Stop. Stop. St", which was cut off, to "Stop."
QString withoutRepetition(const QString& text) {
    auto words = text.simplified().split(' ');
    words.removeLast();
    for (qsizetype length = 1; length <= words.size() / 2; ++length) {
        auto first = words.size() - length;
        while (first > 0 && words[first - 1] == words[first - 1 + length]) --first;
        if (words.size() - first >= 2 * length) return words.first(first + length).join(' ');
    }
    return text;
}

// Adjusts the scores before the model chooses each word.
struct Chooser {
    std::vector<std::string> answers;
    // "Stop. Stop. Stop. Stop. …": a model that was told to expect a word can say it without end.
    bool endsRepetition = false;
    bool hasEnded = false;

    static void look(whisper_context* model, whisper_state*, const whisper_token_data* tokens, int count,
                     float* scores, void* self) {
        static_cast<Chooser*>(self)->look(model, {tokens, size_t(count)}, scores);
    }

private:
    void look(whisper_context* model, std::span<const whisper_token_data> tokens, float* scores) {
        auto end = whisper_token_eot(model);
        std::vector<whisper_token> said;
        std::string text;
        for (const auto& token : tokens) {
            if (token.id >= end) continue;
            said.push_back(token.id);
            text += whisper_token_to_str(model, token.id);
        }
        if (!answers.empty()) favourAnswers(model, text, scores);
        if (!endsRepetition || !isRepetition(said)) return;
        hasEnded = true;
        std::fill_n(scores, whisper_n_vocab(model), -INFINITY);
        scores[end] = 0;
    }

    void favourAnswers(whisper_context* model, const std::string& said, float* scores) const {
        std::vector<std::string_view> rests;
        for (const auto& answer : answers) {
            if (answer.size() > said.size() && answer.starts_with(said))
                rests.push_back(std::string_view(answer).substr(said.size()));
        }
        // The model can hear the beginning of "Nobody." as "No" too.
        auto likeliest = whisper_token(std::max_element(scores, scores + whisper_token_eot(model)) - scores);
        std::string_view heard = whisper_token_to_str(model, likeliest);
        std::erase_if(rests, [&](std::string_view rest) {
            return heard.size() > rest.size() + 1 && heard.starts_with(rest.substr(0, rest.size() - 1));
        });
        if (rests.empty()) return;
        // Makes the expected answers ten times as likely.
        constexpr float asked = 2.3f;
        for (whisper_token token = 0; token < whisper_token_eot(model); ++token) {
            std::string_view part = whisper_token_to_str(model, token);
            auto begins = [&](std::string_view rest) { return rest.starts_with(part); };
            if (!part.empty() && std::ranges::any_of(rests, begins)) scores[token] += asked;
        }
    }

    static bool isRepetition(std::span<const whisper_token> said) {
        constexpr size_t times = 4;
        for (size_t length = 2; length * times <= said.size(); ++length) {
            auto last = said.last(length * times);
            if (std::ranges::equal(last.subspan(length), last.first(last.size() - length))) return true;
        }
        return false;
    }
};

class WhisperModel : public SpeechModel {
public:
    explicit WhisperModel(ModelPointer model) : m_model(std::move(model)) {}

    Heard transcribe(const Samples& samples, const Options& options, const std::stop_token& stop) override {
        auto language = options.language.toUtf8();
        auto prompt = options.prompt.isEmpty() ? QByteArray() : " " + options.prompt.trimmed().toUtf8();
        auto params = whisper_full_default_params(WHISPER_SAMPLING_GREEDY);
        params.print_progress = params.print_timestamps = false;
        params.suppress_blank = false;
        params.max_initial_ts = 0;
        params.language = language.isEmpty() ? "auto" : language.constData();
        Chooser chooser{.endsRepetition = !prompt.isEmpty()};
        for (const auto& answer : options.answers) chooser.answers.push_back((" " + answer).toStdString());
        params.logits_filter_callback = Chooser::look;
        params.logits_filter_callback_user_data = &chooser;
        if (!prompt.isEmpty()) {
            params.initial_prompt = prompt.constData();
            params.temperature_inc = 0;
        }
        if (options.isQuick) params.audio_ctx = viewOf(samples);
        // Models can repeat a word for half a minute's worth of text. Nobody speaks faster than this.
        params.max_tokens = 16 + 16 * int(samples.size() / samplesPerSecond);
        // Sound that fits into what the model sees at a time needs only one pass.
        constexpr int seenAtOnce = 29 * samplesPerSecond;
        params.single_segment = int(samples.size()) <= seenAtOnce;
        params.abort_callback = [](void* stop) {
            return static_cast<const std::stop_token*>(stop)->stop_requested();
        };
        params.abort_callback_user_data = const_cast<std::stop_token*>(&stop);
        if (whisper_full(m_model.get(), params, samples.data(), int(samples.size())) != 0)
            RuntimeLog::throwFailure("Transcription failed.", stop);
        throwIfStopped(stop);
        auto result = heard(params.max_tokens, chooser.hasEnded);
        if (!language.isEmpty() && prompt.isEmpty() && params.single_segment)
            judgeSound(result, params.n_threads);
        return result;
    }

private:
    // How much of its half a minute the model looks at, in fiftieths of a second. Takes steps of five seconds, and at
    // least ten: with less, the model invents words.
    int viewOf(const Samples& samples) const {
        constexpr int least = 512, step = 256;
        int needed = int(samples.size() / (samplesPerSecond / 50)) + step / 4;
        int view = std::max(least, (needed + step - 1) / step * step);
        return view < whisper_n_audio_ctx(m_model.get()) ? view : 0;
    }

    Heard heard(int mostTokens, bool hasRepetition) const {
        auto* model = m_model.get();
        Heard heard;
        int tokens = 0;
        int parts = whisper_full_n_segments(model);
        if (parts > 0) heard.language = whisper_lang_str(whisper_full_lang_id(model));
        for (int part = 0; part < parts; ++part) {
            heard.text += QString::fromUtf8(whisper_full_get_segment_text(model, part));
            tokens = std::max(tokens, whisper_full_n_tokens(model, part));
            heard.noSpeechProbability += whisper_full_get_segment_no_speech_prob(model, part) / float(parts);
            heard.averageLogProbability += averageLogProbability(part) / float(parts);
        }
        heard.text =
            hasRepetition || tokens > mostTokens ? withoutRepetition(heard.text) : heard.text.trimmed();
        return heard;
    }

    // Reads the language, and whether nobody speaks, off the scores before the first word. The model has looked at the
    // sound already, so this takes no longer than a word.
    void judgeSound(Heard& heard, int threads) {
        auto* model = m_model.get();
        auto start = whisper_token_sot(model);
        if (!whisper_is_multilingual(model) || whisper_decode(model, &start, 1, 0, threads) != 0) return;
        std::span scores(whisper_get_logits(model), size_t(whisper_n_vocab(model)));
        auto score = [&](int language) { return scores[size_t(whisper_token_lang(model, language))]; };
        int best = 0;
        for (int language = 1; language <= whisper_lang_max_id(); ++language) {
            if (score(language) > score(best)) best = language;
        }
        heard.soundsLike = whisper_lang_str(best);
        auto nobody = scores[size_t(whisper_token_nosp(model))];
        float all = 0;
        for (float one : scores) all += std::exp(one - nobody);
        heard.noSpeechProbability = 1 / all;
    }

    // Counts only words, not the marks between them.
    float averageLogProbability(int part) const {
        auto* model = m_model.get();
        float sum = 0;
        int words = 0;
        for (int i = 0; i < whisper_full_n_tokens(model, part); ++i) {
            auto token = whisper_full_get_token_data(model, part, i);
            if (token.id >= whisper_token_eot(model)) continue;
            sum += token.plog;
            ++words;
        }
        return words > 0 ? sum / float(words) : 0;
    }

    ModelPointer m_model;
};

} // namespace

std::unique_ptr<SpeechModel> WhisperRecogniser::load(const QString& weights, const std::stop_token& stop) {
    RuntimeLog::listen();
    loadBackends();
    ModelFile from{.file = QFile(weights), .stop = stop};
    if (!from.file.open(QFile::ReadOnly)) throw Error("speech", 0, "Could not open " + weights);
    if (!isWhole(from.file)) throw Error("speech", 0, "The speech model is damaged.");
    whisper_model_loader loader{
        .context = &from, .read = ModelFile::read, .eof = ModelFile::isAtEnd, .close = [](void*) {}};
    auto params = whisper_context_default_params();
    // The language model decides about the graphics processor, and needs it more.
    params.use_gpu = false;
    ModelPointer model(whisper_init_with_params(&loader, params));
    throwIfStopped(stop);
    if (!model) RuntimeLog::throwFailure("The speech model could not be loaded.", stop);
    return std::make_unique<WhisperModel>(std::move(model));
}

} // namespace orvane
