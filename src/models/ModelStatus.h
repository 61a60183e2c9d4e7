// The state of the models as the windows show it: on the disk, downloading, loading, ready or failed, and the time
// left. The provider and the set-up report to it. Main thread.
//
//     status.observe([](const ModelStatus::State& state) { show(state.phase); });
#pragma once

#include "base/Observable.h"
#include "foundation/L10n.h"
#include "foundation/UserFacingError.h"
#include "models/GatedHubDownloader.h"
#include "models/ModelCatalogue.h"
#include "models/ModelStorage.h"

namespace orvane {

class ModelStatus {
public:
    struct Phase {
        enum class Kind { unknown, notDownloaded, downloaded, downloading, loading, ready, failed };
        Kind kind = Kind::unknown;
        // For a download: from 0 to 1, and in bytes where they are known.
        double fraction = 0;
        std::optional<qint64> received;
        std::optional<qint64> total;
        // For a failure; see `displayError`.
        QString message;
        bool operator==(const Phase&) const = default;
    };
    struct State {
        Phase phase;
        std::optional<double> bytesPerSecond;
        // For everything that is being fetched, one file after the other: from 0 to 1, and the time left.
        std::optional<double> progress, secondsLeft;
        QString modelId;
        double gigabytes = 0;
        // A file that runs in the model's place, as a trial; usually empty.
        QString triedFile;
        std::optional<UserFacingError::Category> lastErrorCategory;
        bool isDownloadPaused = false;
        // Speech models and the text model are being fetched.
        bool isOperationActive = false;
        bool speechDownloading = false;
        double speechProgress = 0;
        std::optional<L10n::Key> activeStageKey;
        bool speechModelsReady = false;
        // Why the speech models could not be fetched.
        std::optional<UserFacingError::Category> speechError;

        bool isDownloading() const {
            return speechDownloading || phase.kind == Phase::Kind::downloading
                   || (isDownloadPaused && progress);
        }
        // The name that people know.
        QString name() const { return triedFile.isEmpty() ? ModelCatalogue::name(modelId) : triedFile; }
        double fraction() const { return progress.value_or(phase.fraction); }
        bool operator==(const State&) const = default;
    };
    // One run of the set-up, held by the coroutine that does the work. It ends with its last copy. Its reports are
    // ignored once another run has begun or the person has stopped this one.
    class Setup {
    public:
        // Requested when the person pauses or cancels.
        std::stop_token stop() const;
        void stage(L10n::Key key) const;
        void speechProgress(double value) const;
        void speechFinished() const;
        void speechFailed(const std::exception_ptr& error) const;

    private:
        friend class ModelStatus;
        struct Run;
        explicit Setup(std::shared_ptr<Run> run) : m_run(std::move(run)) {}
        std::shared_ptr<Run> m_run;
    };

    // `speechModelsInstalled` looks at the disk.
    ModelStatus(ModelCatalogue& catalogue, GatedHubDownloader& downloader, ModelStorage& storage,
                Clock& clock, std::function<bool()> speechModelsInstalled);

    const State& state() const { return m_state.get(); }
    Subscription observe(std::function<void(const State&)> observer) const {
        return m_state.observe(std::move(observer));
    }
    // The failure in that language; nothing when there is none.
    std::optional<QString> displayError(AppLanguage language) const;
    // Sent when a picture should be described but the model for that is not on the disk.
    Signal<> pictureModelMissing;

    // The provider's reports of the text model.
    void loadingStarted();
    // The parts of a download, in their order.
    enum class Part { speech, eyes, language };
    void report(const DownloadProgress& progress, Part part = Part::language);
    void loaded();
    void unloaded();
    void failed(const std::exception_ptr& error);

    // After the settings or the automatic choice changed.
    void refreshSelection();
    void refreshFromDisk();
    void refreshSpeechStatus();

    // Stops a run that is still under way. `speechGigabytes`: how much the new run will fetch for speech.
    Setup beginSetupOperation(L10n::Key stage, double speechGigabytes = 0);
    // Both end once nothing is written any more. A pause keeps what was fetched; a cancel deletes it.
    Task<> pauseActiveDownload();
    Task<> cancelActiveDownload();
    // The caller then starts the load again.
    void resumeActiveDownload();
    Task<> remove(QString model);

private:
    struct Sample {
        Duration time;
        double progress;
        qint64 received;
    };
    void measure(State& state, Part part, double fraction, qint64 received);

    Phase phaseOnDisk(const QString& model) const;
    void settle(Phase phase, std::optional<UserFacingError::Category> error = {});
    static void noSetup(State& state) {
        state.isOperationActive = state.speechDownloading = false;
        state.activeStageKey.reset();
        state.secondsLeft.reset();
    }
    void stopSetup();
    Task<> allStopped();
    void ended(const Setup::Run* run);

    ModelCatalogue& m_catalogue;
    GatedHubDownloader& m_downloader;
    ModelStorage& m_storage;
    Clock& m_clock;
    std::function<bool()> m_speechModelsInstalled;
    Observable<State> m_state;
    // From the last seconds, to measure the speed.
    std::deque<Sample> m_samples;
    Part m_part = Part::language;
    // How much of each part was missing when the download began.
    std::array<double, 3> m_gigabytes{0, 0, 1};
    // The run whose reports count, and how many still work.
    Setup::Run* m_setup = nullptr;
    int m_setupsRunning = 0;
    Signal<> m_setupEnded;
    Worker m_disk{"model status"};
    std::shared_ptr<ModelStatus*> m_self;
};

} // namespace orvane
