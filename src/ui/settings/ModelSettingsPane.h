// The language model: the choice, its state, how long it stays in memory, and the files on the disk.
#pragma once

#include "kernel/OrvaneKernel.h"
#include "ui/settings/ModelStateRow.h"
#include "ui/settings/Pane.h"

namespace orvane {

class ModelSettingsPane : public Pane {
public:
    struct State {
        ModelStateRow model;
        double physicalGiB = 16;
        // Infinite when the computer does not tell.
        double availableGiB = 8;
        // The models that fit in this computer, and which of them are on the disk.
        std::vector<ModelCatalogue::Choice> offered;
        std::set<QString> downloaded;
        // The person's choice; empty for the automatic one.
        QString chosen;
        bool prefersStrongest = false, prefersLight = false;
        // Whether the preferences change the automatic choice on this computer.
        bool preferencesMatter = true;
        // The model that the settings ask for, which may not be the one in use.
        QString wanted;
        bool canReopen = true;
        qint64 unloadAfter = 15;
        bool reusesPrefix = true;
        std::optional<qint64> freeSpace;
        bool isSealed = false;
        std::optional<ModelStorage::Summary> storage;
    };
    static Form draw(const State& now, AppLanguage language);

    struct Services {
        OrvaneKernel& kernel;
        Settings& settings;
        ModelCatalogue& catalogue;
        ModelStatus& models;
        const GatedHubDownloader& downloader;
        const ModelStorage& storage;
        InferenceProvider& provider;
        // Fetches the missing models and loads them.
        std::function<void()> onLoadModels;
        // Quits and starts again. False if that is impossible; Orvane then keeps running.
        std::function<bool()> onReopen;
    };
    explicit ModelSettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    // Stores a choice and applies it.
    void choose(const QString& key, JsonValue value);
    Task<> measure(std::stop_token life);
    Task<> remove(QString model, std::stop_token life);

    const Services m_services;
    std::optional<qint64> m_freeSpace;
    std::optional<ModelStorage::Summary> m_storage;
};

} // namespace orvane
