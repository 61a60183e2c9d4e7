// The use of the network, and the memories of the person, which can be seen, corrected and erased here.
#pragma once

#include "kernel/OrvaneKernel.h"
#include "models/ModelStatus.h"
#include "ui/settings/Pane.h"

namespace orvane {

class PrivacySettingsPane : public Pane {
public:
    struct Memories {
        bool learns = true;
        // Learning needs a conversation, and is impossible while a request runs.
        bool hasConversation = false;
        bool isBusy = false;
        bool isLearning = false;
        std::vector<MemoryStore::Entry> profile, episodes;
        // The entry that is being edited, and its text so far.
        std::optional<qint64> edited;
        QString editedText;
        bool confirmsClearing = false;
        bool isCleared = false;
        // Why the last change of a memory was not stored.
        QString failure;
    };
    struct State {
        NetworkState network = NetworkState::online;
        // A sealed Orvane could not fetch missing models.
        bool hasModels = true;
        QString searchAddress, musicAddress;
        Memories memories;
    };
    static Form draw(const State& now, AppLanguage language);

    struct Services {
        OrvaneKernel& kernel;
        Settings& settings;
        const ModelStatus& models;
        const ModelCatalogue& catalogue;
        const GatedHubDownloader& downloader;
        // Deletes the conversations that the chat shows, and what still runs in them.
        std::function<void()> onClearThreads;
    };
    explicit PrivacySettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    // Changes the memories, then shows them again.
    Task<> change(Task<bool> work, std::stop_token life);
    Task<> storeEdit(std::stop_token life);
    Task<> load(std::stop_token life);
    Task<> learnNow(std::stop_token life);
    Task<> clear(std::stop_token life);
    const MemoryStore::Entry* entry(const QString& item) const;
    void lookForModels();
    AppLanguage language() const { return m_services.kernel.languageMode().language(); }

    const Services m_services;
    MemoryStore& m_memory;
    bool m_hasModels = false;
    // Everything else is read anew for each form.
    Memories m_memories;
};

} // namespace orvane
