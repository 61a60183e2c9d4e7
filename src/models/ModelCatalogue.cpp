/*
 * Decides which text model to use on a computer with a given amount of memory. The first half is a
 * fixed table with rules that depend only on their arguments; the second half feeds them from
 * m_memory and m_settings. resolveAutomatic() takes the person's own pick if it fits, then the
 * preferences, then the automatic choice kept earlier, and only then works out a new one.
 * downgradeAutomaticIfNeeded() keeps a smaller model in the same two settings, where later calls
 * find it.
 */
#include "models/ModelCatalogue.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace orvane {

using Choice = ModelCatalogue::Choice;

static constexpr double bytesPerGiB = 1 << 30;

// These two belong together: the second says for how much memory the first was chosen, and
// keptAutomatic() ignores the pair when that has changed.
static const QString resolvedKey = "orvane.model.auto.resolved";
static const QString resolvedForKey = "orvane.model.auto.physicalGiB";

const Choice& ModelCatalogue::compactText() {
    static const Choice choice{
        .id = "lmstudio-community/gemma-4-E4B-it-MLX-4bit",
        .gigabytes = 6.9,
        .note = "12/12 in both languages; native function-call tokens and native audio. 21/60 on the "
                "generic-tools probe (2026-10-08): refuses to operate the mail site",
        .name = "Gemma 4 E4B"};
    return choice;
}

const Choice& ModelCatalogue::moeText() {
    static const Choice choice{.id = "mlx-community/gemma-4-26b-a4b-it-4bit",
                               .gigabytes = 15.6,
                               .note = "39/60 on the generic-tools probe (n=10x6), 4 s/run, 0 parse errors; "
                                       "messaging 9/10, mail 1/10",
                               .name = "Gemma 4 26B-A4B"};
    return choice;
}

const Choice& ModelCatalogue::lightText() {
    static const Choice choice{.id = "mlx-community/Qwen3.5-4B-MLX-4bit",
                               .gigabytes = 3.1,
                               .note =
                                   "12/12 as well, and 2.5x faster; light-tier default (OCR-only vision on "
                                   "<12 GB Macs)",
                               .name = "Qwen 3.5 4B",
                               .score = {{0, 6}}};
    return choice;
}

const Choice& ModelCatalogue::separateVision() {
    static const Choice choice{.id = "mlx-community/Qwen2-VL-2B-Instruct-4bit",
                               .gigabytes = 1.2,
                               .note = "only loaded when the text model cannot see"};
    return choice;
}

const std::vector<Choice>& ModelCatalogue::selectable() {
    // Scores are added to copies, so compactText() and moeText() themselves stay without one.
    auto with = [](Choice choice, Choice::Score score) {
        choice.score = score;
        return choice;
    };
    static const std::vector<Choice> models = {
        with(compactText(), {3, 5}),
        {.id = lightText().id,
         .gigabytes = 3.1,
         .note = "light and quick, weak in Vietnamese; text only, so the 1.2 GB vision model loads beside it",
         .name = "Qwen 3.5 4B",
         .score = {{0, 6}}},
        {.id = "mlx-community/Qwen3.5-9B-MLX-4bit",
         .gigabytes = 6.0,
         .note = "text only here (the vision model loads beside it)",
         .name = "Qwen 3.5 9B",
         .score = {{2, 6}}},
        with(moeText(), {3, 6}),
    };
    return models;
}

QString ModelCatalogue::name(const QString& id) {
    for (const auto& choice : selectable()) {
        if (choice.id == id && !choice.name.isEmpty()) return choice.name;
    }
    // Models outside the table go by the last part of their id: "owner/model-4bit" becomes
    // "model-4bit". An id without any parts comes back as it is.
    auto parts = id.split('/', Qt::SkipEmptyParts);
    return parts.isEmpty() ? id : parts.last();
}

// The rules

ModelCatalogue::HardwareTier ModelCatalogue::hardwareTier(double physicalGiB) {
    // Each bound belongs to the upper tier: 12 GiB is standard and 24 GiB is strong.
    if (physicalGiB < 12) return HardwareTier::light;
    return physicalGiB < 24 ? HardwareTier::standard : HardwareTier::strong;
}

bool ModelCatalogue::handlesVision(const QString& id) {
    // Goes by the id alone, so a model whose id has neither spelling is given the separate picture
    // model in wholeSize().
    return id.contains("gemma-4") || id.contains("gemma4");
}

// Includes the separate picture model, if the text model needs one.
static double wholeSize(const Choice& choice) {
    return choice.gigabytes
           + (ModelCatalogue::handlesVision(choice.id) ? 0 : ModelCatalogue::separateVision().gigabytes);
}

bool ModelCatalogue::fits(const Choice& choice, double physicalGiB) {
    // Light computers do without the picture model when the text model cannot see, so only the
    // text model counts: 8 GiB leave 3.5, enough for 3.1 but not for 6.0. Elsewhere both count: 16
    // GiB leave 7, so 6.9 with built-in vision fits, while 6.0 + 1.2 = 7.2 does not.
    if (hardwareTier(physicalGiB) == HardwareTier::light) return choice.gigabytes <= physicalGiB - 4.5;
    return wholeSize(choice) <= physicalGiB - 9;
}

std::vector<Choice> ModelCatalogue::offered(double physicalGiB) {
    std::vector<Choice> offered;
    std::ranges::copy_if(selectable(), std::back_inserter(offered),
                         [&](const Choice& choice) { return fits(choice, physicalGiB); });
    // Smallest first; models of equal size stay in the table's order.
    std::ranges::stable_sort(offered, {}, &Choice::gigabytes);
    return offered;
}

std::optional<Choice> ModelCatalogue::chosen(const QString& id, double physicalGiB) {
    auto models = offered(physicalGiB);
    auto found = std::ranges::find(models, id, &Choice::id);
    // An empty or unknown id ends here, and so does a model that is too large for this computer,
    // so a saved pick is dropped when it no longer fits.
    if (found == models.end()) return {};
    return *found;
}

Choice ModelCatalogue::defaultText(double physicalGiB, double availableGiB) {
    if (hardwareTier(physicalGiB) == HardwareTier::light) return lightText();
    // The larger model comes first. With 32 GiB, of which 12 are available, 15.6 is within the
    // limit of 23 but would need 17.6 available; the next needs 8.9 and is taken. When neither
    // passes, the answer is still compactText().
    for (const auto& choice : {moeText(), compactText()}) {
        // Beyond the weights, 2 GiB for what the model works with.
        if (wholeSize(choice) <= physicalGiB - 9 && choice.gigabytes + 2 <= availableGiB) return choice;
    }
    return compactText();
}

// The automatic choice for a person who prefers a light model.
static const Choice& lightAutomatic(double physicalGiB) {
    bool isSmall = ModelCatalogue::hardwareTier(physicalGiB) == ModelCatalogue::HardwareTier::light;
    return isSmall ? ModelCatalogue::lightText() : ModelCatalogue::compactText();
}

bool ModelCatalogue::usesOCROnlyVision(double physicalGiB, const QString& textModel) {
    return hardwareTier(physicalGiB) == HardwareTier::light && !handlesVision(textModel);
}

QString rawValue(ModelCatalogue::HardwareTier tier) {
    switch (tier) {
    case ModelCatalogue::HardwareTier::light:
        return "light";
    case ModelCatalogue::HardwareTier::standard:
        return "standard";
    case ModelCatalogue::HardwareTier::strong:
        return "strong";
    }
    return {};
}

// This computer

double ModelCatalogue::physicalGiB() const { return double(m_memory.physicalBytes()) / bytesPerGiB; }

double ModelCatalogue::availableGiB() const {
    auto bytes = m_memory.availableBytes();
    // If the system does not tell, infinity makes the available memory no obstacle.
    return bytes ? double(*bytes) / bytesPerGiB : std::numeric_limits<double>::infinity();
}

Choice ModelCatalogue::resolveAutomatic(bool persist) const {
    double physical = physicalGiB();
    if (auto choice = chosen(m_settings.text(chosenSetting).value_or(""), physical)) return *choice;

    auto kept = keptAutomatic(physical);
    if (m_settings.boolean(preferLightSetting).value_or(false)) {
        const auto& preferred = lightAutomatic(physical);
        // A smaller model was kept because memory ran short.
        return kept && kept->gigabytes < preferred.gigabytes ? *kept : preferred;
    }
    if (m_settings.boolean(preferStrongestSetting).value_or(false)) {
        // Infinity leaves only the physical memory to decide, and a kept choice is not considered
        // either.
        return defaultText(physical, std::numeric_limits<double>::infinity());
    }
    // Comes before the new choice, so that the model does not change with the memory that happens
    // to be available at each call.
    if (kept) return *kept;
    auto choice = defaultText(physical, availableGiB());
    // Callers that only want to know the answer pass false and leave the settings as they are.
    if (persist) keepAutomatic(choice.id, physical);
    return choice;
}

bool ModelCatalogue::preferencesMatter() const {
    double physical = physicalGiB();
    auto strongest = defaultText(physical, std::numeric_limits<double>::infinity()).id;
    auto kept = keptAutomatic(physical);
    // True when the two preferences lead to different models, or when a kept choice differs from
    // the strongest. With 16 GiB both lead to compactText(), so only a kept lightText() makes a
    // difference; with 32 GiB the strongest is moeText().
    return strongest != lightAutomatic(physical).id || (kept && kept->id != strongest);
}

std::optional<Choice> ModelCatalogue::downgradeAutomaticIfNeeded() const {
    double physical = physicalGiB();
    // The person's own pick is never replaced.
    if (chosen(m_settings.text(chosenSetting).value_or(""), physical)) return {};
    // Without persisting, as only the smaller model found below is to be kept.
    auto current = resolveAutomatic(false).id;
    std::optional<Choice> next;
    if (current == moeText().id) {
        // Goes down one step at a time, from moeText() to compactText() to lightText(). From any
        // other model there is no step, and nothing is returned or kept.
        next = fits(compactText(), physical) ? compactText() : lightText();
    } else if (current == compactText().id && fits(lightText(), physical)) {
        next = lightText();
    }
    if (next) keepAutomatic(next->id, physical);
    return next;
}

std::optional<Choice> ModelCatalogue::keptAutomatic(double physicalGiB) const {
    // Compares whole GiB, so 15.6 and 16.2 count as the same computer. A missing setting equals no
    // number. The kept model must also still be on offer, which chosen() checks.
    if (m_settings.integer(resolvedForKey) != std::lround(physicalGiB)) return {};
    return chosen(m_settings.text(resolvedKey).value_or(""), physicalGiB);
}

void ModelCatalogue::keepAutomatic(const QString& id, double physicalGiB) const {
    m_settings.set(resolvedKey, id);
    m_settings.set(resolvedForKey, qint64(std::lround(physicalGiB)));
}

void ModelCatalogue::clearResolvedAutomatic() const {
    m_settings.remove(resolvedKey);
    m_settings.remove(resolvedForKey);
}

} // namespace orvane
