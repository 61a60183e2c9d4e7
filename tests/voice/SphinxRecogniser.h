// A real ear for tests: pocketsphinx with its English model, which comes as a package. It is no match for a speech model,
// but it hears what was said.
#pragma once

#include "inference/SpeechRecogniser.h"

#include <pocketsphinx.h>
#include <sphinxbase/err.h>

#include <mutex>

namespace orvane {

class SphinxRecogniser : public SpeechRecogniser {
public:
    // With sentences it expects one of them. Without, it only listens for the name: its small model for that alone, a little
    // too eagerly, the other one for a call.
    explicit SphinxRecogniser(std::vector<QString> sentences = {}) : m_sentences(std::move(sentences)) {
        err_set_logfp(nullptr);
    }

    std::unique_ptr<SpeechModel> load(const QString& weights, const std::stop_token&) override {
        return std::make_unique<Model>(m_sentences, weights.endsWith("tiny.bin"));
    }

private:
    class Model : public SpeechModel {
    public:
        Model(const std::vector<QString>& sentences, bool isSmall) {
            const std::string folder = "/usr/share/pocketsphinx/model/en-us";
            m_config = cmd_ln_init(nullptr, ps_args(), true, "-hmm", (folder + "/en-us").c_str(), "-dict",
                                   (folder + "/cmudict-en-us.dict").c_str(), "-remove_noise", "no",
                                   // With its usual, narrow search it loses a sentence now and then.
                                   "-remove_silence", "no", "-beam", "1e-100", "-pbeam", "1e-100", "-wbeam",
                                   "1e-80", "-kws_threshold", isSmall ? "1e-40" : "1e-20", nullptr);
            m_decoder = ps_init(m_config);
            ps_add_word(m_decoder, "orvane", "AO R V EY N", true);
            ps_add_word(m_decoder, "oi", "OY", true);
            if (sentences.empty()) {
                ps_set_keyphrase(m_decoder, "sentences", isSmall ? "orvane" : "hey orvane");
            } else {
                auto grammar = "#JSGF V1.0;\ngrammar g;\npublic <s> = "
                               + QStringList(sentences.begin(), sentences.end()).join(" | ") + ";\n";
                ps_set_jsgf_string(m_decoder, "sentences", grammar.toUtf8());
            }
            ps_set_search(m_decoder, "sentences");
        }
        ~Model() override {
            ps_free(m_decoder);
            cmd_ln_free_r(m_config);
        }

        Heard transcribe(const Samples& samples, const Options&, const std::stop_token& stop) override {
            throwIfStopped(stop);
            std::vector<int16_t> sound;
            for (float sample : samples) sound.push_back(int16_t(std::clamp(sample, -1.0f, 1.0f) * 32'767));
            ps_start_utt(m_decoder);
            ps_process_raw(m_decoder, sound.data(), sound.size(), false, true);
            ps_end_utt(m_decoder);
            const char* text = ps_get_hyp(m_decoder, nullptr);
            return {.text = QString::fromUtf8(text), .language = text ? "en" : ""};
        }

    private:
        cmd_ln_t* m_config;
        ps_decoder_t* m_decoder;
    };

    const std::vector<QString> m_sentences;
};

} // namespace orvane
