// How Orvane speaks and listens.
#pragma once

#include "models/ModelStatus.h"
#include "shell/SpokenRequests.h"
#include "ui/settings/Pane.h"
#include "voice/VoiceCatalog.h"

namespace orvane {

class VoiceSettingsPane : public Pane {
public:
    struct State {
        bool readsAnswers = true;
        double rate = 1;
        // For the current language, best first.
        std::vector<VoiceCatalog::Voice> voices;
        QString voice;
        bool hasNaturalVoice = true;

        bool isMicOn = true;
        bool hearsNothing = false;
        bool onlyWhileHeld = false;
        // The key's name for people; empty if every key is taken.
        QString talkKey;
        bool processesVoice = true;
        bool cannotProcess = false;

        QString speechModel;
        bool isSpeechModelThere = true;
        // Why the speech model could not be fetched.
        QString speechFailure;
        // Set while the speech model is being fetched.
        std::optional<double> progress;
        bool isSealed = false;
    };
    static Form draw(const State& now, AppLanguage language);

    struct Services {
        Settings& settings;
        const LanguageMode& language;
        const AirGap& airGap;
        ModelStatus& models;
        SpeechEngine& speech;
        SpeechOutput& output;
        Observable<bool>& isMuted;
        SpokenReplies& replies;
        SpokenRequests& requests;
        // Fetches the missing models and loads them.
        std::function<void()> onLoadModels;
    };
    explicit VoiceSettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;
    void personReturned() override;

private:
    Task<> loadVoices(std::stop_token life);
    AppLanguage language() const { return m_services.language.language(); }

    const Services m_services;
    std::vector<VoiceCatalog::Voice> m_installed;
    bool m_hasVoices = false;
};

} // namespace orvane
