// The island on the screen: its window, which screen it is on, where it takes clicks, and when it has the
// keyboard. Feeds the model with what happens around it. Main thread.
//
//     IslandController controller(island, chat, surroundings);
//     hotKeys.grab(Qt::ALT | Qt::Key_Space, "Open chat", [&] { controller.toggleChat(); });
#pragma once

#include "foundation/LanguageMode.h"
#include "models/ModelStatus.h"
#include "platform/Platform.h"
#include "safety/AirGap.h"
#include "screen/FocusMemory.h"
#include "ui/chat/ChatModel.h"
#include "ui/island/NotchGeometry.h"
#include "ui/window/KeyablePanel.h"

class QQmlEngine;

namespace orvane {

class IslandController : public QObject {
public:
    // These objects must outlive the controller.
    struct Surroundings {
        QQmlEngine& engine;
        Displays& displays;
        Apps& apps;
        FocusMemory& focus;
        NotificationCenter& notifications;
        LanguageMode& language;
        AirGap& airGap;
        // Without it, no downloads are shown.
        ModelStatus* models = nullptr;
    };

    IslandController(IslandModel& island, ChatModel& chat, Surroundings surroundings);

    // Opens it on the screen with the pointer, and gives it the keyboard.
    void openChat();
    // Gives the keyboard back to the app that the person works in.
    void closeChat();
    void toggleChat();

    const std::optional<NotchGeometry>& geometry() const { return m_geometry; }
    // Null while there is no screen.
    KeyablePanel* window() const { return m_window.get(); }

    static std::optional<IslandModel::ModelDownloadProgress> progress(const ModelStatus::State& models,
                                                                      AppLanguage language);
    // "12 min 5 s"
    static QString timeLeft(double seconds, AppLanguage language);

private:
    void relayout(std::optional<QPointF> pointer);
    // At the notch, the pointer brings the island out, or over from another screen.
    void pointerMoved(QPointF pointer);
    void buildWindow();
    // Only the island itself takes clicks, not the rest of its window.
    void takeClicks();
    // Its place in the window once its movement has ended.
    QRectF islandRect() const;

    IslandModel& m_island;
    ChatModel& m_chat;
    Surroundings m_around;
    std::optional<NotchGeometry> m_geometry;
    std::unique_ptr<KeyablePanel> m_window;
    std::vector<Subscription> m_subscriptions;
};

} // namespace orvane
