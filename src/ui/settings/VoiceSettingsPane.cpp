/*
 * Shows how Orvane speaks and listens, and passes the person's changes on to the settings and
 * services. form() gathers a State from them, and the static draw() builds four sections from that
 * State alone. The installed voices are the one thing the pane keeps itself: a task fetches them
 * and sends changed when they have arrived, so form() must also give a sensible result before
 * that.
 */
#include "ui/settings/VoiceSettingsPane.h"

#include "foundation/UserFacingError.h"
#include "ui/settings/KeyNames.h"

namespace orvane {

using Key = L10n::Key;

namespace {

using State = VoiceSettingsPane::State;

Form::Section speaking(const State& now, const Words& words) {
    // From the plainest to the best.
    constexpr Key qualities[] = {Key::stVoiceBasic, Key::stVoiceEnhanced, Key::stVoicePremium};
    Form::Choice voices{.chosen = now.voice};
    for (const auto& voice : now.voices) {
        // The value of compact is subtracted to get the index, so compact reads the first name.
        // The three names cover compact and the two values after it, so a further quality needs a
        // further name.
        auto quality = words(qualities[int(VoiceCatalog::quality(voice)) - int(VoiceQuality::compact)]);
        voices.options.push_back({voice.id, voice.name + " · " + quality});
    }
    auto voiceRow = words.row(Key::stVoiceFor, voices);
    // Set separately because this title takes the name of the language as an argument.
    voiceRow.title = words(Key::stVoiceFor, {displayName(words.language)});
    voiceRow.enabled = !now.voices.empty();
    // The footer tests hasNaturalVoice first. form() sets that to true while the voices are still
    // being looked for, so the empty list of that moment does not bring up the text about having
    // no voice.
    return {
        .header = words(Key::stSpeaking),
        .rows = {words.toggle(Key::stReadAnswers, now.readsAnswers),
                 words.row(Key::stSpeechRate, Form::Slider{.value = now.rate,
                                                           .from = 0.8,
                                                           .to = 1.25,
                                                           .step = 0.05,
                                                           .fromText = words(Key::stSlower),
                                                           .toText = words(Key::stFaster)}),
                 voiceRow, words.buttons({words.button(Key::stVoicePreview)})},
        .footer = now.hasNaturalVoice  ? ""
                  : now.voices.empty() ? words(Key::stVoiceNone)
                                       : words(Key::stVoiceCompact),
    };
}

Form::Section listening(const State& now, const Words& words) {
    auto microphone = words.toggle(Key::stMicOn, now.isMicOn);
    if (now.hearsNothing) microphone.statuses = {{words(Key::stMicMissing), Form::Tone::bad}};
    Form::Status key{now.talkKey, Form::Tone::good};
    if (now.talkKey.isEmpty()) key = {words(Key::stTalkKeyTaken), Form::Tone::attention};
    return {
        .header = words(Key::stListening),
        .rows = {microphone, words.toggle(Key::stPushToTalkOnly, now.onlyWhileHeld),
                 words.status(Key::stHoldKey, key)},
        .footer = words(Key::stListeningFooter) + " " + words(Key::stPushToTalkOnlyFooter),
    };
}

Form::Section processingSection(const State& now, const Words& words) {
    // The toggle gives way to a button once processing is marked as unsupported. That button's act
    // removes the mark, and since form() reads a missing mark as false, the next form has the
    // toggle again.
    if (now.cannotProcess) {
        return {
            .rows = {{.title = words(Key::stVoiceProcessing), .buttons = {words.button(Key::stTryAgain)}}},
            .footer = words(Key::stVoiceProcessingUnsupported)};
    }
    return {.rows = {words.toggle(Key::stVoiceProcessing, now.processesVoice)},
            .footer = words(Key::stVoiceProcessingFooter)};
}

Form::Section hearing(const State& now, const Words& words) {
    // The ids of the options are the model names of the speech engine, and act() stores the chosen
    // one unchanged.
    Form::Section section{
        .rows = {words.row(Key::stHearing,
                           Form::Choice{now.speechModel,
                                        {{SpeechEngine::forRequests[0], words(Key::stHearingFast)},
                                         {SpeechEngine::forRequests[1], words(Key::stHearingAccurate)}}})},
        .footer = words(Key::stHearingFooter),
    };
    // A running download comes before a missing model, so neither the download button nor an
    // earlier failure shows beside the progress bar.
    if (now.progress) {
        section.rows.push_back(
            {.title = words(Key::stDownloadingSpeech), .control = Form::Progress{*now.progress}});
    } else if (!now.isSpeechModelThere) {
        auto download = words.button(Key::stModelDownload);
        download.enabled = !now.isSealed;
        // While the air gap is sealed the button is off, and the detail gives that reason in place
        // of an earlier failure.
        section.rows.push_back({.title = words(Key::stModelState),
                                .detail = now.isSealed ? words(Key::errAirGapSealed) : now.speechFailure,
                                .statuses = {{words(Key::stSpeechNotDownloaded), Form::Tone::attention}},
                                .buttons = {download}});
    }
    return section;
}

} // namespace

Form VoiceSettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    return {.sections = {speaking(now, words), listening(now, words), processingSection(now, words),
                         hearing(now, words)}};
}

VoiceSettingsPane::VoiceSettingsPane(Services services) : m_services(std::move(services)) {
    follow(m_services.settings);
    follow(m_services.models);
    follow(m_services.airGap);
    follow(m_services.isMuted);
    follow(m_services.requests.isMicMuted);
    follow(m_services.requests.microphone());
    follow(m_services.requests.talkKey());
    // Starts the first search for voices. Within a constructor the call reaches this class's own
    // version, even if a subclass overrides it.
    personReturned();
}

// Searches again at each return, so voices installed in the meantime turn up.
void VoiceSettingsPane::personReturned() { spawn(loadVoices(life()), "Looking for voices"); }

Task<> VoiceSettingsPane::loadVoices(std::stop_token life) {
    auto installed = co_await m_services.output.voices();
    // The pane may have gone during the wait, so the token is checked before a member is touched.
    if (life.stop_requested()) co_return;
    m_installed = std::move(installed);
    // Tells a finished search that found nothing from one still running; only the first may lead
    // to a footer about missing voices.
    m_hasVoices = true;
    changed.send();
}

Form VoiceSettingsPane::form() const {
    auto& settings = m_services.settings;
    const auto& requests = m_services.requests;
    const auto& models = m_services.models.state();
    // Both muted flags are turned round here, and act() turns them back when it writes. Settings
    // never stored fall back to a rate of 1, listening without a held key, and processing switched
    // on, the same as the defaults of State.
    State now{
        .readsAnswers = !m_services.isMuted.get(),
        .rate = settings.number(SpokenReplies::rateSetting).value_or(1),
        .voices = VoiceCatalog::voices(m_installed, language()),
        .voice = {},
        .hasNaturalVoice = !m_hasVoices || VoiceCatalog::hasNaturalVoice(m_installed, language()),
        .isMicOn = !requests.isMicMuted.get(),
        .hearsNothing = requests.microphone().get() == AudioCaptureService::State::failed,
        .onlyWhileHeld = settings.boolean(SpokenRequests::pushToTalkOnlySetting).value_or(false),
        .talkKey = KeyNames::of(requests.talkKey().get()),
        .processesVoice = settings.boolean(AudioCaptureService::processingSetting).value_or(true),
        .cannotProcess = settings.boolean(AudioCaptureService::unsupportedSetting).value_or(false),
        .speechModel = SpeechEngine::chosenModel(settings),
        .isSpeechModelThere = m_services.speech.isInstalled(),
        .speechFailure = {},
        .progress = {},
        .isSealed = m_services.airGap.isSealed(),
    };
    if (models.speechError)
        now.speechFailure = UserFacingError::localizedMessage(*models.speechError, language());
    // If no voice is found, the chosen id stays empty and matches no option.
    if (auto best = VoiceCatalog::best(m_installed, language(), settings)) now.voice = best->id;
    // hearing() takes the mere presence of a value as a running download, so a leftover figure
    // must not be copied once the download has ended.
    if (models.speechDownloading) now.progress = models.speechProgress;
    return draw(now, language());
}

void VoiceSettingsPane::act(const Act& act) {
    auto& settings = m_services.settings;
    switch (act.key) {
    case Key::stReadAnswers:
        return m_services.isMuted.set(!act.on());
    case Key::stSpeechRate:
        return settings.set(SpokenReplies::rateSetting, act.number());
    case Key::stVoiceFor:
        // The settings key is derived from the current language, so the choice is stored for that
        // language.
        return settings.set(VoiceCatalog::key(language()), act.text());
    case Key::stVoicePreview:
        return m_services.replies.preview(language());
    case Key::stMicOn:
        return m_services.requests.setMicMuted(!act.on());
    case Key::stPushToTalkOnly:
        return settings.set(SpokenRequests::pushToTalkOnlySetting, act.on());
    case Key::stVoiceProcessing:
        return settings.set(AudioCaptureService::processingSetting, act.on());
    case Key::stTryAgain:
        return settings.remove(AudioCaptureService::unsupportedSetting);
    case Key::stHearing:
        // form() reads the chosen model from the settings but asks the engine whether it is
        // installed, so both must change together. The status is refreshed last, after the engine
        // has switched.
        settings.set(SpeechEngine::modelSetting, act.text());
        // The previous model works until the new one is downloaded.
        m_services.speech.switchModel(act.text());
        return m_services.models.refreshSpeechStatus();
    case Key::stModelDownload:
        return m_services.onLoadModels();
    default:
        return;
    }
}

} // namespace orvane
