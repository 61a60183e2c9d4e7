// The language models that Orvane can run, and which fit this computer. Counts a gigabyte of download as a GiB.
//
//     QString model = catalogue.text();                  // the person's choice, else the automatic one
//     if (catalogue.hardwareTier() == HardwareTier::light) …
#pragma once

#include "base/Settings.h"
#include "platform/Memory.h"

namespace orvane {

class ModelCatalogue {
public:
    struct Choice {
        // The model's identity everywhere: in settings, in the manifest, in the log.
        QString id;
        double gigabytes = 0;
        QString note;
        QString name;
        // How many of 3 tasks in Vietnamese and of 6 emails it did well.
        struct Score {
            int vietnamese, emails;
            bool operator==(const Score&) const = default;
        };
        // Nothing when it was not measured.
        std::optional<Score> score;
        bool operator==(const Choice&) const = default;
    };
    enum class HardwareTier { light, standard, strong };

    // The person's wish: one model by its id, or the preference when Orvane chooses.
    static constexpr auto chosenSetting = "orvane.model.chosen",
                          preferLightSetting = "orvane.model.preferLight",
                          preferStrongestSetting = "orvane.model.preferStrongest";

    static const Choice& compactText();
    static const Choice& moeText();
    static const Choice& lightText();
    static const Choice& separateVision();
    static const std::vector<Choice>& selectable();

    ModelCatalogue(Settings& settings, const Memory& memory) : m_settings(settings), m_memory(memory) {}

    // The text model in use. Stores an automatic choice, so that it does not change with free memory. Main thread.
    Choice defaultText() const { return resolveAutomatic(true); }
    QString text() const { return defaultText().id; }
    // Reads pictures for a text model that cannot.
    QString vision() const { return separateVision().id; }
    // Like `defaultText`, but stores the automatic choice only when asked to.
    Choice resolveAutomatic(bool persist) const;
    // Whether preferring a light or the strongest model changes the choice on this computer.
    bool preferencesMatter() const;

    // After critical memory pressure: the next smaller model, unless the person chose one. Nothing when there is none.
    std::optional<Choice> downgradeAutomaticIfNeeded() const;
    void clearResolvedAutomatic() const;

    double physicalGiB() const;
    // Infinite when the computer does not tell.
    double availableGiB() const;
    HardwareTier hardwareTier() const { return hardwareTier(physicalGiB()); }
    std::vector<Choice> offered() const { return offered(physicalGiB()); }

    // "mlx-community/Qwen3.5-4B" becomes "Qwen3.5-4B".
    static QString name(const QString& id);
    // The rules for any computer.
    static HardwareTier hardwareTier(double physicalGiB);
    static bool handlesVision(const QString& id);
    static bool fits(const Choice& choice, double physicalGiB);
    // The selectable models that fit, smallest first.
    static std::vector<Choice> offered(double physicalGiB);
    static std::optional<Choice> chosen(const QString& id, double physicalGiB);
    static Choice defaultText(double physicalGiB, double availableGiB);
    // Pictures are read by text recognition alone, as there is no room for a model that sees.
    static bool usesOCROnlyVision(double physicalGiB, const QString& textModel);

private:
    std::optional<Choice> keptAutomatic(double physicalGiB) const;
    void keepAutomatic(const QString& id, double physicalGiB) const;

    Settings& m_settings;
    const Memory& m_memory;
};

QString rawValue(ModelCatalogue::HardwareTier tier);

} // namespace orvane
