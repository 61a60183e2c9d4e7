/*
 * Describes a language model's state in one row and starts what its buttons ask for. of() takes a
 * snapshot of the status, draw() turns it into text and buttons, and act() maps the keys of those
 * buttons back to calls on the live status. A new button therefore needs a case in act() as well.
 */
#include "ui/settings/ModelStateRow.h"

#include "base/Text.h"
#include "ui/island/IslandController.h"

namespace orvane {

using Key = L10n::Key;
using Tone = Form::Tone;
using Kind = ModelStatus::Phase::Kind;

QString ModelStateRow::percentage(double fraction) {
    // Cuts off rather than rounds, so 0.999 shows 99% and 100% appears only when everything has
    // arrived. NaN and infinity show 0%, since converting them to int would be undefined.
    return QString::number(std::isfinite(fraction) ? int(std::clamp(fraction, 0.0, 1.0) * 100) : 0) + "%";
}

ModelStateRow ModelStateRow::of(const ModelStatus& models, AppLanguage language) {
    return {.models = models.state(), .failure = models.displayError(language).value_or("")};
}

Form::Row ModelStateRow::draw(const Words& words, bool canDownload) const {
    const auto& phase = models.phase;
    Form::Row row{.title = words(Key::stModelState)};
    auto says = [&](const QString& text, Tone tone = Tone::attention) { row.statuses = {{text, tone}}; };
    auto offers = [&](Key key, bool prominent = false) {
        // Only the buttons that begin a download obey canDownload; pausing, resuming and
        // cancelling stay enabled.
        bool starts = key == Key::stModelDownload || key == Key::stTryAgain;
        row.buttons.push_back(
            {.key = key, .text = words(key), .prominent = prominent, .enabled = !starts || canDownload});
    };

    // Comes before the switch, since the buttons here depend on the pause and not on the phase.
    // The downloading case below is reached only when isDownloading() is false, and shows a
    // neutral check.
    if (models.isDownloading()) {
        bool paused = models.isDownloadPaused;
        says(words(paused ? Key::stDownloadPaused : Key::stModelDownloading, {percentage(models.fraction())}),
             paused ? Tone::neutral : Tone::attention);
        offers(paused ? Key::stDownloadResume : Key::stDownloadPause, paused);
        offers(Key::stDownloadCancel);
        row.detail = IslandController::progress(models, words.language)->detail;
        return row;
    }
    switch (phase.kind) {
    case Kind::unknown:
    case Kind::downloading:
        says(words(Key::stLogChecking), Tone::neutral);
        break;
    case Kind::ready:
        says(words(Key::stModelReady), Tone::good);
        break;
    case Kind::failed:
        says(words(Key::stModelFailed, {Text::first(failure, 100)}), Tone::bad);
        offers(Key::stTryAgain, true);
        break;
    case Kind::notDownloaded:
        // An operation can run before the phase changes; the row then names its stage and offers
        // to cancel instead of a second download.
        if (models.isOperationActive) {
            says(words(models.activeStageKey.value_or(Key::stDownloadingModel)));
            offers(Key::stDownloadCancel);
        } else {
            says(words(Key::stModelNotDownloaded));
            offers(Key::stModelDownload, true);
        }
        break;
    case Kind::downloaded:
    case Kind::loading:
        // A downloaded model with an active operation is already on its way into memory, so it
        // shows as loading. Without one it rests on the disk and needs no button.
        if (phase.kind == Kind::downloaded && !models.isOperationActive) {
            says(words(Key::stModelDownloaded), Tone::good);
            break;
        }
        says(words(Key::stModelLoading));
        if (models.isOperationActive) offers(Key::stDownloadCancel);
        break;
    }
    return row;
}

bool ModelStateRow::act(const Act& act, ModelStatus& models, const std::function<void()>& load) {
    switch (act.key) {
    case Key::stDownloadPause:
        spawn(models.pauseActiveDownload(), "Pausing a download");
        return true;
    case Key::stDownloadCancel:
        spawn(models.cancelActiveDownload(), "Cancelling a download");
        return true;
    case Key::stDownloadResume:
        // Lifts the pause and then falls through to load(), which download and try again call
        // directly.
        models.resumeActiveDownload();
        [[fallthrough]];
    case Key::stModelDownload:
    case Key::stTryAgain:
        load();
        return true;
    default:
        return false;
    }
}

} // namespace orvane
