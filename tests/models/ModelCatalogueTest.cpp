/*
 * Checks which text models are offered for a given amount of memory, and which one is taken when
 * nobody has chosen. The first test passes plain numbers to static functions. The others use a
 * catalogue joined to settings and a simulated memory, change one of these and ask again. The
 * catalogue holds on to what it resolved before, so the order of the steps within a test matters.
 */
#include "models/ModelCatalogue.h"
#include "base/Text.h"
#include "desktop/SimulatedMachine.h"

#include <gtest/gtest.h>

#include <limits>

namespace orvane {

// With this much free, the physical memory alone decides a row.
static const double unlimited = std::numeric_limits<double>::infinity();

static QString names(const std::vector<ModelCatalogue::Choice>& models) {
    std::vector<QString> names;
    for (const auto& model : models) names.push_back(model.name);
    return Text::joined(names, ", ");
}

TEST(ModelCatalogue, offersWhatFitsTheComputer) {
    struct Case {
        double physical, available;
        const char* offered;
        const char* automatic;
    };
    // Free memory sways the automatic model but not the offer: at 32 the step from 17.6 to 17.5
    // free gives up the 26B model, though it is still offered. An automatic model exists even
    // where nothing is offered, as at 7.5 and 12.
    for (const auto& [physical, available, offered, automatic] : std::vector<Case>{
             {7.5, unlimited, "", "Qwen 3.5 4B"},
             {8, 1, "Qwen 3.5 4B", "Qwen 3.5 4B"},
             {12, unlimited, "", "Gemma 4 E4B"},
             {16, 2, "Qwen 3.5 4B, Gemma 4 E4B", "Gemma 4 E4B"},
             {18, unlimited, "Qwen 3.5 4B, Qwen 3.5 9B, Gemma 4 E4B", "Gemma 4 E4B"},
             {24, unlimited, "Qwen 3.5 4B, Qwen 3.5 9B, Gemma 4 E4B", "Gemma 4 E4B"},
             {32, 17.6, "Qwen 3.5 4B, Qwen 3.5 9B, Gemma 4 E4B, Gemma 4 26B-A4B", "Gemma 4 26B-A4B"},
             {32, 17.5, "Qwen 3.5 4B, Qwen 3.5 9B, Gemma 4 E4B, Gemma 4 26B-A4B", "Gemma 4 E4B"},
         }) {
        EXPECT_EQ(names(ModelCatalogue::offered(physical)), offered) << physical;
        EXPECT_EQ(ModelCatalogue::defaultText(physical, available).name, automatic) << physical;
    }
    EXPECT_TRUE(ModelCatalogue::usesOCROnlyVision(8, ModelCatalogue::lightText().id));
    EXPECT_FALSE(ModelCatalogue::usesOCROnlyVision(8, ModelCatalogue::compactText().id));
    EXPECT_FALSE(ModelCatalogue::usesOCROnlyVision(16, ModelCatalogue::lightText().id));
}

struct ModelChoiceTest : testing::Test {
    Settings settings;
    SimulatedMemory memory;
    ModelCatalogue catalogue{settings, memory};

    void computerWith(double physicalGiB, double availableGiB) {
        // The multiplication is done in double, so fractions of a GiB survive and 32 GiB does not
        // overflow an int.
        memory.physical = qint64(physicalGiB * (1 << 30));
        memory.available = qint64(availableGiB * (1 << 30));
    }
    QString model() const { return catalogue.defaultText().name; }
};

TEST_F(ModelChoiceTest, followsThePersonThenStaysWithWhatItChose) {
    computerWith(32, 20);
    EXPECT_EQ(model(), "Gemma 4 26B-A4B");
    // What happens to be free later changes nothing, another computer does.
    computerWith(32, 3);
    // Asked for the first time with 3 GiB free, it would be the E4B model; the earlier answer
    // holds.
    EXPECT_EQ(model(), "Gemma 4 26B-A4B");
    computerWith(48, 3);
    EXPECT_EQ(model(), "Gemma 4 E4B");

    settings.set("orvane.model.preferStrongest", true);
    EXPECT_EQ(model(), "Gemma 4 26B-A4B");
    settings.set("orvane.model.preferLight", true);
    // Both preferences are set now, and the light one wins.
    EXPECT_EQ(model(), "Gemma 4 E4B");
    settings.set("orvane.model.chosen", "mlx-community/Qwen3.5-9B-MLX-4bit");
    EXPECT_EQ(model(), "Qwen 3.5 9B");
    // Not on a computer that is too small for it.
    computerWith(16, 10);
    EXPECT_EQ(model(), "Gemma 4 E4B");
}

TEST_F(ModelChoiceTest, stepsDownWhenMemoryIsShort) {
    computerWith(32, 20);
    std::vector<QString> steps;
    // Each call takes one step down and keeps it, until there is nothing smaller and the empty
    // result ends the loop.
    while (auto next = catalogue.downgradeAutomaticIfNeeded()) {
        steps.push_back(next->name);
        EXPECT_EQ(model(), next->name);
    }
    EXPECT_EQ(steps, (std::vector<QString>{"Gemma 4 E4B", "Qwen 3.5 4B"}));

    // Also for somebody who asked for a light model.
    catalogue.clearResolvedAutomatic();
    settings.set("orvane.model.preferLight", true);
    EXPECT_EQ(model(), "Gemma 4 E4B");
    catalogue.downgradeAutomaticIfNeeded();
    EXPECT_EQ(model(), "Qwen 3.5 4B");

    // Where every way leads to one model, nobody is asked what they prefer.
    settings.remove("orvane.model.preferLight");
    computerWith(16, 10);
    EXPECT_FALSE(catalogue.preferencesMatter());
    catalogue.downgradeAutomaticIfNeeded();
    EXPECT_TRUE(catalogue.preferencesMatter());
    computerWith(32, 20);
    // Here the strongest and the lightest way part: 26B against E4B.
    EXPECT_TRUE(catalogue.preferencesMatter());

    // Never away from a choice of the person.
    settings.set("orvane.model.chosen", ModelCatalogue::moeText().id);
    EXPECT_EQ(catalogue.downgradeAutomaticIfNeeded(), std::nullopt);
}

} // namespace orvane
