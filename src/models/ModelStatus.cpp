/*
 * Keeps one state of the models for display, fed by events from set-up, downloads and loading.
 * beginSetupOperation hands out a Setup whose run may change the state only while `m_setup` points
 * to it, so reports from a stopped or replaced run are dropped. A text model goes from
 * loadingStarted through report to loaded or failed, and measure turns the parts into one progress
 * with speed and time left. Pausing and cancelling change the state first and then wait in
 * allStopped until downloads and runs have ended.
 */
#include "models/ModelStatus.h"

#include <algorithm>
#include <numeric>

namespace orvane {

using Kind = ModelStatus::Phase::Kind;

// One run of the set-up.

struct ModelStatus::Setup::Run {
    // Counts itself in here and out again through ended, so allStopped knows how many runs are
    // left. The pointer is weak, as a run may outlive the status.
    explicit Run(std::shared_ptr<ModelStatus*> status) : status(status) { ++(*status)->m_setupsRunning; }
    ~Run() {
        if (auto alive = status.lock()) (*alive)->ended(this);
    }
    // The status, as long as this run is the one that counts.
    ModelStatus* current() const {
        auto alive = status.lock();
        return alive && (*alive)->m_setup == this ? *alive : nullptr;
    }

    std::weak_ptr<ModelStatus*> status;
    std::stop_source stop;
};

// Triggered by stopSetup, so also when a newer set-up replaces this one.
std::stop_token ModelStatus::Setup::stop() const { return m_run->stop.get_token(); }

void ModelStatus::Setup::stage(L10n::Key key) const {
    if (auto* status = m_run->current()) {
        status->m_state.update([&](State& state) {
            state.activeStageKey = key;
            state.lastErrorCategory.reset();
        });
    }
}

void ModelStatus::Setup::speechProgress(double value) const {
    if (auto* status = m_run->current()) {
        status->m_state.update([&](State& state) {
            state.speechDownloading = true;
            // Clamped to 0 to 1; a value that is not a number also becomes 0. Speech reports a
            // share but no bytes, hence the 0 below. The time left needs only the share.
            state.speechProgress = value > 0 ? std::min(value, 1.0) : 0;
            status->measure(state, Part::speech, state.speechProgress, 0);
        });
    }
}

void ModelStatus::Setup::speechFinished() const {
    if (auto* status = m_run->current()) {
        status->m_state.update([&](State& state) {
            state.speechDownloading = false;
            state.speechProgress = 1;
        });
        status->refreshSpeechStatus();
    }
}

void ModelStatus::Setup::speechFailed(const std::exception_ptr& error) const {
    // Kept apart from the phase, so a failure of speech does not show the text model as failed.
    if (auto* status = m_run->current())
        status->m_state.update([&](State& state) { state.speechError = UserFacingError::classify(error); });
}

ModelStatus::Setup ModelStatus::beginSetupOperation(L10n::Key stage, double speechGigabytes) {
    stopSetup();
    const auto& model = state().modelId;
    auto eyes = ModelCatalogue::separateVision();
    // The separate model for pictures counts only if the text model cannot see, the computer has
    // room for it and it is not on the disk yet.
    bool needsEyes = !ModelCatalogue::handlesVision(model)
                     && !ModelCatalogue::usesOCROnlyVision(m_catalogue.physicalGiB(), model)
                     && !m_downloader.isCached(eyes.id);
    // The shares of the total progress, in the order speech, pictures, text. What is already on
    // the disk weighs 0.
    m_gigabytes = {speechGigabytes, needsEyes ? eyes.gigabytes : 0,
                   m_downloader.isCached(model) ? 0 : state().gigabytes};
    auto run = std::make_shared<Setup::Run>(m_self);
    // Only marks the current run and does not own it. The run lives as long as copies of the
    // returned Setup do, and the last one to go calls ended.
    m_setup = run.get();
    m_state.update([&](State& state) {
        state.isOperationActive = true;
        state.isDownloadPaused = false;
        state.activeStageKey = stage;
        state.lastErrorCategory.reset();
        state.speechError.reset();
    });
    return Setup(std::move(run));
}

void ModelStatus::ended(const Setup::Run* run) {
    --m_setupsRunning;
    // A run that was stopped or replaced must not reset the state, which may already belong to its
    // successor. It only lowers the count and sends the signal.
    if (m_setup == run) {
        m_setup = nullptr;
        m_state.update(noSetup);
        refreshSpeechStatus();
        // A failure stays visible until the next attempt.
        if (state().phase.kind != Kind::failed) refreshFromDisk();
    }
    m_setupEnded.send();
}

void ModelStatus::stopSetup() {
    // `m_setup` is cleared before the stop request, because stop callbacks run inside request_stop
    // and must already find the run out of date.
    if (auto* run = std::exchange(m_setup, nullptr)) run->stop.request_stop();
}

// The status

ModelStatus::ModelStatus(ModelCatalogue& catalogue, GatedHubDownloader& downloader, ModelStorage& storage,
                         Clock& clock, std::function<bool()> speechModelsInstalled)
    : m_catalogue(catalogue),
      m_downloader(downloader),
      m_storage(storage),
      m_clock(clock),
      m_speechModelsInstalled(std::move(speechModelsInstalled)),
      m_self(std::make_shared<ModelStatus*>(this)) {
    refreshSelection();
    refreshSpeechStatus();
}

ModelStatus::Phase ModelStatus::phaseOnDisk(const QString& model) const {
    return {m_downloader.isCached(model) ? Kind::downloaded : Kind::notDownloaded};
}

void ModelStatus::refreshSelection() {
    auto model = m_catalogue.defaultText();
    if (model.id == state().modelId) return;
    // A copy, because the update below overwrites the id and phase that the last line needs.
    auto before = state();
    m_samples.clear();
    m_state.update([&](State& state) {
        state.modelId = model.id;
        state.gigabytes = model.gigabytes;
        state.triedFile = m_downloader.manifest().triedFile(model.id);
        state.phase = phaseOnDisk(model.id);
        state.progress.reset();
        state.secondsLeft.reset();
    });
    // The person chose another model. What has arrived stays, in case they change their mind.
    if (before.phase.kind == Kind::downloading) m_downloader.stopDownload(before.modelId);
}

void ModelStatus::refreshFromDisk() {
    auto kind = state().phase.kind;
    // These phases describe work in memory or under way, which the disk cannot tell. A failed
    // phase is replaced, which is why ended asks before it calls this.
    if (kind == Kind::downloading || kind == Kind::loading || kind == Kind::ready) return;
    m_state.update([&](State& state) { state.phase = phaseOnDisk(state.modelId); });
}

void ModelStatus::refreshSpeechStatus() {
    m_state.update([&](State& state) { state.speechModelsReady = m_speechModelsInstalled(); });
}

void ModelStatus::loadingStarted() {
    // Comes first, so that the phase below is worked out for the model that is really chosen now.
    refreshSelection();
    m_state.update([&](State& state) {
        state.lastErrorCategory.reset();
        state.isDownloadPaused = false;
        if (state.phase.kind == Kind::ready) return;
        state.phase = {m_downloader.isCached(state.modelId) ? Kind::loading : Kind::downloading};
    });
}

void ModelStatus::report(const DownloadProgress& progress, Part part) {
    // This report is late: the model is already in use.
    if (state().isDownloadPaused || state().phase.kind == Kind::ready) return;
    m_state.update([&](State& state) {
        state.lastErrorCategory.reset();
        bool isComplete = progress.total && progress.received >= *progress.total;
        // Only the text model is loaded next. When another part is complete, the phase stays at
        // downloading, as more parts may follow.
        if (isComplete && part == Part::language) {
            state.phase = {Kind::loading};
            return;
        }
        // Without a known total the fraction is 0, and the bar waits at the start of this part.
        double fraction = progress.total ? double(progress.received) / double(*progress.total) : 0;
        state.phase = {Kind::downloading, fraction, progress.received, progress.total};
        measure(state, part, fraction, progress.received);
    });
}

// The speed is the average of the last five seconds, once there is half a second to measure.
void ModelStatus::measure(State& state, Part part, double fraction, qint64 received) {
    auto all = m_gigabytes;
    // This part was thought to be on the disk, but is fetched all the same.
    if (all[size_t(part)] <= 0) all = {0, 0, 0}, all[size_t(part)] = 1;
    // With sizes {1, 0, 3} and the third part half done, `before` is 1 and `whole` is 4, so the
    // progress is (1 + 3 * 0.5) / 4 = 0.625.
    double before = std::accumulate(all.begin(), all.begin() + int(part), 0.0);
    double whole = std::accumulate(all.begin(), all.end(), 0.0);
    state.progress = (before + all[size_t(part)] * fraction) / whole;

    // Each part counts its bytes from 0.
    if (std::exchange(m_part, part) != part) m_samples.clear();
    auto now = m_clock.steady();
    // Added before old samples are dropped. The newest has an age of 0, so the list never runs
    // empty and front() is valid.
    m_samples.push_back({now, *state.progress, received});
    while (now - m_samples.front().time > 5s) m_samples.pop_front();
    const auto& first = m_samples.front();
    auto span = now - first.time;
    if (span <= 500ms) return;
    // If the progress rose from 0.5 to 0.6 in 4 seconds, the remaining 0.4 takes 0.4 * 4 / 0.1 =
    // 16 seconds. Without any gain there is no estimate, which also avoids a division by zero.
    double gained = *state.progress - first.progress;
    state.bytesPerSecond = double(received - first.received) / seconds(span);
    state.secondsLeft =
        gained > 0 ? std::optional((1 - *state.progress) * seconds(span) / gained) : std::nullopt;
}

// Ends a transfer: the figures go, and so does an earlier error unless a new one is passed.
void ModelStatus::settle(Phase phase, std::optional<UserFacingError::Category> error) {
    m_samples.clear();
    m_state.update([&](State& state) {
        state.phase = std::move(phase);
        state.lastErrorCategory = error;
        state.bytesPerSecond.reset();
        state.progress.reset();
        state.secondsLeft.reset();
    });
}

void ModelStatus::loaded() { settle({Kind::ready}); }
void ModelStatus::unloaded() { settle(phaseOnDisk(state().modelId)); }

void ModelStatus::failed(const std::exception_ptr& error) {
    auto category = UserFacingError::classify(error);
    // A cancelled load during a pause changes nothing, so the progress stays on show until the
    // download resumes.
    if (category != UserFacingError::Category::cancelled) {
        settle({.kind = Kind::failed, .message = describe(error)}, category);
    } else if (!state().isDownloadPaused) {
        // A load that somebody stopped is no failure.
        settle(phaseOnDisk(state().modelId));
    }
}

std::optional<QString> ModelStatus::displayError(AppLanguage language) const {
    if (state().phase.kind != Kind::failed) return {};
    // The category can be missing although the phase is still failed, as a new set-up or stage
    // clears it. The stored message is used then.
    auto category = state().lastErrorCategory.value_or(UserFacingError::Category::generic);
    if (category == UserFacingError::Category::generic) {
        return UserFacingError::message(state().phase.message, language);
    }
    return UserFacingError::localizedMessage(category, language);
}

// The pause is noted before waiting, so that late reports and the cancellation itself leave the
// phase and progress alone.
Task<> ModelStatus::pauseActiveDownload() {
    stopSetup();
    m_state.update([](State& state) {
        noSetup(state);
        state.isDownloadPaused = true;
        state.bytesPerSecond.reset();
    });
    co_await allStopped();
}

void ModelStatus::resumeActiveDownload() {
    // Only lifts the block on reports; it starts no download itself.
    m_state.update([](State& state) { state.isDownloadPaused = false; });
}

Task<> ModelStatus::cancelActiveDownload() {
    stopSetup();
    m_samples.clear();
    m_state.update([](State& state) {
        noSetup(state);
        state.isDownloadPaused = false;
        state.speechProgress = 0;
        state.bytesPerSecond.reset();
        state.progress.reset();
        // Needed because refreshFromDisk leaves these two phases as they are.
        if (state.phase.kind == Kind::downloading || state.phase.kind == Kind::loading) state.phase = {};
    });
    refreshFromDisk();
    refreshSpeechStatus();
    // Nothing may still be writing to the partial files when they are removed. The check below
    // comes after the wait, since a new download can begin during it.
    co_await allStopped();
    // A download that began meanwhile resumes from these files.
    if (m_setup || m_downloader.isDownloading()) co_return;
    co_await m_disk.run([&storage = m_storage] { storage.removeIncompleteDownloads(); });
}

Task<> ModelStatus::remove(QString model) {
    // The status may be destroyed while the disk works. The removal therefore holds the storage
    // and not `this`, and the members are touched again only after the check.
    std::weak_ptr<ModelStatus*> self = m_self;
    auto removal = [&storage = m_storage, model] { storage.remove(model); };
    co_await m_disk.run(removal);
    if (self.expired()) co_return;
    refreshFromDisk();
    refreshSpeechStatus();
}

Task<> ModelStatus::allStopped() {
    co_await m_downloader.stopDownloads();
    // The count is checked again after each signal, as several runs may still be ending. A run
    // counts until the last copy of its Setup is gone, so whoever waits here must not hold one.
    while (m_setupsRunning) {
        Completion<> ended;
        auto subscription = m_setupEnded.connect([ended] { ended.finish(); });
        co_await ended;
    }
}

} // namespace orvane
