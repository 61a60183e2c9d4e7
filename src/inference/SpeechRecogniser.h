// The interface of a runtime for speech models. Everything here blocks and runs on the speech engine's worker.
//
//     auto model = recogniser.load(files.weights, stop);
//     auto heard = model->transcribe(samples, {.language = "vi"}, stop);
#pragma once

#include "platform/Microphone.h"

#include <memory>

namespace orvane {

class SpeechModel {
public:
    struct Options {
        // "en"; empty: the model finds out.
        QString language;
        // Likely words. With these, the model tries only once: unclear speech does not take longer.
        QString prompt;
        // Skips the silence that fills the sound up to half a minute: takes a third of the time and is less sure.
        bool isQuick = false;
        // Likely whole answers, such as "Yes." An unclear sound is taken for one of them.
        QStringList answers;
    };
    struct Heard {
        QString text;
        // The code of the language that was heard.
        QString language;
        // The code of the language that it sounds most like, also when another one was asked for; empty when unknown.
        QString soundsLike;
        // For all parts together: how likely it is that nobody spoke, and how sure the model is of its words.
        float noSpeechProbability = 0;
        float averageLogProbability = 0;
        bool operator==(const Heard&) const = default;
    };

    virtual ~SpeechModel() = default;
    // A stop ends it in the middle with Cancelled.
    virtual Heard transcribe(const Samples& samples, const Options& options, const std::stop_token& stop) = 0;
};

class SpeechRecogniser {
public:
    virtual ~SpeechRecogniser() = default;
    // An Error when the file is no model that it can run.
    virtual std::unique_ptr<SpeechModel> load(const QString& weights, const std::stop_token& stop) = 0;
};

} // namespace orvane
