// What the speech engine asks of a runtime for speech models. Everything here blocks and belongs to the engine's worker.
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
        // Words that are likely to come. They come at once or not at all: nothing else is tried for long.
        QString prompt;
        // Looks at the sound alone, not at the silence up to half a minute: it takes a third of the time, and is less sure.
        bool isQuick = false;
        // Whole answers that are likely: "Yes." Where the sound leaves it open, it was one of them.
        QStringList answers;
    };
    struct Heard {
        QString text;
        // The code of the language that was heard.
        QString language;
        // The code of the language that it sounds most like, also when another one was asked for; empty when unknown.
        QString soundsLike;
        // Of all parts together: how likely it is that nobody spoke, and how sure the model is of its words.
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
