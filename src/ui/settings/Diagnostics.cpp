/*
 * Builds the report as a list of text lines. `report` reads the settings, the hardware and the
 * services through the core, one topic a line, and then adds the permissions, the memory in use
 * and the newest requests. Small helpers turn enums, displays and request records into text.
 * `redact` runs last over the finished list, so it also reaches text that came from records and
 * permission reasons.
 */
#include "ui/settings/Diagnostics.h"

#include "base/Text.h"
#include "phantom/PhantomConfig.h"
#include "platform/Appearance.h"
#include "platform/Cameras.h"
#include "platform/Displays.h"
#include "shell/KernelClient.h"
#include "ui/orb/OrbMode.h"
#include "ui/settings/KeyNames.h"
#include "voice/AudioCaptureService.h"

#include <QRegularExpression>
#include <QSysInfo>

namespace orvane::Diagnostics {

namespace {

QString decimal(double value) { return QString::number(value, 'f', 1); }
QString yes(bool value) { return value ? "true" : "false"; }

// The enum value is the index into the table, here and in the two functions below. A value that is
// added or moved needs the same change in its table, or the report shows a wrong name or reads
// past the end.
QString name(ModelStatus::Phase::Kind kind) {
    static constexpr const char* names[] = {"unknown", "notDownloaded", "downloaded", "downloading",
                                            "loading", "ready",         "failed"};
    return names[size_t(kind)];
}
QString name(SecretVault::State state) {
    static constexpr const char* names[] = {"closed", "open", "needsPermission", "failed"};
    return names[size_t(state)];
}
QString name(Permissions::Status status) {
    static constexpr const char* names[] = {"granted", "notDetermined", "denied"};
    return names[size_t(status)];
}

// A display of 1512 by 982 points at scale 2 with a notch becomes "1512x982@2(notch)".
QString describe(const Display& display) {
    return QString("%1x%2@%3x%4")
        .arg(int(display.bounds.width()))
        .arg(int(display.bounds.height()))
        .arg(int(display.scale))
        .arg(display.notch ? "(notch)" : "");
}

// Puts a request on one line: times, then models with characters in and out, as in "plan 1.2 s
// (300→45)", then tools, with ✗ for a failed run. The labels for models and tools stay even when
// their lists are empty, while memory and notes appear only if recorded.
QString describe(const RequestTrace::Record& record) {
    QStringList phases, models, tools;
    for (const auto& [phase, seconds] : record.phases) phases += phase + " " + decimal(seconds) + " s";
    for (const auto& call : record.models) {
        models += call.purpose + " " + decimal(call.seconds) + " s (" + QString::number(call.charsIn) + "→"
                  + QString::number(call.charsOut) + ")";
    }
    for (const auto& run : record.tools)
        tools += run.name + (run.succeeded ? " " : " ✗ ") + decimal(run.seconds) + " s";
    // The Z in the format is plain text, so the time must be converted to UTC first or the line
    // would mislabel a local time.
    auto line = record.started.toUTC().toString("yyyy-MM-ddTHH:mm:ssZ") + " " + record.channel + " "
                + record.outcome + " " + decimal(record.seconds) + " s | " + phases.join(", ")
                + " | models: " + models.join(", ") + " | tools: " + tools.join(", ");
    if (const auto& memory = record.memory) {
        line += QString(" | mem %1 MB, swap %2 MB, pressure %3")
                    .arg(memory->footprintMB)
                    .arg(memory->swapUsedMB)
                    .arg(memory->pressure);
    }
    if (!record.notes.empty()) line += " | " + Text::joined(record.notes, "; ");
    return line;
}

} // namespace

std::vector<QString> requests(const std::vector<RequestTrace::Record>& records, size_t last) {
    std::vector<QString> lines{"", "last requests (newest last):"};
    // Of 50 records with `last` 20 it takes 30 to 49. The minimum keeps the unsigned subtraction
    // from wrapping when there are fewer records than `last`.
    for (size_t i = records.size() - std::min(last, records.size()); i < records.size(); ++i)
        lines.push_back(describe(records[i]));
    return lines;
}

// An empty home or "/" is skipped, since it would match all over the text. The home is escaped
// because a folder name may hold characters with a meaning in a pattern. With the home "/srv/ab",
// "/srv/ab/x" becomes "~/x" and "/srv/abc" stays.
QString redact(QString text, const QString& home) {
    // Does not match a longer name that begins the same way.
    if (!home.isEmpty() && home != "/")
        text.replace(QRegularExpression(QRegularExpression::escape(home) + R"((?![^/\s"'\\,;:)]))"), "~");
    // Catches the homes of other accounts too: "/home/abc/x" becomes "~/x".
    static const QRegularExpression others(R"(/home/[^/\s"'\\]+)");
    return text.replace(others, "~");
}

std::vector<QString> report(OrvaneCore& core, const std::vector<RequestTrace::Record>& records,
                            const QString& gestureShortcut) {
    const auto& settings = core.settings;
    const auto& catalogue = core.catalogue;
    auto& kernel = *core.kernel;
    const auto& appearance = core.computer.appearance;
    auto model = catalogue.text();
    auto freeSpace = core.storage.freeSpace();
    // A setting that was never stored counts as false.
    auto flag = [&](const char* key) { return yes(settings.boolean(key).value_or(false)); };
    auto cameras = core.computer.cameras.all();
    auto isExternal = [](const auto& camera) { return !camera.isBuiltIn && !camera.isContinuity; };
    QStringList displays;
    for (const auto& display : core.computer.displays.all()) displays += describe(display);

    // The order here is the order in the report. Installed memory is in whole GiB, but free disk
    // space keeps one decimal, so 1610612736 bytes give "1.5 GB", or "n/a" if the space is
    // unknown.
    std::vector<QString> lines{
        "Orvane " + buildVersion(),
        "bundle " + buildIdentifier(),
        "system " + QSysInfo::prettyProductName() + ", " + QSysInfo::kernelVersion() + ", "
            + qEnvironmentVariable("XDG_CURRENT_DESKTOP", "no desktop") + " on "
            + qEnvironmentVariable("XDG_SESSION_TYPE", "an unknown session"),
        "memory " + QString::number(core.computer.memory.physicalBytes() >> 30) + " GB, free now "
            + decimal(catalogue.availableGiB()) + " GiB, tier " + rawValue(catalogue.hardwareTier()),
        "disk free " + (freeSpace ? decimal(double(*freeSpace) / (1 << 30)) + " GB" : "n/a"),
        "model " + model + " (rev " + core.manifest.revision(model) + ") — "
            + name(core.models.state().phase.kind),
        "language " + rawValue(kernel.languageMode().language()) + ", network "
            + rawValue(kernel.airGap().mode()),
        "displays " + QString::number(displays.size()) + ": " + displays.join(", "),
        "orb " + rawValue(storedOrbMode(settings)) + ", gestures " + flag(PhantomConfig::enabledSetting)
            + " feel " + rawValue(storedPhantomFeel(settings)) + " cameras " + QString::number(cameras.size())
            + " (external " + QString::number(std::ranges::count_if(cameras, isExternal)) + ") ("
            + (gestureShortcut.isEmpty() ? "no shortcut" : KeyNames::ofStored(gestureShortcut)) + ")",
        "accessibility voiceOverReduceMotion " + yes(appearance.reducesMotion.get()) + ", reduceTransparency "
            + yes(appearance.reducesTransparency.get()) + ", axTrusted "
            + yes(core.computer.permissions.status(SystemPermission::accessibility)
                  == Permissions::Status::granted),
        "voice muted " + flag(KernelClient::mutedSetting) + ", echo cancellation unsupported "
            + flag(AudioCaptureService::unsupportedSetting),
        "keychain " + name(core.vault.status().state),
    };
    for (auto permission : allSystemPermissions) {
        const auto& permissions = core.computer.permissions;
        auto reason = permissions.reason(permission);
        lines.push_back("permission " + rawValue(permission) + ": " + name(permissions.status(permission))
                        + (reason.isEmpty() ? "" : " (" + reason + ")"));
    }
    auto memory = RequestTrace::Memory::now(core.computer.memory);
    lines.push_back(QString("memory now: Orvane %1 MB, swap used %2 MB, pressure level %3")
                        .arg(memory.footprintMB)
                        .arg(memory.swapUsedMB)
                        .arg(memory.pressure));
    for (const auto& line : requests(records, 20)) lines.push_back(line);
    // Must stay after the last line is added, because a line that comes later would keep its home
    // folder paths.
    for (auto& line : lines) line = redact(line, core.paths.home);
    return lines;
}

} // namespace orvane::Diagnostics
