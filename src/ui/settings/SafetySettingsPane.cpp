/*
 * Shows which actions need approval and whether the activity log is intact, and carries out the
 * buttons of that pane. draw builds the form from a State alone; form() fills a copy of m_now with
 * the current settings, ledger and vault before it calls draw. act either changes a setting or the
 * pending question at once, or spawns a coroutine for slow work. Those coroutines look at their
 * stop token before they store a result in m_now, because the pane may be gone by then, and
 * afterwards send changed.
 */
#include "ui/settings/SafetySettingsPane.h"

#include "acting/ScreenAgentTools.h"
#include "base/Files.h"
#include "foundation/UserFacingError.h"
#include "safety/AuditExport.h"
#include "system/ShellPolicy.h"
#include "ui/settings/SavedFile.h"

#include <QFileInfo>

namespace orvane {

using Key = L10n::Key;
using Tone = Form::Tone;

// Puts the exception that is being handled into words: why the log could not be read or written.
static QString failure(AppLanguage language) {
    try {
        // Throws the caller's exception again so that the handlers below can sort it by type. This
        // works only inside a catch block; with no exception being handled, it would end the
        // program.
        throw;
    } catch (const AuditLedger::KeyAwaitingPermission&) {
        return L10n::text(Key::noticeKeychainTitle, language);
    } catch (const Error&) {
        return UserFacingError::message(std::current_exception(), language);
    }
}

static constexpr auto autoApprove = ScreenAgentTools::typesWithoutAskingSetting,
                      developerTools = ShellPolicy::developerSetting;

namespace {

// A running check yields a single line and hides the rest. Otherwise the first line is the
// outcome, followed by warnings that can apply together: with 120 entries, a break at 87 and 3
// held, the result is "120 · " with the text for a break at 87, then the line for 3 waiting
// entries.
std::vector<Form::Status> statuses(const SafetySettingsPane::LogState& log, const Words& words) {
    using Kind = SafetySettingsPane::LogState::Kind;
    std::vector<Form::Status> statuses;
    if (log.kind == Kind::checking) return {{words(Key::stLogChecking)}};
    if (log.kind == Kind::failed) {
        statuses.push_back({log.message, Tone::attention});
    } else {
        auto count = QString::number(log.entries) + " · ";
        if (log.brokenAt) {
            statuses.push_back({count + words(Key::stLogBroken, {qint64(*log.brokenAt)}), Tone::bad});
        } else {
            statuses.push_back({count + words(Key::stLogIntact), Tone::good});
        }
        if (log.earlierChanged) statuses.push_back({words(Key::stLogEarlierChanged), Tone::bad});
    }
    // Shown after a failed check too, since check() counts the held entries before it verifies.
    if (log.held > 0) statuses.push_back({words(Key::stLogWaiting, {log.held}), Tone::attention});
    return statuses;
}

Form::Section activityLog(const SafetySettingsPane::State& now, const Words& words) {
    Form::Section section{.header = words(Key::stActivityLog), .footer = words(Key::stActivityLogFooter)};
    if (now.vault == SecretVault::StorageBackend::localFileVault) {
        auto restore = words.button(Key::stVaultRestoreKeychain);
        // Stays off while a move runs, so that a second one cannot be started from the form.
        restore.enabled = !now.movesVault;
        section.rows.push_back({.title = words(Key::stVaultBackend),
                                .statuses = {{words(Key::stVaultLocalDegraded), Tone::attention}},
                                .buttons = {restore}});
    } else {
        section.rows.push_back(words.status(Key::stVaultBackend, {words(Key::stVaultKeychain), Tone::good}));
    }
    // With no ledger there is nothing to verify or export, so the section ends before those
    // buttons.
    if (!now.hasLedger) {
        section.rows.push_back(words.status(Key::stLogEntries, {words(Key::stLedgerCorrupted), Tone::bad}));
        return section;
    }
    section.rows.push_back({.title = words(Key::stLogEntries), .statuses = statuses(now.log, words)});
    auto verify = words.button(Key::stVerify), save = words.button(Key::stExport);
    verify.enabled = now.log.kind != SafetySettingsPane::LogState::Kind::checking;
    // An export has to wait for the running check as well as for an earlier export.
    save.enabled = verify.enabled && !now.isExporting;
    section.rows.push_back(words.buttons({verify, save}));
    if (!now.exported.isEmpty()) section.rows.push_back(Words::note(words(Key::stExported, {now.exported})));
    if (!now.exportError.isEmpty()) section.rows.push_back(Words::note(now.exportError));
    return section;
}

} // namespace

Form SafetySettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form form{.sections = {
                  {.header = words(Key::stApprovals),
                   .rows = {words.value(Key::stApproveSends, words(Key::stApproveSendsHow)),
                            words.value(Key::stApproveOther, words(Key::stApproveOtherHow))},
                   .footer = words(Key::stApprovalsFooter)},
                  {.header = words(Key::stRiskHeader),
                   .rows = {words.toggle(Key::stDeveloperTools, now.hasDeveloperTools,
                                         words(Key::stDeveloperToolsFooter))}},
                  activityLog(now, words),
              }};
    if (now.canType) {
        // The index relies on the order of the list above, where the risk section is second. If a
        // section is put before it, this must change too. The new toggle goes above the developer
        // tools.
        auto& rows = form.sections[1].rows;
        rows.insert(rows.begin(), words.toggle(Key::stTypeWithoutAsking, now.typesWithoutAsking,
                                               words(Key::stTypeWithoutAskingFooter)));
    }
    // The question stays in each form until act() receives stTurnOn or stCancel, which both reset
    // the flag.
    if (now.confirmsDeveloperTools) {
        form.question = {.key = Key::stTurnOn,
                         .title = words(Key::stDeveloperToolsConfirm),
                         .text = words(Key::stDeveloperToolsConfirmBody),
                         .yes = words(Key::stTurnOn),
                         .no = words(Key::stCancel)};
    }
    return form;
}

SafetySettingsPane::SafetySettingsPane(Services services) : m_services(std::move(services)) {
    follow(m_services.settings);
    // The vault holds the key of the log.
    watch(m_services.vault.observe([this](const SecretVault::Status& now) {
        // An earlier check may have failed because the key was still waiting for permission, so an
        // open vault starts a new one.
        if (now.state == SecretVault::State::open) spawn(check(life()), "Checking the activity log");
        changed.send();
    }));
    // LogState begins as checking, so the first form already fits this running check.
    spawn(check(life()), "Checking the activity log");
}

// Works on a copy, so m_now keeps only what the pane itself tracks: the log, the export, the move
// and the open question.
Form SafetySettingsPane::form() const {
    State now = m_now;
    now.canType = bool(m_services.kernel.tools().tool("type_text"));
    // A setting that was never stored counts as off, so the cautious choice is the default here
    // and for the developer tools.
    now.typesWithoutAsking = m_services.settings.boolean(autoApprove).value_or(false);
    now.hasDeveloperTools = m_services.settings.boolean(developerTools).value_or(false);
    now.hasLedger = m_services.kernel.ledger();
    now.vault = m_services.vault.status().backend;
    return draw(now, language());
}

void SafetySettingsPane::act(const Act& act) {
    switch (act.key) {
    case Key::stTypeWithoutAsking:
        return m_services.settings.set(autoApprove, act.on());
    case Key::stDeveloperTools:
        // Turned on only after the person has confirmed the warning.
        m_now.confirmsDeveloperTools = act.on();
        // Turning off needs no question and is stored at once. Turning on stores nothing yet; that
        // happens under stTurnOn.
        if (!act.on()) m_services.settings.set(developerTools, false);
        return;
    case Key::stTurnOn:
        m_services.settings.set(developerTools, true);
        // Both answers close the question; only this one stores the setting first.
        [[fallthrough]];
    case Key::stCancel:
        m_now.confirmsDeveloperTools = false;
        return;
    case Key::stVerify:
        return spawn(check(life()), "Checking the activity log");
    case Key::stExport:
        return spawn(exportLog(life()), "Exporting the activity log");
    case Key::stVaultRestoreKeychain:
        return spawn(moveVault(life()), "Moving the secrets");
    default:
        return;
    }
}

Task<> SafetySettingsPane::check(std::stop_token life) {
    auto* ledger = m_services.kernel.ledger();
    if (!ledger) co_return;
    // Back to checking, which disables the verify and export buttons until a result is stored.
    m_now.log = {};
    // Read before the first wait, because the catch block below needs it at a time when the pane
    // may already be gone.
    auto spoken = language();
    LogState log{.kind = LogState::Kind::checked};
    log.held = co_await ledger->heldCount();
    // If the pane has gone, the kernel and its ledger may have gone too.
    if (life.stop_requested()) co_return;
    try {
        auto found = co_await ledger->verify();
        log.entries = found.entriesChecked;
        if (found.firstBreak) log.brokenAt = found.firstBreak->seq;
        // With no older logs set aside, all_of is true and nothing is reported as changed.
        log.earlierChanged =
            !std::ranges::all_of(found.setAside, &AuditLedger::Verification::SetAside::isUnchanged);
    } catch (const Error&) {
        log.kind = LogState::Kind::failed;
        log.message = failure(spoken);
    }
    // Verifying was another wait, so the pane may have gone since the last look at the token. The
    // result was built in a local until here for that reason.
    if (life.stop_requested()) co_return;
    m_now.log = log;
    changed.send();
}

Task<> SafetySettingsPane::exportLog(std::stop_token life) {
    auto* ledger = m_services.kernel.ledger();
    // The order matters: without a ledger the flag is left untouched, and otherwise exchange sets
    // it and returns its old value, so a second call leaves while the first still runs.
    if (!ledger || std::exchange(m_now.isExporting, true)) co_return;
    m_now.exported.clear();
    m_now.exportError.clear();
    // These references and the language are taken out of the pane before the first wait, so the
    // steps after it need not read its members.
    auto& clock = m_services.clock;
    auto& apps = m_services.apps;
    auto spoken = language();
    auto file = co_await m_services.askWhereToSave("orvane-audit-" + SavedFile::stamp(clock) + ".markdown");
    QString error;
    try {
        // If the person cancels, the file and the error both stay empty, and the form shows
        // neither note.
        if (file) {
            auto report = co_await AuditExport::report(*ledger, clock);
            // Holds copies of the report and the path, since it renders and writes on the worker
            // thread.
            auto write = [report, file] {
                Files::write(*file, AuditExport::render(report, AuditExport::Format::markdown).toUtf8());
            };
            Worker worker("audit export");
            co_await worker.run(write);
            SavedFile::reveal(*file, apps);
        }
    } catch (const Error&) {
        error = failure(spoken);
    }
    if (life.stop_requested()) co_return;
    m_now.isExporting = false;
    m_now.exportError = error;
    // Only the name without its folder is shown.
    if (file && error.isEmpty()) m_now.exported = QFileInfo(*file).fileName();
    changed.send();
}

Task<> SafetySettingsPane::moveVault(std::stop_token life) {
    m_now.movesVault = true;
    // The outcome is not kept here: form() reads the backend anew, so the row shows the keychain
    // once the vault reports it.
    co_await m_services.vault.useKeychainPrimary();
    if (life.stop_requested()) co_return;
    m_now.movesVault = false;
    changed.send();
}

} // namespace orvane
