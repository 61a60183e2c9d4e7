#include "ui/settings/AboutSettingsPane.h"

#include "base/Files.h"
#include "base/Text.h"
#include "documents/Zip.h"
#include "foundation/BuildIdentifier.h"
#include "foundation/OrvaneLog.h"
#include "platform/LoginItem.h"
#include "platform/SystemInfo.h"
#include "safety/AuditExport.h"
#include "ui/settings/Diagnostics.h"
#include "ui/settings/SavedFile.h"

#include <QFileInfo>

namespace orvane {

using Key = L10n::Key;

namespace {

using State = AboutSettingsPane::State;
using Update = UpdateChecker::CheckResult::Kind;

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

std::optional<Form::Question> question(const State& now, const Words& words) {
    // Nothing but the end comes after a reset.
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

AboutSettingsPane::AboutSettingsPane(SettingsServices services)
    : m_services(std::move(services)), m_core(m_services.core) {
    m_now.version = buildVersion();
    auto memory = QString::number(m_core.computer.memory.physicalBytes() >> 30) + " GB";
    auto processor = m_core.computer.system.processor();
    m_now.computer = processor.isEmpty() ? memory : processor + " · " + memory;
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
        return spawn(exportDiagnostics(life()), "Saving diagnostics");
    case Key::stProblemReport:
        return spawn(exportProblemReport(life()), "Saving a problem report");
    case Key::stResetAlsoModels:
        m_now.resetsModels = act.on();
        return;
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
    if (std::exchange(m_now.isChecking, true)) co_return;
    auto result = co_await m_services.updates->check(language());
    if (life.stop_requested()) co_return;
    m_now.isChecking = false;
    m_now.update = std::move(result);
    changed.send();
}

Task<> AboutSettingsPane::downloadUpdate(std::stop_token life) {
    if (std::exchange(m_now.isDownloading, true)) co_return;
    auto& apps = m_core.computer.apps;
    auto spoken = language();
    QString file, failure;
    try {
        file = co_await m_services.updates->download(m_now.update->release, spoken);
        SavedFile::reveal(file, apps);
    } catch (const Error&) {
        failure = UserFacingError::message(std::current_exception(), spoken);
    }
    if (life.stop_requested()) co_return;
    m_now.isDownloading = false;
    m_now.package = file;
    if (!failure.isEmpty())
        m_now.update = UpdateChecker::CheckResult{.kind = Update::failed, .message = failure};
    changed.send();
}

static Task<std::vector<RequestTrace::Record>> records(RequestTrace& trace) {
    Worker worker("trace reader");
    auto records = co_await worker.run([&trace] { return trace.records(); });
    co_return records;
}

// Writes the file and shows it; otherwise says why not.
static Task<QString> save(QString file, std::function<QByteArray()> content, Apps& apps,
                          AppLanguage language) {
    try {
        Worker worker("report");
        // An older file stays until the whole new one is on the disk.
        auto write = [file, content] { Files::write(file, content()); };
        co_await worker.run(write);
        SavedFile::reveal(file, apps);
    } catch (const Error&) {
        co_return UserFacingError::message(std::current_exception(), language);
    }
    co_return QString();
}

QString AboutSettingsPane::gestureShortcut() const {
    return m_services.gestures ? m_services.gestures->shortcut->get() : QString();
}

// Both reports are written to their end, also when the person has gone on to another pane.

Task<> AboutSettingsPane::exportDiagnostics(std::stop_token life) {
    if (std::exchange(m_now.isExporting, true)) co_return;
    auto& core = m_core;
    auto spoken = language();
    auto shortcut = gestureShortcut();
    auto file = core.folders.downloads + "/Orvane Diagnostics " + SavedFile::stamp(core.clock) + ".txt";
    auto past = co_await records(core.trace);
    auto lines = Diagnostics::report(core, past, shortcut);
    auto text = [lines] { return Text::joined(lines, "\n").toUtf8(); };
    auto failure = co_await save(file, text, core.computer.apps, spoken);
    if (!life.stop_requested()) endExport(file, failure);
}

Task<> AboutSettingsPane::exportProblemReport(std::stop_token life) {
    if (std::exchange(m_now.isExporting, true)) co_return;
    auto& core = m_core;
    auto spoken = language();
    auto shortcut = gestureShortcut();
    auto hand = m_services.handReport ? m_services.handReport() : QString();
    auto folder = "Orvane Report " + SavedFile::stamp(core.clock);
    auto file = co_await m_services.askWhereToSave(folder + ".zip");
    if (!file) {
        if (!life.stop_requested()) endExport({}, {});
        co_return;
    }
    auto past = co_await records(core.trace);
    std::optional<AuditExport::Report> audit;
    if (auto* ledger = core.kernel->ledger()) {
        try {
            audit = co_await AuditExport::report(*ledger, core.clock);
        } catch (const Error& error) {
            // The rest of the report may tell why.
            OrvaneLog::app.warning("[Report] No activity log in the report: " + error.description);
        }
    }
    auto lines = Diagnostics::report(core, past, shortcut);
    auto archive = [=, home = core.paths.home, trace = core.paths.logsRoot + "/requests.jsonl"] {
        std::vector<Zip::Entry> entries;
        auto add = [&](const QString& name, const QString& text) {
            entries.push_back({folder + "/" + name, Diagnostics::redact(text, home).toUtf8()});
        };
        add("diagnostics.txt", Text::joined(lines, "\n"));
        if (auto requests = Files::read(trace)) add("requests.jsonl", QString::fromUtf8(*requests));
        if (!hand.isEmpty()) add("phantom_telemetry.txt", hand);
        if (audit) add("audit.markdown", AuditExport::render(*audit, AuditExport::Format::markdown));
        return Zip::stored(entries);
    };
    auto failure = co_await save(*file, archive, core.computer.apps, spoken);
    if (!life.stop_requested()) endExport(*file, failure);
}

void AboutSettingsPane::endExport(const QString& file, const QString& failure) {
    m_now.isExporting = false;
    m_now.exportError = failure;
    if (!file.isEmpty()) m_now.exported = failure.isEmpty() ? QFileInfo(file).fileName() : QString();
    changed.send();
}

Task<> AboutSettingsPane::reset(std::stop_token life) {
    if (std::exchange(m_now.isResetting, true)) co_return;
    auto& core = m_core;
    auto quit = m_services.onQuit;
    OrvaneKernel::Reset everything{.removeSettings = true};
    if (m_now.resetsModels) {
        everything.removeModels = [&storage = core.storage] {
            storage.removeAll();
            std::vector<QString> left;
            for (const auto& model : storage.summary().cachedModels) {
                if (model.isOurs) left.push_back(model.id);
            }
            return left;
        };
    }
    bool stillOpensAtLogin = false;
    try {
        core.computer.loginItem.set(false);
    } catch (const Error&) {
        stillOpensAtLogin = true;
    }
    auto spoken = language();
    auto left = co_await core.kernel->performFactoryReset(everything);
    if (stillOpensAtLogin) left.push_back(L10n::text(Key::stOpenAtLogin, spoken));
    if (left.empty() || life.stop_requested()) co_return quit();
    m_now.notErased = left;
    changed.send();
}

} // namespace orvane
