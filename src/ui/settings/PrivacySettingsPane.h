// What Orvane may do with the network, and what it remembers about the person: seen, corrected and erased here.
#pragma once

#include "ui/settings/Pane.h"
#include "ui/settings/SettingsServices.h"

namespace orvane {

class PrivacySettingsPane : public Pane {
public:
    struct Memories {
        bool learns = true;
        // There is a conversation to learn from; it cannot be done while a request runs.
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
        // Sealed, Orvane could not fetch them.
        bool hasModels = true;
        QString searchAddress, musicAddress;
        Memories memories;
    };
    static Form draw(const State& now, AppLanguage language);

    explicit PrivacySettingsPane(SettingsServices services);
    Form form() const override;
    void act(const Act& act) override;

private:
    // Carries out a change of the memories, then shows what is there.
    Task<> change(Task<bool> work, std::stop_token life);
    Task<> storeEdit(std::stop_token life);
    Task<> load(std::stop_token life);
    Task<> learnNow(std::stop_token life);
    Task<> clear(std::stop_token life);
    const MemoryStore::Entry* entry(const QString& item) const;
    void lookForModels();
    AppLanguage language() const { return m_core.kernel->languageMode().language(); }

    SettingsServices m_services;
    OrvaneCore& m_core;
    MemoryStore& m_memory;
    bool m_hasModels = false;
    // The rest of it is asked anew for each form.
    Memories m_memories;
};

} // namespace orvane
