/*
 * Lists the pages of the setup. Each scene carries a map of the properties that the view reads,
 * with the step, the language and the text of the button, and a Form for the pages that have one.
 * The try-out and the final page add a further entry to the map after the scene is in the list. As
 * texts are looked up while the list is built, it holds for one language only.
 */
#include "SetupScenes.h"

#include "ui/settings/Signature.h"
#include "ui/setup/ModelStep.h"
#include "ui/setup/PermissionsStep.h"
#include "ui/setup/SetupStep.h"
#include "ui/setup/TryOut.h"

namespace orvane {

using Key = L10n::Key;
using Kind = ModelStatus::Phase::Kind;

namespace {

// The enumerators travel as plain numbers, since the view reads them from a map. Level and
// progress are the same in each try-out scene, whether or not its state makes use of them.
QVariantMap tryOut(TryOut::Voice voice, TryOut::Thumb thumb) {
    return {{"voice", int(voice)}, {"thumb", int(thumb)}, {"level", 0.6}, {"progress", 0.42}};
}

// The missing size also decides whether the speech models count as present: with 7.5 they are not,
// with 4, 3.2 or 0 they are.
ModelStep::State models(ModelStatus::Phase phase, double missing) {
    const auto& choice = ModelCatalogue::compactText();
    return {.models = {.phase = std::move(phase),
                       .modelId = choice.id,
                       .gigabytes = choice.gigabytes,
                       .speechModelsReady = missing < 7},
            .missingGigabytes = missing};
}

} // namespace

std::vector<SetupScene> setupScenes(AppLanguage language) {
    const Words words{language};
    std::vector<SetupScene> scenes;
    // The returned reference points into the vector and holds only until the next scene is added,
    // because growing may move the elements. Use it within the same statement, as the try-out
    // scenes do.
    auto add = [&](const char* name, SetupStep step, Key wayOn, Form form = {}) -> QVariantMap& {
        QVariantMap setup{{"step", int(step)}, {"language", rawValue(language)}, {"wayOn", words(wayOn)}};
        scenes.push_back({name, setup, std::move(form)});
        return scenes.back().setup;
    };

    add("language", SetupStep::language, Key::suContinue);
    add("welcome", SetupStep::welcome, Key::suContinue);

    PermissionsStep::State allowed;
    for (auto permission : allSystemPermissions)
        allowed.permissions[permission] = Permissions::Status::granted;
    add("permissions", SetupStep::permissions, Key::suContinue, PermissionsStep::draw(allowed, language));
    // Starts from everything granted and takes back two, so the page shows a refusal, a question
    // not yet asked and granted rows together.
    allowed.permissions[SystemPermission::microphone] = Permissions::Status::denied;
    allowed.permissions[SystemPermission::camera] = Permissions::Status::notDetermined;
    allowed.showsOptional = true;
    add("permissions-missing", SetupStep::permissions, Key::suLater,
        PermissionsStep::draw(allowed, language));

    Form signature{.sections = {Signature{.name = "Nguyễn Thị Minh Anh", .phone = ""}.draw(words)}};
    add("you", SetupStep::you, Key::suContinue, signature);

    auto addModels = [&](const char* name, const ModelStep::State& now) {
        add(name, SetupStep::model, Key::suContinue, ModelStep::draw(now, language));
    };
    auto missing = models({Kind::notDownloaded}, 7.5);
    addModels("model", missing);
    // 7.5 GB are missing but only 5 GiB are free. The scene before was drawn already and keeps its
    // form.
    missing.freeSpace = qint64(5) << 30;
    missing.physicalGiB = 8;
    addModels("model-no-space", missing);
    auto speech = models({Kind::notDownloaded}, 7.5);
    // The speech models load first here, so the phase of the main model remains notDownloaded
    // while an operation is running.
    speech.models.isOperationActive = speech.models.speechDownloading = true;
    speech.models.progress = 0.05;
    speech.models.secondsLeft = 1900;
    addModels("model-speech", speech);
    // 1.5 of 4 GiB, which agrees with the fraction of 0.37.
    auto coming = models({Kind::downloading, 0.37, qint64(3) << 29, qint64(4) << 30}, 4);
    coming.models.isOperationActive = true;
    coming.models.bytesPerSecond = 4e6;
    addModels("model-download", coming);
    auto failed = models({Kind::failed}, 3.2);
    failed.failure = words(Key::errOffline);
    addModels("model-failed", failed);
    addModels("model-ready", models({Kind::ready}, 0));

    using Voice = TryOut::Voice;
    using Thumb = TryOut::Thumb;
    add("try", SetupStep::tryIt, Key::suContinue)["tryOut"] = tryOut(Voice::Waiting, Thumb::Untried);
    add("try-missing", SetupStep::tryIt, Key::suContinue)["tryOut"] =
        tryOut(Voice::NoMicrophone, Thumb::NoCamera);
    add("try-loading", SetupStep::tryIt, Key::suContinue)["tryOut"] =
        tryOut(Voice::ModelOnItsWay, Thumb::Searching);
    add("try-done", SetupStep::tryIt, Key::suContinue)["tryOut"] = tryOut(Voice::Heard, Thumb::Seen);

    // Key names are the same in both languages; only the text beside them is looked up.
    auto shortcut = [&](const char* keys, Key text) {
        return QVariantMap{{"keys", keys}, {"text", words(text)}};
    };
    add("done", SetupStep::done, Key::suStart)["shortcuts"] =
        QVariantList{shortcut("Alt+Space", Key::suShortcutChat), shortcut("F9", Key::suShortcutTalk),
                     shortcut("Esc", Key::suShortcutStop), shortcut("Alt+Shift+P", Key::suShortcutGestures)};
    return scenes;
}

} // namespace orvane
