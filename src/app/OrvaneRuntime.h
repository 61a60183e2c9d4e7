// Everything that runs after the setup: the island, the chat, their key, the voice, gestures and the orb. Main thread.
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
    // The key that opens the chat from anywhere; nothing while other programs hold every suitable key.
    const Observable<std::optional<QKeyCombination>>& chatKey() const { return m_chatKey.key(); }
    // The person asked for something that needs the language model.
    std::function<void()> onModelMissing;
    // The person wants to see what Orvane lacks on this desktop.
    std::function<void()> onShowPermissions;
    // The person wants to restart into the newly installed version.
    std::function<void()> onReopen;
    // Starts a test: the next thumbs-up calls `onSeen` and approves nothing. An empty function ends the test.
    void testThumb(std::function<void()> onSeen);
    // Before Orvane quits: releases the keys, the microphone and the camera.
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
