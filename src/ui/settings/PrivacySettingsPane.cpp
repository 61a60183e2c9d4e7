/*
 * Lets the person control the network seal, the search and music addresses, and what Orvane
 * remembers. Settings are written directly, while work on the memory runs in tasks that report
 * back through m_memories and `changed`. change() and clear() both end in load(), which reads the
 * lists again, so the form shows what the store really holds. Each task checks the life token
 * after waiting and before it touches members, as the pane may be deleted meanwhile. form() adds
 * the kernel's live state to a copy of m_memories for every drawing.
 */
#include "ui/settings/PrivacySettingsPane.h"

#include "foundation/LocalTime.h"
#include "foundation/MusicSite.h"
#include "foundation/UserFacingError.h"
#include "web/SearchProvider.h"

namespace orvane {

using Key = L10n::Key;
using Entry = MemoryStore::Entry;

namespace {

Key categoryLabel(MemoryStore::ProfileCategory category) {
    using Category = MemoryStore::ProfileCategory;
    switch (category) {
    case Category::identity:
        return Key::stCatIdentity;
    case Category::preference:
        return Key::stCatPreference;
    case Category::habit:
        return Key::stCatHabit;
    case Category::project:
        return Key::stCatProject;
    case Category::workflow:
        return Key::stCatWorkflow;
    case Category::contact:
        return Key::stCatContact;
    // A category without a case of its own is shown as general.
    default:
        return Key::stCatGeneral;
    }
}

Form::Section network(const PrivacySettingsPane::State& now, const Words& words) {
    // Sealing needs the models to be present, since they could not be fetched afterwards. Opening
    // is possible in either case, so a sealed network never locks its own switch.
    bool isSealed = now.network == NetworkState::sealed, canSeal = isSealed || now.hasModels;
    auto toggle = words.toggle(Key::stSealed, isSealed);
    toggle.enabled = canSeal;
    // The first match wins: missing models come first, then the seal, and only an open network is
    // told apart as online or offline.
    auto footer = !canSeal                              ? Key::stSealNeedsModels
                  : isSealed                            ? Key::stSealedOn
                  : now.network == NetworkState::online ? Key::stSealedOffOnline
                                                        : Key::stSealedOffOffline;
    return {.header = words(Key::stNetwork), .rows = {toggle}, .footer = words(footer)};
}

Form::Section learning(const PrivacySettingsPane::Memories& now, const Words& words) {
    Form::Section section{.header = words(Key::stMemoryHeader),
                          .rows = {words.toggle(Key::stAutoLearnMemory, now.learns)},
                          .footer = words(Key::stAutoLearnMemoryFooter)};
    // The button needs a conversation to learn from. It stays visible but disabled while learning
    // runs or the kernel is busy.
    if (now.hasConversation) {
        auto learn = words.button(Key::stConsolidateNow);
        learn.enabled = !now.isLearning && !now.isBusy;
        auto row = words.buttons({learn});
        if (now.isLearning) row.statuses = {{words(Key::stConsolidating)}};
        section.rows.push_back(row);
    }
    return section;
}

Form::Section profile(const PrivacySettingsPane::Memories& now, const Words& words) {
    // The footer carries the last failure of any work on the memory, including episodes and
    // clearing, because only this section shows it.
    Form::Section section{.header = words(Key::stProfileHeader), .footer = now.failure};
    if (now.profile.empty()) section.rows = {Words::note(words(Key::stProfileEmpty))};
    for (const Entry& entry : now.profile) {
        Form::Row row{
            .key = Key::stProfileEdit,
            .item = QString::number(entry.id),
            .title = entry.subject,
            .badge = words(categoryLabel(entry.category)),
            .detail = entry.content,
            .buttons = {{.key = Key::stProfilePin,
                         .text = words(Key::stProfilePin),
                         .icon = entry.pinned ? "pin.fill" : "pin"},
                        {.key = Key::stProfileEdit, .text = words(Key::stProfileEdit), .icon = "pencil"},
                        words.trash(Key::stProfileDelete, Key::stProfileDelete)}};
        section.rows.push_back(row);
        // An empty `edited` equals no id, so at most the one open entry gets the extra row below.
        if (now.edited != entry.id) continue;
        // The field and its button share one key. act() tells typing from pressing by whether the
        // act carries text.
        section.rows.push_back(
            {.key = Key::stProfileSave,
             .item = row.item,
             .control = Form::Field{now.editedText, entry.subject},
             .buttons = {{.key = Key::stProfileSave, .text = words(Key::stProfileSave), .prominent = true}}});
    }
    return section;
}

Form::Section episodes(const std::vector<Entry>& episodes, const Words& words) {
    Form::Section section{.header = words(Key::stEpisodeHeader)};
    if (episodes.empty()) section.rows = {Words::note(words(Key::stEpisodeEmpty))};
    for (const Entry& entry : episodes) {
        auto local = entry.createdAt.toLocalTime();
        section.rows.push_back({.item = QString::number(entry.id),
                                .title = LocalTime::spoken(local, local, words.language),
                                .detail = entry.content,
                                .buttons = {words.trash(Key::stEpisodeDelete, Key::stEpisodeDelete)}});
    }
    return section;
}

Form::Section clearing(const PrivacySettingsPane::Memories& now, const Words& words) {
    // This button only brings up the question; the clearing itself hangs on stClearMemoryAction,
    // the key of the question.
    auto clear = words.button(Key::stClearMemory);
    clear.destructive = true;
    Form::Section section{.rows = {words.buttons({clear})}, .footer = words(Key::stClearMemoryFooter)};
    if (now.isCleared) section.rows.push_back(Words::note(words(Key::stClearMemoryDone)));
    return section;
}

} // namespace

Form PrivacySettingsPane::draw(const State& now, AppLanguage language) {
    const Words words{language};
    const auto& memories = now.memories;
    Form form{
        .sections = {
            network(now, words),
            {.header = words(Key::stSearch),
             .rows = {words.row(Key::stSearchAddress,
                                Form::Field{now.searchAddress, "https://search.example/search?q={query}"})},
             .footer = words(Key::stSearchFooter)},
            {.header = words(Key::stMusic),
             .rows = {words.row(Key::stMusicAddress, Form::Field{now.musicAddress, "https://music.example"})},
             .footer = words(Key::stMusicFooter)},
            learning(memories, words),
            profile(memories, words),
            episodes(memories.episodes, words),
            clearing(memories, words)}};
    // The question stays in each new form until an answer resets the flag.
    if (memories.confirmsClearing) {
        form.question = {.key = Key::stClearMemoryAction,
                         .title = words(Key::stClearMemoryConfirm),
                         .text = words(Key::stClearMemoryConfirmBody),
                         .yes = words(Key::stClearMemoryAction),
                         .no = words(Key::stCancel),
                         .destructive = true};
    }
    return form;
}

PrivacySettingsPane::PrivacySettingsPane(Services services)
    : m_services(std::move(services)), m_memory(m_services.kernel.memory()) {
    auto& kernel = m_services.kernel;
    follow(m_services.settings);
    follow(kernel.airGap());
    follow(kernel.state());
    follow(kernel.conversations().activeThread());
    // A plain follow() would not do here: the presence of the models must be looked up before the
    // form is drawn again.
    watch(m_services.models.observe([this](auto&) {
        lookForModels();
        changed.send();
    }));
    lookForModels();
    spawn(load(life()), "Reading the memory");
}

void PrivacySettingsPane::lookForModels() {
    // The result is kept in a member, so that form() need not repeat the lookup for every drawing.
    m_hasModels = AirGap::modelsArePresent(m_services.catalogue, m_services.downloader,
                                           [this] { return m_services.models.state().speechModelsReady; });
}

Form PrivacySettingsPane::form() const {
    auto& kernel = m_services.kernel;
    State now{.network = kernel.airGap().networkState(),
              .hasModels = m_hasModels,
              .searchAddress = m_services.settings.text(SearchProvider::setting).value_or(""),
              .musicAddress = m_services.settings.text(MusicSite::setting).value_or(""),
              .memories = m_memories};
    // These three come fresh from the kernel and go only into the copy, so the values in
    // m_memories are not to be relied on.
    now.memories.learns = kernel.conversations().learns();
    now.memories.hasConversation = !kernel.conversations().activeThread().get().isEmpty();
    now.memories.isBusy = kernel.isBusy();
    return draw(now, language());
}

const Entry* PrivacySettingsPane::entry(const QString& item) const {
    // Returns null for an entry that is no longer in the list, and the callers then ignore the
    // press. The pointer goes into m_memories.profile and becomes invalid when load() replaces it,
    // so it must not be kept across a wait.
    auto found = std::ranges::find(m_memories.profile, item.toLongLong(), &Entry::id);
    return found == m_memories.profile.end() ? nullptr : &*found;
}

void PrivacySettingsPane::act(const Act& act) {
    // Text that is not a number gives 0, which does no harm because only the cases for memory
    // entries use the id.
    qint64 id = act.item.toLongLong();
    switch (act.key) {
    case Key::stSealed:
        return m_services.kernel.airGap().set(act.on() ? AirGap::Mode::sealed : AirGap::Mode::open);
    case Key::stSearchAddress:
        return m_services.settings.set(SearchProvider::setting, act.text());
    case Key::stMusicAddress:
        return m_services.settings.set(MusicSite::setting, act.text());
    case Key::stAutoLearnMemory:
        m_services.settings.set(Conversations::learnsSetting, act.on());
        // The last conversation may still be waiting to be learnt from.
        if (!act.on()) m_services.kernel.conversations().cancelLearning();
        return;
    case Key::stConsolidateNow:
        return spawn(learnNow(life()), "Learning from this conversation");
    case Key::stProfilePin:
        // The new value is the opposite of what the person saw, taken from the loaded list.
        if (auto* pressed = entry(act.item))
            spawn(change(m_memory.setPinned(id, !pressed->pinned), life()), "Pinning a memory");
        return;
    case Key::stProfileEdit:
        // Pressing edit on the open entry closes it again. Pressing it on another moves the field
        // there and starts with that entry's stored text, dropping what was typed before.
        if (auto* pressed = entry(act.item); pressed && m_memories.edited != id) {
            m_memories.edited = id;
            m_memories.editedText = pressed->content;
        } else {
            m_memories.edited.reset();
        }
        return;
    case Key::stProfileSave:
        // An act with text comes from the field and is only remembered, so the next drawing keeps
        // it. The button carries no text and starts the storing.
        if (auto* text = std::get_if<QString>(&act.value)) {
            m_memories.editedText = *text;
        } else {
            spawn(storeEdit(life()), "Storing an edited memory");
        }
        return;
    case Key::stProfileDelete:
    case Key::stEpisodeDelete:
        return spawn(change(m_memory.forget(id), life()), "Forgetting a memory");
    case Key::stClearMemory:
    case Key::stCancel:
        // One line serves both keys: clearing raises the question and cancelling takes it away.
        m_memories.confirmsClearing = act.key == Key::stClearMemory;
        return;
    case Key::stClearMemoryAction:
        m_memories.confirmsClearing = false;
        return spawn(clear(life()), "Clearing the memory");
    default:
        return;
    }
}

Task<> PrivacySettingsPane::load(std::stop_token life) {
    // The reference and the language are taken before the first wait, so that nothing up to the
    // token check goes through the pane.
    auto& memory = m_memory;
    auto spoken = language();
    std::vector<Entry> profile, episodes;
    QString failure;
    try {
        // Each list is limited to 50 entries. If reading the episodes fails, the profile that was
        // already read is still shown, next to the failure.
        profile = co_await memory.profile({}, 50);
        episodes = co_await memory.episodes(50);
    } catch (const Error&) {
        failure = UserFacingError::message(std::current_exception(), spoken);
    }
    if (life.stop_requested()) co_return;
    // An empty result must not erase the failure that change() or clear() stored just before
    // calling this.
    if (!failure.isEmpty()) m_memories.failure = failure;
    m_memories.profile = std::move(profile);
    m_memories.episodes = std::move(episodes);
    changed.send();
}

Task<> PrivacySettingsPane::change(Task<bool> work, std::stop_token life) {
    QString failure;
    auto spoken = language();
    try {
        co_await work;
    } catch (const Error&) {
        failure = UserFacingError::message(std::current_exception(), spoken);
    }
    if (life.stop_requested()) co_return;
    // Also assigned when empty, which removes the message of an earlier action. It must happen
    // before load(), which only overwrites it if reading fails too.
    m_memories.failure = failure;
    co_await load(life);
}

// The text stays in its field until it is stored.
Task<> PrivacySettingsPane::storeEdit(std::stop_token life) {
    // Keeps the id from the moment of pressing, because the person may open another entry during
    // the wait.
    auto edited = m_memories.edited;
    auto text = m_memories.editedText.trimmed();
    // Blank text is not stored; the field closes and the entry keeps its old content.
    if (edited && !text.isEmpty()) {
        co_await change(m_memory.updateEntry(*edited, text), life);
        // After a failure the field stays open with the person's text, so they can try again.
        if (life.stop_requested() || !m_memories.failure.isEmpty()) co_return;
    }
    // Closes the field only if it still belongs to the stored entry: if 7 was stored while the
    // person opened 9, the field of 9 stays.
    if (m_memories.edited == edited) m_memories.edited.reset();
    changed.send();
}

Task<> PrivacySettingsPane::learnNow(std::stop_token life) {
    // A second press while learning runs ends here, as the flag is already set.
    if (std::exchange(m_memories.isLearning, true)) co_return;
    // Taken before the wait, because the unloading below must be scheduled even if the pane is
    // gone.
    auto& kernel = m_services.kernel;
    co_await kernel.conversations().consolidateNow();
    // Learning may have loaded the model.
    kernel.scheduleUnload();
    if (life.stop_requested()) co_return;
    co_await load(life);
    if (life.stop_requested()) co_return;
    // Reset only after the lists are loaded, so the button comes back together with what was
    // learnt. load() waits too, hence the second check above.
    m_memories.isLearning = false;
    changed.send();
}

Task<> PrivacySettingsPane::clear(std::stop_token life) {
    auto& conversations = m_services.kernel.conversations();
    auto& memory = m_memory;
    auto spoken = language();
    // Otherwise a memory that is being learnt now would appear after the clearing.
    conversations.cancelLearning();
    // Also clears the chat, including a request that still runs.
    m_services.onClearThreads();
    QString failure;
    try {
        // If removing the conversations throws, the memories are left alone and the failure is
        // shown.
        co_await conversations.removeAll();
        co_await memory.forgetEverything();
        // Conversations can remain without an exception; this check turns that into a failure too,
        // so the pane does not claim success.
        if (!conversations.recent().get().empty()) failure = L10n::text(Key::errGeneric, spoken);
    } catch (const Error&) {
        failure = UserFacingError::message(std::current_exception(), spoken);
    }
    if (life.stop_requested()) co_return;
    // The entry under the open field may no longer exist.
    m_memories.edited.reset();
    m_memories.failure = failure;
    // The note that everything is cleared appears only without a failure. The lists are read again
    // in both cases, since part of the memory may be gone.
    m_memories.isCleared = failure.isEmpty();
    co_await load(life);
}

} // namespace orvane
