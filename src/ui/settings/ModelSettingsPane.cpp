/*
 * Shows the language model's state and the choices about it as a settings form, and carries out
 * what the person does there. form() gathers settings, catalogue figures, model status and the
 * last disk measurement into a State, and the static draw() builds the sections from that State
 * alone. The disk figures come later: measure() looks them up on a worker, stores them and signals
 * a change, so the first form may lack them. act() offers a press to ModelStateRow before it looks
 * at its own keys. Choices that affect which model runs go through choose(), which stores,
 * resolves again and unloads in that order.
 */
#include "ui/settings/ModelSettingsPane.h"

#include "foundation/Figures.h"
#include "inference/NativeProvider.h"
#include "voice/SpeechEngine.h"

namespace orvane {

using Key = L10n::Key;
using Kind = ModelStatus::Phase::Kind;

static constexpr auto chosenModel = ModelCatalogue::chosenSetting,
                      strongest = ModelCatalogue::preferStrongestSetting,
                      light = ModelCatalogue::preferLightSetting;

namespace {

using State = ModelSettingsPane::State;

// A double, so that dividing a byte count keeps the fraction: 1610612736 bytes give 1.5.
constexpr double gibibyte = 1 << 30;

// Halves round away from zero, so 15.5 becomes "16"; the 'f' format keeps large values out of
// exponent notation.
QString whole(double value) { return QString::number(std::round(value), 'f', 0); }

// A model that failed may be on the disk already.
bool needsDownload(const State& now) {
    const auto& models = now.model.models;
    // A failed model counts as missing only if its id is not among the downloaded ones. One that
    // is on the disk but failed to load therefore brings up neither the free space row nor the
    // block on trying again.
    return models.phase.kind == Kind::notDownloaded
           || (models.phase.kind == Kind::failed && !now.downloaded.count(models.modelId));
}
bool isLowOnSpace(const State& now) {
    // Free space that has not been measured yet counts as enough, so nothing is blocked before
    // measure() finishes. Two gigabytes stay spare: a model of 5 needs 7, so 6.9 is too little and
    // exactly 7 will do.
    return now.freeSpace && *now.freeSpace / gibibyte < now.model.models.gigabytes + 2;
}

Form::Section inUse(const State& now, const Words& words) {
    const auto& models = now.model.models;
    auto name = words.value(Key::stModelInUse, models.name());
    if (ModelCatalogue::hardwareTier(now.physicalGiB) == ModelCatalogue::HardwareTier::light)
        name.badge = words(Key::stLightModeBadge);
    // Infinity means that the available memory is unknown; only the total is shown then, such as
    // "16 GB".
    auto memory = std::isfinite(now.availableGiB)
                      ? words(Key::stModelMemoryValue,
                              {whole(now.physicalGiB), Figures::number(now.availableGiB, 1, words.language)})
                      : whole(now.physicalGiB) + " GB";
    // This matters only when something must be fetched. The model row below gets true whenever no
    // download is needed, so loading a model that is already on the disk can be tried again with a
    // full disk or a sealed network.
    bool canDownload = !isLowOnSpace(now) && !now.isSealed;
    Form::Section section{
        .rows = {name, words.value(Key::stModelSize, Figures::gigabytes(models.gigabytes, words.language)),
                 words.value(Key::stModelMemory, memory),
                 words.value(Key::stModelWhere, words(Key::stModelOnDevice)),
                 now.model.draw(words, !needsDownload(now) || canDownload)}};
    // The size row is at index 1 of the list above; a new row placed before it must move this
    // index too.
    if (!models.triedFile.isEmpty()) section.rows.erase(section.rows.begin() + 1);
    if (models.isDownloading()) section.rows.push_back({.control = Form::Progress{models.fraction()}});
    // The row and the warning appear only while a download is needed. For a model of 5 the footer
    // asks for 7, the same sum that isLowOnSpace() compares with.
    if (now.freeSpace && needsDownload(now)) {
        section.rows.push_back(
            words.value(Key::stFreeSpace, Figures::gigabytes(*now.freeSpace / gibibyte, words.language)));
        if (isLowOnSpace(now)) section.footer = words(Key::stNotEnoughSpace, {whole(models.gigabytes + 2)});
    }
    // Comes after the space check so that the seal's message replaces the one about space when
    // both apply.
    if (now.isSealed && needsDownload(now)) section.footer = words(Key::errAirGapSealed);
    return section;
}

// Lists the offered models after an automatic entry, whose id is empty. Below them come either
// facts about the chosen model or the two preferences that steer the automatic choice, never both.
Form::Section choice(const State& now, const Words& words) {
    Form::Choice models{.chosen = "", .options = {{"", words(Key::stModelAutomatic)}}};
    const ModelCatalogue::Choice* picked = nullptr;
    // Goes by reference because `picked` keeps the address of an element; a copy in the loop would
    // leave it dangling.
    for (const auto& choice : now.offered) {
        auto text = choice.name + " · " + Figures::gigabytes(choice.gigabytes, words.language);
        if (!now.downloaded.count(choice.id)) text += " · " + words(Key::stModelNotDownloaded);
        models.options.push_back({choice.id, text});
        if (choice.id == now.chosen) picked = &choice;
    }
    // A stored choice that is no longer offered leaves `picked` null. The pane then shows the
    // automatic entry, and the preferences come back if they matter on this computer.
    if (picked) models.chosen = picked->id;

    Form::Section section{.rows = {words.row(Key::stModelChoose, models)},
                          .footer = words(Key::stModelChooseFooter, {whole(now.physicalGiB)})};
    if (picked) {
        bool sees = ModelCatalogue::handlesVision(picked->id);
        section.rows.push_back(
            words.value(Key::stModelReadsImages, words(sees ? Key::stYes : Key::stModelSeparateVision)));
        const auto& score = picked->score;
        section.rows.push_back(words.value(
            Key::stModelMeasured, score ? words(Key::stModelScore, {score->vietnamese, score->emails})
                                        : words(Key::stModelNotMeasured)));
    } else if (now.preferencesMatter) {
        section.rows.push_back(words.toggle(Key::stModelStrongest, now.prefersStrongest));
        section.rows.push_back(words.toggle(Key::stModelLight, now.prefersLight));
        section.footer += " " + words(Key::stModelStrongestFooter);
    }
    // The wanted model can differ from the one in use, for example after a new choice. The row
    // offers a new start only then, and only if the pane was given a way to do it.
    if (now.canReopen && now.wanted != now.model.models.modelId) {
        section.rows.push_back({.title = words(Key::stModelAfterReopen, {ModelCatalogue::name(now.wanted)}),
                                .buttons = {words.button(Key::stModelReopen)}});
    }
    return section;
}

Form::Section idleTime(const State& now, const Words& words) {
    // The options carry minutes as text, which act() turns back into a number; "0" stands for
    // never unloading.
    Form::Choice after{.chosen = QString::number(now.unloadAfter),
                       .options = {{"0", words(Key::stModelUnloadNever)}}};
    for (qint64 minutes : {10, 15, 30, 60})
        after.options.push_back({QString::number(minutes), words(Key::idleAfter, {minutes})});
    return {.rows = {words.row(Key::stModelUnload, after)}, .footer = words(Key::stModelUnloadFooter)};
}

// Speech models are named by what they do for hearing, since a person would not know them by their
// ids. Every other id goes to the catalogue for its name.
QString storedName(const QString& id, const Words& words) {
    auto hearing = [&](Key what) { return words(Key::stHearing) + " · " + words(what); };
    if (id == SpeechEngine::wakeModel) return hearing(Key::stHearingName);
    if (id == SpeechEngine::forRequests[0]) return hearing(Key::stHearingFast);
    if (id == SpeechEngine::forRequests[1]) return hearing(Key::stHearingAccurate);
    return ModelCatalogue::name(id);
}

// Needs now.storage to be set, which draw() checks before it calls this.
Form::Section storage(const State& now, const Words& words) {
    const auto& models = now.model.models;
    // Deleting a model during its download would lose what has arrived, and the download would fail at its end.
    bool isInUse = models.phase.kind == Kind::ready || models.phase.kind == Kind::loading
                   || (models.phase.kind == Kind::downloading && !models.isDownloadPaused);
    Form::Section section{.header = words(Key::stStorageHeader)};
    for (const auto& model : now.storage->cachedModels) {
        Form::Row row{.item = model.id,
                      .title = storedName(model.id, words),
                      .detail = Figures::size(model.bytes, 1, words.language)};
        auto remove = words.button(Key::stStorageDelete);
        remove.destructive = true;
        // Only the model in use is locked; the others can be deleted while it runs.
        remove.enabled = !(isInUse && model.id == models.modelId);
        // Other programs keep their models in the same folder.
        if (model.isOurs) row.buttons = {remove};
        section.rows.push_back(row);
    }
    // Must come before the memory and log rows are added, because the list would never be empty
    // after them.
    if (section.rows.empty()) section.rows = {Words::note(words(Key::stStorageNoCachedModels))};
    section.rows.push_back(
        words.value(Key::stStorageMemory, Figures::size(now.storage->memoryBytes, 1, words.language)));
    section.rows.push_back(
        words.value(Key::stStorageLogs, Figures::size(now.storage->logsBytes, 1, words.language)));
    return section;
}

} // namespace

Form ModelSettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form form{.sections = {inUse(now, words),
                           choice(now, words),
                           idleTime(now, words),
                           {.rows = {words.toggle(Key::stModelReusePrefix, now.reusesPrefix)},
                            .footer = words(Key::stModelReusePrefixFooter)}}};
    // The storage section is left out until the first measurement has arrived.
    if (now.storage) form.sections.push_back(storage(now, words));
    return form;
}

ModelSettingsPane::ModelSettingsPane(Services services) : m_services(std::move(services)) {
    // A change in any of these three sources sends `changed`, which leads to a new form.
    follow(m_services.settings);
    follow(m_services.models);
    follow(m_services.kernel.airGap());
    m_services.models.refreshFromDisk();
    // The life token lets the measurement end quietly if the pane is deleted while the disk is
    // still being read.
    spawn(measure(life()), "Measuring the models on the disk");
}

Form ModelSettingsPane::form() const {
    auto& settings = m_services.settings;
    const auto& catalogue = m_services.catalogue;
    auto language = m_services.kernel.languageMode().language();
    // Settings that were never stored get their defaults here: both preferences are off, the
    // prefix is reused and the choice is automatic. The failure text is fetched in the same
    // language as the form.
    State now{.model = ModelStateRow::of(m_services.models, language),
              .physicalGiB = catalogue.physicalGiB(),
              .availableGiB = catalogue.availableGiB(),
              .offered = catalogue.offered(),
              .chosen = settings.text(chosenModel).value_or(""),
              .prefersStrongest = settings.boolean(strongest).value_or(false),
              .prefersLight = settings.boolean(light).value_or(false),
              .preferencesMatter = catalogue.preferencesMatter(),
              .wanted = catalogue.resolveAutomatic(false).id,
              .canReopen = bool(m_services.onReopen),
              .unloadAfter = ModelResidency::effectiveUnloadAfterMinutes(settings),
              .reusesPrefix = settings.boolean(NativeProvider::reusePrefixSetting).value_or(true),
              .freeSpace = m_freeSpace,
              .isSealed = m_services.kernel.airGap().isSealed(),
              .storage = m_storage};
    // The model in use may not be among the offered ones.
    std::set<QString> known{now.model.models.modelId};
    for (const auto& choice : now.offered) known.insert(choice.id);
    // The set has dropped the duplicate when the model in use is also offered, so each id is
    // looked up once.
    for (const auto& id : known) {
        if (m_services.downloader.isCached(id)) now.downloaded.insert(id);
    }
    return draw(now, language);
}

void ModelSettingsPane::act(const Act& act) {
    auto& settings = m_services.settings;
    // The state row handles its own buttons, such as pause, cancel and try again; a true result
    // means that nothing is left to do.
    if (ModelStateRow::act(act, m_services.models, m_services.onLoadModels)) return;
    switch (act.key) {
    case Key::stModelChoose:
        return choose(chosenModel, act.text());
    case Key::stModelStrongest:
        // The two preferences exclude each other: switching one on first switches the other off,
        // while switching one off leaves the other alone. The other is cleared before choose(), so
        // that the new resolution sees both final values.
        if (act.on()) settings.set(light, false);
        return choose(strongest, act.on());
    case Key::stModelLight:
        if (act.on()) settings.set(strongest, false);
        return choose(light, act.on());
    case Key::stModelReopen:
        // The button is drawn only when onReopen exists, so it is called without a check here. The
        // error reaches PaneForm::act(), which shows it as the failure of this action.
        if (!m_services.onReopen()) throw Error("Orvane could not be started again.");
        return;
    case Key::stModelUnload:
        return settings.set(ModelResidency::unloadAfterSetting, act.text().toLongLong());
    case Key::stModelReusePrefix:
        return settings.set(NativeProvider::reusePrefixSetting, act.on());
    case Key::stStorageDelete:
        return spawn(remove(act.item, life()), "Deleting a model");
    default:
        return;
    }
}

void ModelSettingsPane::choose(const QString& key, JsonValue value) {
    // The order matters: the setting must be stored and the remembered automatic result dropped
    // before the selection is refreshed, or the refresh could still find the old model.
    m_services.settings.set(key, std::move(value));
    m_services.catalogue.clearResolvedAutomatic();
    m_services.models.refreshSelection();
    // The previous model needs no memory any more.
    if (!m_services.kernel.isBusy()) spawn(m_services.provider.unload(), "Unloading the model");
}

Task<> ModelSettingsPane::measure(std::stop_token life) {
    // The lambda holds its own copy of the storage object, so the worker does not reach into a
    // pane that may be deleted while it reads.
    auto look = [storage = m_services.storage] { return std::pair(storage.freeSpace(), storage.summary()); };
    Worker disk("model sizes");
    auto [freeSpace, summary] = co_await disk.run(look);
    // The pane may be gone after the wait, so the token is checked before any member is written.
    if (life.stop_requested()) co_return;
    m_freeSpace = freeSpace;
    m_storage = std::move(summary);
    changed.send();
}

Task<> ModelSettingsPane::remove(QString model, std::stop_token life) {
    // The id is a parameter by value because the act that carried it is gone by the time this
    // resumes. Measuring again afterwards brings the list, the sizes and the free space up to
    // date.
    co_await m_services.models.remove(model);
    if (!life.stop_requested()) co_await measure(life);
}

} // namespace orvane
