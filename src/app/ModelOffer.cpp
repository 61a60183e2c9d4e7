/*
 * Raises the download offers as island notices and runs the downloads that the person accepts. An
 * accepted offer clears its notice, opens a setup operation, fetches the two speech models and
 * then the language model, and offers again if the language model is still missing. While an
 * operation is active, no offer is raised and no second download begins.
 */
#include "app/ModelOffer.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

ModelOffer::ModelOffer(OrvaneCore& core, IslandModel& island)
    : m_core(core),
      m_island(island),
      m_wantedForPictures(core.models.pictureModelMissing.connect([this] {
          if (!m_core.models.state().isOperationActive)
              m_island.apply(IslandState::Raise{IslandState::Notice::pictureModel});
      })),
      m_chosen(core.models.observe([this](auto&) {
          // The person may have chosen another model, which is already on the disk.
          if (!m_isOffered || !m_core.hasModel()) return;
          // Reset first, so that later changes of the models leave the notice alone until show
          // offers again.
          m_isOffered = false;
          m_island.apply(IslandState::Clear{IslandState::Notice::languageModel});
      })) {}

void ModelOffer::show() {
    if (m_core.hasModel() || m_core.models.state().isOperationActive) return;
    // After a shortage of memory, the choice may now be a smaller model.
    m_core.models.refreshSelection();
    m_island.offerSpeechModels({});
    m_isOffered = true;
    m_island.apply(IslandState::Raise{IslandState::Notice::languageModel});
}

void ModelOffer::showForVoice() {
    if (!m_core.hasModel()) return show();
    if (m_core.models.state().isOperationActive) return;
    // The language model is already there, so with this flag set the next change of the models
    // would clear the notice at once.
    m_isOffered = false;
    m_island.offerSpeechModels(m_core.speech.missingGigabytes() + m_core.wakeSpeech.missingGigabytes());
    m_island.apply(IslandState::Raise{IslandState::Notice::languageModel});
}

// If a speech model cannot be fetched, the person can still type.
static Task<> fetch(SpeechEngine& engine, ModelStatus::Setup setup, double from, double to) {
    if (engine.isInstalled() || setup.stop().stop_requested()) co_return;
    // Maps the progress of one model onto its share of the whole. With the range 0.35 to 1, a
    // fraction of 0.5 is reported as 0.35 + 0.65 * 0.5 = 0.675.
    auto report = [setup, from, to](double fraction) { setup.speechProgress(from + (to - from) * fraction); };
    try {
        co_await engine.prepare(report, setup.stop());
    } catch (const Cancelled&) {
        // The person paused or cancelled the download.
    } catch (const Error& error) {
        OrvaneLog::voice.warning("[Speech] A model could not be fetched: " + error.description);
        setup.speechFailed(std::current_exception());
    }
}

Task<> ModelOffer::load() {
    auto& models = m_core.models;
    if (models.state().isOperationActive) co_return;
    // Checked after each wait, before members are used again, because this object's lifetime may
    // have ended meanwhile.
    auto life = m_life.stop();
    m_island.apply(IslandState::Clear{IslandState::Notice::languageModel});
    // Noted before the download, so that onReady runs only for a model that was missing at the
    // start.
    bool wasThere = m_core.hasModel();
    {
        // The block destroys setup before show runs, because show returns at once while an
        // operation is active.
        auto setup = models.beginSetupOperation(
            models.state().speechModelsReady ? L10n::Key::stDownloadingModel : L10n::Key::stDownloadingSpeech,
            m_core.speech.missingGigabytes() + m_core.wakeSpeech.missingGigabytes());
        co_await fetch(m_core.wakeSpeech, setup, 0, 0.35);
        throwIfStopped(life);
        co_await fetch(m_core.speech, setup, 0.35, 1);
        throwIfStopped(life);
        setup.speechFinished();
        setup.stage(L10n::Key::stDownloadingModel);
        // fetch swallows a cancellation, so the stop has to be checked here, or the large download
        // would still begin.
        if (!setup.stop().stop_requested()) co_await loadLanguageModel();
    }
    show();
    if (!wasThere && !m_island.modelFailure && m_core.hasModel() && onReady) onReady();
}

Task<> ModelOffer::loadForPictures() {
    auto& models = m_core.models;
    if (models.state().isOperationActive) co_return;
    m_island.apply(IslandState::Clear{IslandState::Notice::pictureModel});
    auto setup = models.beginSetupOperation(L10n::Key::stDownloadingModel);
    co_await loadLanguageModel();
}

Task<> ModelOffer::loadLanguageModel() {
    auto& models = m_core.models;
    auto life = m_life.stop();
    co_await m_core.provider.download();
    throwIfStopped(life);
    m_core.kernel->scheduleUnload();
    auto english = models.displayError(AppLanguage::en), vietnamese = models.displayError(AppLanguage::vi);
    // Drops the failure of an earlier attempt. load reads this field afterwards to decide whether
    // onReady may run.
    m_island.modelFailure = nullptr;
    if (!english || !vietnamese) co_return;
    // Keeps both texts, so that the message can still be given in the other language after a
    // switch.
    m_island.modelFailure = [en = *english, vi = *vietnamese](AppLanguage language) {
        return language == AppLanguage::vi ? vi : en;
    };
    // The offer itself tells of a failed download. Only a model that fails to load is told here.
    if (!m_core.hasModel()) co_return;
    auto failure = m_island.modelFailure(m_core.kernel->languageMode().language());
    m_island.apply(IslandState::Event{AgentEvent::Failed{failure}});
}

} // namespace orvane
