// The last check before anything is sent in the person's name: shows what waits for approval in a window of its own, and
// applies the answer to exactly that. Main thread.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"
#include "ui/send/SendPreviewModel.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class SendPreviewWindow {
public:
    SendPreviewWindow(OrvaneCore& core, QQmlEngine& engine, IslandModel& island);

    // ---- The thumbs-up

    // The camera saw a thumbs-up. It answers what the person is being asked: this preview, another approval or a question.
    void thumbsUp();
    // While this is set, a thumbs-up is only a test and answers nothing.
    std::function<void()> onThumbTested;
    // Called with true before a preview opens, to watch for a thumbs-up; returns whether one can be seen. Called with false
    // when the preview closes. Without this function the person clicks a button.
    std::function<bool(bool needed)> onNeedsCamera;
    // The camera's picture is too dark to show a hand.
    void setCameraDark(bool dark) { m_model.setCameraDark(dark); }

    // ---- For others

    // Speaks the preview to a person who asked by voice.
    std::function<void(const QString& text)> onSpeak;
    // The files that were attached for the request, by name, with their paths.
    std::function<SendPreviewModel::AttachedFiles()> attachedFiles;

private:
    void present(const AgentEvent::AwaitingApproval& waiting);
    void close();
    void answerThumb();
    bool isInFrontOfPerson() const { return m_panel && m_model.preview() && m_panel->isInFrontOfPerson(); }

    OrvaneCore& m_core;
    QQmlEngine& m_engine;
    IslandModel& m_island;
    SendPreviewModel m_model;
    std::unique_ptr<KeyablePanel> m_panel;
    Subscription m_events, m_approvals, m_question;
};

} // namespace orvane
