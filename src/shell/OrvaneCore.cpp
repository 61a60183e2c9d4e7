/*
 * Builds the program's long-lived parts and connects them, with the kernel last because it is
 * given references to the others. A runtime, recogniser or provider from Options takes the place
 * of the built-in one. The downloader gets its network gate before the kernel exists, so the gate
 * looks for the kernel at each call and until then goes by the stored settings. After
 * construction, reset() works through the kernel and reports what is left.
 */
#include "shell/OrvaneCore.h"

#include "agent/UnderstandingPass.h"
#include "base/Files.h"
#include "foundation/L10n.h"
#include "platform/LoginItem.h"

#include <QFileInfo>

namespace orvane {

// Lays out a cache folder as if the file had been downloaded: refs/main holds "1", which leads to
// snapshots/1/model.gguf, a link to the file. An unreadable file throws before the options are
// changed.
void OrvaneCore::Options::useModel(const QString& file, const QString& cache) {
    if (!QFileInfo(file).isFile() || !QFileInfo(file).isReadable()) throw Error("Could not read " + file);
    hubCache = {cache};
    auto name = ModelManifest::ownFiles + QFileInfo(file).fileName();
    auto repository = hubCache.repositoryFolder(name);
    Files::write(repository + "/refs/main", "1");
    Files::makeFolder(repository + "/snapshots/1");
    // The path must be absolute, since a relative link would be resolved from the snapshot folder.
    QFile::link(QFileInfo(file).absoluteFilePath(), repository + "/snapshots/1/model.gguf");
    std::vector<ModelManifest::Entry> entries;
    // Each selectable model gets the same repository, so whichever one is chosen, this file is
    // used.
    for (const auto& choice : ModelCatalogue::selectable())
        entries.push_back({choice.id, name, "main", {{"model.gguf", ""}}});
    manifest = ModelManifest(std::move(entries));
}

// Members are initialised in the order of their declaration, whatever the order of this list. A
// part that is handed to another one must therefore be declared before it if it is used during
// construction.
OrvaneCore::OrvaneCore(Clock& clock, Platform computer, Secrets& secrets, Options options)
    : paths(options.paths),
      folders(options.folders),
      clock(clock),
      computer(computer),
      m_dataIsOurs(paths.dataRoot, options.patience),
      settings(paths.settingsFile),
      trace(paths.logsRoot + "/requests.jsonl"),
      vault(computer.secrets, secrets, settings, buildIdentifier()),
      focus(computer.apps),
      screen(computer, clock, focus, notifications),
      catalogue(settings, computer.memory),
      manifest(std::move(options.manifest)),
      hub(std::move(options.hubCache), clock),
      downloader(gate(), hub, clock, manifest),
      speech(SpeechEngine::chosenModel(settings), downloader,
             options.recogniser ? *options.recogniser : m_recogniser),
      wakeSpeech(SpeechEngine::wakeModel, downloader,
                 options.recogniser ? *options.recogniser : m_recogniser),
      storage(hub.cache(), paths),
      models(catalogue, downloader, storage, clock,
             [this] { return speech.isInstalled() && wakeSpeech.isInstalled(); }),
      m_native({.runtime = options.runtime ? *options.runtime : m_runtime,
                .catalogue = catalogue,
                .downloader = downloader,
                .status = models,
                .settings = settings,
                .clock = clock,
                .beginnings = paths.dataRoot + "/read-before"}),
      provider(options.provider ? *options.provider : m_native) {
    // Without a model, warming up would download gigabytes.
    options.kernel.warmsUp &= hasModel();
    // A reader given in the options takes precedence. This must happen before the options are
    // moved into the kernel.
    if (!options.kernel.understandingReader) options.kernel.understandingReader = understandingReader();
    kernel.emplace(KernelServices{.computer = computer,
                                  .clock = clock,
                                  .settings = settings,
                                  .notifications = notifications,
                                  .trace = trace,
                                  .vault = vault,
                                  .catalogue = catalogue,
                                  .provider = provider,
                                  .focus = focus,
                                  .screen = screen,
                                  .paths = paths,
                                  .folders = folders},
                   std::move(options.kernel));
}

OrvaneCore::~OrvaneCore() = default;

InferenceProvider* OrvaneCore::understandingReader() {
    bool system = UnderstandingPass::prefersSystemModel(catalogue.hardwareTier(),
                                                        settings.boolean("orvane.understand.apple"),
                                                        m_systemReader.isSystemAvailable());
    return system ? &m_systemReader : nullptr;
}

// A provider from the options counts as a model without a look at the cache. The built-in one
// needs the chosen text model to be downloaded.
bool OrvaneCore::hasModel() const { return &provider != &m_native || downloader.isCached(catalogue.text()); }

Task<std::vector<QString>> OrvaneCore::reset(bool alsoModels) {
    OrvaneKernel::Reset everything{.removeSettings = true};
    if (alsoModels) {
        // The models are listed again after the removal, so the ids returned are those of our
        // models that are still there.
        everything.removeModels = [this] {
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
        // A failure here does not stop the reset; it is added to the list of what is left.
        computer.loginItem.set(false);
    } catch (const Error&) {
        stillOpensAtLogin = true;
    }
    // Read before the reset, which removes the settings, so that the text below is in the person's
    // language.
    auto language = kernel->languageMode().language();
    auto left = co_await kernel->performFactoryReset(everything);
    if (stillOpensAtLogin) left.push_back(L10n::text(L10n::Key::stOpenAtLogin, language));
    co_return left;
}

// The coroutine keeps its own copy of `purpose`, but only references to the kernel and settings,
// which must outlive it. Before the kernel exists, the purpose plays no part: a stored sealed mode
// refuses every request.
static Task<bool> permits(std::optional<OrvaneKernel>& kernel, const Settings& settings, QString purpose) {
    co_return kernel ? kernel->airGap().permits(purpose) : !AirGap::storedModeIsSealed(settings);
}

NetworkGate OrvaneCore::gate() {
    return {[this](QString purpose) { return permits(kernel, settings, std::move(purpose)); }};
}

} // namespace orvane
