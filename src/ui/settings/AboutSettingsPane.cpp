/*
 * Keeps all that the pane shows in one `State`: `draw` turns it into a form, and `act` changes it.
 * Quick acts set a flag or call a service at once. The longer ones spawn a coroutine that raises
 * its busy flag, awaits a service, stores the outcome and sends `changed`. After the await, each
 * coroutine looks at the stop token before it writes to `m_now`, as the pane may have been left by
 * then.
 */
#include "ui/settings/AboutSettingsPane.h"

#include "base/Text.h"
#include "foundation/BuildIdentifier.h"
#include "foundation/UserFacingError.h"
#include "platform/Memory.h"
#include "platform/SystemInfo.h"
#include "ui/settings/SavedFile.h"

#include <QFileInfo>

namespace orvane {

using Key = L10n::Key;

namespace {

using State = AboutSettingsPane::State;
using Update = UpdateChecker::CheckResult::Kind;

// Needs `now.update` to be set. `failed` leaves the switch for the text that the result itself
// carries, which `downloadUpdate` also fills in.
QString message(const State& now, const Words& words) {
    switch (now.update->kind) {
    case Update::upToDate:
        return words(Key::stUpdateUpToDate, {now.version});
    case Update::updateAvailable:
        if (!now.package.isEmpty()) return words(Key::stUpdateDownloaded, {now.package});
        return words(Key::stUpdateAvailable, {now.update->release.version});
    case Update::blockedBySealedMode:
        return words(Key::stUpdateSealed);
    case Update::notConfigured:
        return words(Key::stUpdateNotConfigured);
    case Update::failed:
        break;
    }
    return now.update->message;
}

Form::Section about(const State& now, const Words& words) {
    Form::Section section{.rows = {{.icon = "orvane", .title = "Orvane", .detail = words(Key::stCredits)},
                                   words.value(Key::stVersion, now.version),
                                   words.value(Key::stMac, now.computer)}};
    if (!now.hasUpdates) return section;
    auto check = words.button(now.isChecking ? Key::stCheckingUpdates : Key::stCheckUpdates);
    check.enabled = !now.isChecking;
    auto row = words.buttons({check});
    // Shares the row of the check button, and appears only while there is a release for
    // `downloadUpdate` to fetch.
    if (now.update && now.update->kind == Update::updateAvailable) {
        auto download = words.button(Key::stUpdateOpenDownload);
        download.prominent = true;
        download.enabled = !now.isDownloading;
        row.buttons.push_back(download);
    }
    section.rows.push_back(row);
    if (now.update) section.rows.push_back(Words::note(message(now, words)));
    return section;
}

// Both buttons are disabled together, because `save` uses the same `isExporting` flag and result
// fields for either report.
Form::Section diagnostics(const State& now, const Words& words) {
    auto diagnostics = words.button(Key::stExportDiagnostics), report = words.button(Key::stProblemReport);
    diagnostics.enabled = report.enabled = !now.isExporting;
    Form::Section section{.header = words(Key::stDiagnostics),
                          .rows = {words.buttons({diagnostics, report})},
                          .footer = words(Key::stDiagnosticsFooter)};
    if (!now.exported.isEmpty()) section.rows.push_back(Words::note(words(Key::stExported, {now.exported})));
    if (!now.exportError.isEmpty()) section.rows.push_back(Words::note(now.exportError));
    return section;
}

// Leftovers of a reset come first, even over an open confirmation. Without a question the form
// stays usable.
std::optional<Form::Question> question(const State& now, const Words& words) {
    // After a reset, Orvane can only quit.
    if (!now.notErased.empty()) {
        return Form::Question{.key = Key::stQuit,
                              .title = words(Key::stResetIncomplete),
                              .text = Text::joined(now.notErased, "\n"),
                              .yes = words(Key::stQuit)};
    }
    if (!now.confirmsReset) return {};
    return Form::Question{.key = Key::stReset,
                          .title = words(Key::stResetConfirm),
                          .text = words(Key::stResetConfirmBody),
                          .yes = words(Key::stReset),
                          .no = words(Key::stCancel),
                          .destructive = true};
}

} // namespace

Form AboutSettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form form{.sections = {about(now, words)}};
    if (now.hasSetup) {
        form.sections.push_back({.rows = {words.buttons({words.button(Key::stSetupAssistantOpen)})},
                                 .footer = words(Key::stSetupAssistantFooter)});
    }
    form.sections.push_back(diagnostics(now, words));
    auto reset = words.button(Key::stResetAll);
    reset.destructive = true;
    reset.enabled = !now.isResetting;
    form.sections.push_back({.rows = {words.toggle(Key::stResetAlsoModels, now.resetsModels),
                                      words.buttons({reset, words.button(Key::stQuit)})}});
    form.question = question(now, words);
    return form;
}

AboutSettingsPane::AboutSettingsPane(Services services) : m_services(std::move(services)) {
    m_now.version = buildVersion();
    // The shift by 30 gives whole GiB, rounded down: 17179869184 bytes become "16 GB".
    auto memory = QString::number(m_services.computer.memory.physicalBytes() >> 30) + " GB";
    auto processor = m_services.computer.system.processor();
    m_now.computer = processor.isEmpty() ? memory : processor + " · " + memory;
    // A null checker hides the update rows, and with them the buttons whose acts dereference it.
    m_now.hasUpdates = m_services.updates;
    m_now.hasSetup = bool(m_services.onOpenSetup);
}

Form AboutSettingsPane::form() const { return draw(m_now, language()); }

void AboutSettingsPane::act(const Act& act) {
    switch (act.key) {
    case Key::stCheckUpdates:
        return spawn(checkUpdates(life()), "Looking for updates");
    case Key::stUpdateOpenDownload:
        return spawn(downloadUpdate(life()), "Downloading an update");
    case Key::stSetupAssistantOpen:
        return m_services.onOpenSetup();
    case Key::stExportDiagnostics:
        return spawn(save(m_services.saveDiagnostics, life()), "Saving diagnostics");
    case Key::stProblemReport:
        return spawn(save(m_services.saveProblemReport, life()), "Saving a problem report");
    case Key::stResetAlsoModels:
        m_now.resetsModels = act.on();
        return;
    // The reset button opens the confirmation and a no closes it. Nothing is erased before the act
    // `stReset`.
    case Key::stResetAll:
    case Key::stCancel:
        m_now.confirmsReset = act.key == Key::stResetAll;
        return;
    case Key::stReset:
        m_now.confirmsReset = false;
        return spawn(reset(life()), "Resetting Orvane");
    case Key::stQuit:
        return m_services.onQuit();
    default:
        return;
    }
}

Task<> AboutSettingsPane::checkUpdates(std::stop_token life) {
    // Tests and sets the flag in one step, so a second press during the wait starts no second
    // check. The other coroutines guard themselves the same way.
    if (std::exchange(m_now.isChecking, true)) co_return;
    auto result = co_await m_services.updates->check(language());
    if (life.stop_requested()) co_return;
    m_now.isChecking = false;
    m_now.update = std::move(result);
    changed.send();
}

Task<> AboutSettingsPane::downloadUpdate(std::stop_token life) {
    if (std::exchange(m_now.isDownloading, true)) co_return;
    auto& apps = m_services.computer.apps;
    auto spoken = language();
    QString file, failure;
    try {
        file = co_await m_services.updates->download(m_now.update->release, spoken);
        // Comes before the stop check, so the file is revealed even if the pane was left during
        // the download.
        SavedFile::reveal(file, apps);
    } catch (const Error&) {
        failure = UserFacingError::message(std::current_exception(), spoken);
    }
    if (life.stop_requested()) co_return;
    m_now.isDownloading = false;
    m_now.package = file;
    // Replaces the result of the check: the note then tells the failure, and the download button
    // is gone until another check finds an update.
    if (!failure.isEmpty())
        m_now.update = UpdateChecker::CheckResult{.kind = Update::failed, .message = failure};
    changed.send();
}

// The report is written to its end, even if the person goes on to another pane.
Task<> AboutSettingsPane::save(Report report, std::stop_token life) {
    if (std::exchange(m_now.isExporting, true)) co_return;
    // `report` was passed by value, so the coroutine holds its own copy of the callable during the
    // wait and does not depend on `m_services`.
    auto saved = co_await report();
    if (life.stop_requested()) co_return;
    m_now.isExporting = false;
    m_now.exportError = saved.failure;
    // A file without a failure shows its name, so "/tmp/a.txt" becomes "a.txt". A file with a
    // failure clears the name, and no file at all keeps the one from an earlier export.
    if (!saved.file.isEmpty())
        m_now.exported = saved.failure.isEmpty() ? QFileInfo(saved.file).fileName() : QString();
    changed.send();
}

Task<> AboutSettingsPane::reset(std::stop_token life) {
    if (std::exchange(m_now.isResetting, true)) co_return;
    // Copied before the wait, because the pane and its services may be gone when the reset
    // returns.
    auto quit = m_services.onQuit;
    auto left = co_await m_services.reset(m_now.resetsModels);
    // Quits when nothing is left, and also when the pane was left meanwhile, as it can no longer
    // show the leftovers. Otherwise `isResetting` stays true, and `question` offers to quit.
    if (left.empty() || life.stop_requested()) co_return quit();
    m_now.notErased = left;
    changed.send();
}

} // namespace orvane
