// What the person works with once Orvane is set up: the island and the chat over the client, the key that opens them, and
// what Orvane still needs to be allowed. Main thread.
#pragma once

#include "app/ActivityWatch.h"
#include "app/ChooserWindow.h"
#include "app/Gestures.h"
#include "app/ModelOffer.h"
#include "app/PermissionNotices.h"
#include "app/SendPreviewWindow.h"
#include "app/TabsNotice.h"
#include "app/VaultNotice.h"
#include "base/Lifetime.h"
#include "platform/OwnKey.h"
#include "shell/KernelEventBridge.h"
#include "shell/SpokenRequests.h"
#include "ui/chat/ChatModel.h"
#include "ui/island/IslandController.h"
#include "ui/orb/OrbController.h"

class QQmlEngine;

namespace orvane {

class OrvaneRuntime {
public:
    struct Services {
        OrvaneCore& core;
        QQmlEngine& engine;
        KernelClient& client;
        IslandModel& island;
        ModelOffer& models;
    };

    explicit OrvaneRuntime(Services services);

    IslandController& controller() { return m_controller; }
    VaultNotice& vault() { return m_vault; }
    SpokenReplies& replies() { return m_replies; }
    SpokenRequests& requests() { return m_requests; }
    Gestures& gestures() { return m_gestures; }
    OrbController& orb() { return m_orb; }
    // Opens the chat from anywhere. Nothing while other programs have every key for it.
    const Observable<std::optional<QKeyCombination>>& chatKey() const { return m_chatKey.key(); }
    // The person asked for something that needs the language model.
    std::function<void()> onModelMissing;
    // The person wants to see what Orvane lacks on this desktop.
    std::function<void()> onShowPermissions;
    // The person wants the version of Orvane that was installed meanwhile.
    std::function<void()> onReopen;
    // The person tries their thumb: the next one goes there, and approves nothing. Without a function that is over.
    void testThumb(std::function<void()> onSeen);
    // From now on no key brings anything back, nobody listens, and no hand moves anything.
    void letGo();

private:
    void connectKernel();
    void connectHand();
    void connectIsland();
    void connectChat();
    void connectScreen();
    Task<> bringToSignIn(App app);
    void connectSleep();
    void connectVoice();
    void connectOrb();
    void takeChatKey();
    void act(IslandState::Notice notice);
    // Takes a request; without a model it offers the download instead.
    bool send(const QString& text, RequestChannel channel = RequestChannel::typed);
    std::optional<QString> waitForModel() const;
    AppLanguage language() const { return m_core.kernel->languageMode().language(); }
    void watch(Subscription subscription) { m_subscriptions.push_back(std::move(subscription)); }

    OrvaneCore& m_core;
    KernelClient& m_client;
    IslandModel& m_island;
    ModelOffer& m_models;
    ChatModel m_chat;
    IslandController m_controller;
    VaultNotice m_vault;
    PermissionNotices m_permissions;
    TabsNotice m_tabs;
    SendPreviewWindow m_sendPreview;
    ChooserWindow m_personChooser, m_fileChooser;
    Gestures m_gestures;
    SpokenReplies m_replies;
    SpokenRequests m_requests;
    OrbController m_orb;
    ActivityWatch m_activity;
    KernelEventBridge m_heard;
    Lifetime m_life;
    bool m_isListening = false;
    bool m_hasSpeechModels = false;
    std::vector<Subscription> m_subscriptions;
    OwnKey m_chatKey;
};

} // namespace orvane
