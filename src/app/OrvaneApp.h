// The running application: the island and the chat over the kernel, the key that opens them, the icon beside the clock, and
// an orderly end. Main thread.
#pragma once

#include "app/AlarmBell.h"
#include "app/MenuBarExtraController.h"
#include "shell/KernelClient.h"
#include "shell/KernelEventBridge.h"
#include "shell/OrvaneCore.h"
#include "ui/chat/ChatModel.h"
#include "ui/island/IslandController.h"

#include <QQmlEngine>

namespace orvane {

class OrvaneApp {
public:
    explicit OrvaneApp(OrvaneCore& core);

    // Ends the application once nothing runs any more, at the latest after a few seconds.
    void quit();

private:
    void connectIsland();
    void connectChat();
    void followDesktop();
    void connectKernel();
    void grabChatKey();
    void act(IslandState::Notice notice);
    Task<> askForPermission(SystemPermission permission);
    void clearGrantedNotices();
    Task<> askForKeychain();
    void showVault(const SecretVault::Status& status);
    // Takes a request; without a model it offers the download instead.
    bool send(const QString& text, RequestChannel channel);
    void offerModel();
    Task<> loadModel();
    Task<> start();
    void beginJobs();
    void tellWhereSecretsAre();
    Task<> shutDown();

    OrvaneCore& m_core;
    OrvaneKernel& m_kernel;
    KernelClient m_client;
    QQmlEngine m_engine;
    IslandModel m_island;
    ChatModel m_chat;
    IslandController m_controller;
    MenuBarExtraController m_menuBar;
    AlarmBell m_alarms{m_core, m_island};
    KernelEventBridge m_events{
        m_kernel,
        {.island = [this](const AgentEvent::Event& event) { m_island.apply(IslandState::Event{event}); },
         .chat = [this](const AgentEvent::Event& event) { m_client.handleKernelEvent(event); }}};
    std::vector<Subscription> m_subscriptions;
    Subscription m_chatKey;
    bool m_isQuitting = false;
};

} // namespace orvane
