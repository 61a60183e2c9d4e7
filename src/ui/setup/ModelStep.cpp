/*
 * Shows the state of the language model and the speech models during the setup, with one row for
 * the next step. form() gathers a State from the core, draw() builds the list of models and adds
 * the action row if there is something to do, and act() leaves the work to ModelStateRow.
 * Meanwhile a task keeps measuring the free disk space and sends changed after each measurement,
 * so the download button follows the room there is.
 */
#include "ui/setup/ModelStep.h"

#include "base/Text.h"
#include "foundation/Figures.h"
#include "ui/island/IslandController.h"
#include "ui/settings/ModelStateRow.h"

namespace orvane {

using Key = L10n::Key;
using Tone = Form::Tone;
using Kind = ModelStatus::Phase::Kind;

namespace {

using State = ModelStep::State;

// 1,073,741,824 bytes, held as a double so that dividing a byte count keeps the fraction.
constexpr double gibibyte = 1 << 30;
// The gigabytes that must stay free on the disk.
constexpr double spare = 2;

bool isBusy(const State& now) { return now.models.isOperationActive || now.models.isDownloading(); }

Form::Status languageModelStatus(const State& now, const Words& words) {
    switch (now.models.phase.kind) {
    case Kind::downloading:
        return {words(Key::stDownloadingNow), Tone::attention};
    case Kind::ready:
        return {words(Key::stModelReady), Tone::good};
    case Kind::downloaded:
        return {words(Key::stModelDownloaded), Tone::good};
    case Kind::loading:
        return {words(Key::stModelLoading), Tone::attention};
    case Kind::failed:
        // The model is on the disk but failed to load.
        if (now.missingGigabytes <= 0) return {words(Key::stModelDownloaded), Tone::attention};
        return {words(Key::stModelNotDownloaded), Tone::bad};
    default:
        return {words(Key::stModelNotDownloaded), Tone::attention};
    }
}

Form::Status speechStatus(const ModelStatus::State& models, const Words& words) {
    if (models.speechDownloading) return {words(Key::stDownloadingNow), Tone::attention};
    return models.speechModelsReady ? Form::Status{words(Key::stSpeechReady), Tone::good}
                                    : Form::Status{words(Key::stSpeechNotDownloaded), Tone::attention};
}

Form::Section models(const State& now, const Words& words) {
    const auto& models = now.models;
    Form::Row language{
        .icon = "cpu.fill", .title = models.name(), .statuses = {languageModelStatus(now, words)}};
    // The size and the memory are shown only without a tried file; missingGigabytes() leaves the
    // language model out under the opposite condition.
    if (models.triedFile.isEmpty()) {
        language.detail = Figures::gigabytes(models.gigabytes, words.language) + " · "
                          + words(Key::suModelForMac, {Figures::number(now.physicalGiB, 0, words.language)});
    }
    bool isLight = ModelCatalogue::hardwareTier(now.physicalGiB) == ModelCatalogue::HardwareTier::light;
    if (isLight) language.badge = words(Key::stLightModeBadge);
    Form::Section section{.rows = {language}};
    section.rows.push_back({.icon = "waveform",
                            .title = words(Key::suSpeechModelsTitle),
                            .statuses = {speechStatus(models, words)}});
    // One progress bar for all downloads.
    if (models.isDownloading())
        section.rows.push_back({.detail = IslandController::progress(models, words.language)->detail,
                                .control = Form::Progress{models.fraction()}});
    if (isLight) section.footer = words(Key::suModelLightModeNotice);
    return section;
}

// The row with the next step; nothing if all models are there.
std::optional<Form::Row> action(const State& now, const Words& words) {
    const auto& models = now.models;
    // Running work is handled first, so nobody is offered a new download during one. The button
    // has its own text but keeps the key stDownloadCancel, because acts are told apart by key.
    if (isBusy(now)) {
        Form::Row row{.title = words(Key::suDownloadingBanner),
                      .buttons = {{.key = Key::stDownloadCancel, .text = words(Key::suCancelDownload)}}};
        // Paused is tested before downloading, so a paused download offers Resume even if
        // isDownloading() still holds. Work that is neither, such as loading, leaves only the
        // cancel button.
        if (models.isDownloadPaused) {
            row.title = words(Key::stDownloadPaused, {ModelStateRow::percentage(models.fraction())});
            row.buttons.insert(row.buttons.begin(), words.button(Key::stDownloadResume));
            row.buttons.front().prominent = true;
        } else if (models.isDownloading()) {
            row.buttons.insert(row.buttons.begin(), words.button(Key::stDownloadPause));
        }
        return row;
    }
    // A language model that is downloaded, loading or ready needs no action. If the speech models
    // are ready too, the result is empty and draw() leaves the section out.
    bool isNeeded = !models.speechModelsReady || models.phase.kind == Kind::notDownloaded
                    || models.phase.kind == Kind::failed;
    if (!isNeeded) return {};

    // Everything is on the disk, so the model has failed to load.
    if (now.missingGigabytes <= 0) return ModelStateRow{models, now.failure}.draw(words, true);

    // With 5.5 gigabytes missing, room is 7.5. If 7 are free, the button is off and the message
    // asks for 8, because it rounds up.
    double room = now.missingGigabytes + spare;
    // Before the first measurement freeSpace is empty, which does not count as low, so the button
    // need not wait for the disk.
    bool isLowOnSpace = now.freeSpace && *now.freeSpace / gibibyte < room;
    Form::Row row{.title =
                      words(Key::suDownloadSize, {Figures::number(now.missingGigabytes, 1, words.language)}),
                  .buttons = {{.key = Key::stModelDownload,
                               .text = words(Key::suDownloadAll),
                               .prominent = true,
                               .enabled = !isLowOnSpace && now.network != NetworkState::sealed}}};
    if (!now.failure.isEmpty())
        row.statuses = {{words(Key::stModelFailed, {Text::first(now.failure, 110)}), Tone::bad}};
    // Only one reason is shown, and lack of space comes first. Being offline merely adds a text
    // and leaves the button on, while a sealed network or too little space turns it off.
    if (isLowOnSpace) {
        row.detail = words(Key::stNotEnoughSpace, {Figures::number(std::ceil(room), 0, words.language)});
    } else if (now.network == NetworkState::sealed) {
        row.detail = words(Key::errAirGapSealed);
    } else if (now.network == NetworkState::offline) {
        row.detail = words(Key::stSealedOffOffline);
    }
    return row;
}

} // namespace

Form ModelStep::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form form{.sections = {models(now, words)}};
    if (auto row = action(now, words)) form.sections.push_back({.rows = {*row}});
    return form;
}

ModelStep::ModelStep(OrvaneCore& core, std::function<void()> load) : m_core(core), m_load(std::move(load)) {
    follow(core.models);
    follow(core.kernel->airGap());
    core.models.refreshFromDisk();
    core.models.refreshSpeechStatus();
    spawn(measure(life()), "Measuring the free space");
}

// Measures repeatedly, because the person may be making room.
Task<> ModelStep::measure(std::stop_token life) {
    // The lambda carries its own copy of the storage, so it needs no pointer to this step while
    // the worker runs it.
    auto look = [storage = m_core.storage] { return storage.freeSpace(); };
    auto& clock = m_core.clock;
    Worker disk("free space");
    while (!life.stop_requested()) {
        auto freeSpace = co_await disk.run(look);
        // The step may have gone during the measurement, so the token is checked before
        // m_freeSpace is written. The sleep takes the same token, and the loop tests it again
        // afterwards.
        if (life.stop_requested()) co_return;
        m_freeSpace = freeSpace;
        changed.send();
        co_await clock.sleep(2s, life);
    }
}

double ModelStep::missingGigabytes() const {
    const auto& models = m_core.models.state();
    double missing = m_core.speech.missingGigabytes() + m_core.wakeSpeech.missingGigabytes();
    // What an interrupted download has already fetched is subtracted: a model of 8 with 3 begun
    // adds 5. The lower bound of 0 matters if more was fetched than the stated size, since a
    // negative rest would hide part of the missing speech models.
    if (models.triedFile.isEmpty() && !m_core.downloader.isCached(models.modelId))
        missing +=
            std::max(models.gigabytes - double(m_core.downloader.begunBytes(models.modelId)) / gibibyte, 0.0);
    return missing;
}

Form ModelStep::form() const {
    auto language = m_core.kernel->languageMode().language();
    const auto& models = m_core.models.state();
    State now{.models = models,
              .failure = m_core.models.displayError(language).value_or(""),
              .physicalGiB = m_core.catalogue.physicalGiB(),
              .missingGigabytes = missingGigabytes(),
              .freeSpace = m_freeSpace,
              .network = m_core.kernel->airGap().networkState()};
    // The row has space for one failure, so that of the speech models shows only if the language
    // model has none.
    if (now.failure.isEmpty() && models.speechError)
        now.failure = UserFacingError::localizedMessage(*models.speechError, language);
    return draw(now, language);
}

void ModelStep::act(const Act& act) { ModelStateRow::act(act, m_core.models, m_load); }

} // namespace orvane
