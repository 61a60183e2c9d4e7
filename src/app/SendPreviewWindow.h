// The last gate before anything leaves the computer in the person's name: shows what waits for approval in a window of its
// own, and takes their answer to just that. Main thread.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/island/IslandModel.h"
#include "ui/send/SendPreviewModel.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class SendPreviewWindow {
public:
    SendPreviewWindow(OrvaneCore& core, QQmlEngine& engine, IslandModel& island);

    // ---- For whoever watches the person's hands

    // The camera saw a thumbs-up: it answers what the person has before them, be it this preview, another approval or a
    // question.
    void thumbsUp();
    // While the person only tries their thumb: it goes there, and answers nothing.
    std::function<void()> onThumbTested;
    // Called with true before a preview: watch for a thumbs-up now, and say whether one can be seen. Called with false
    // when the preview is gone. Without it the person clicks a button.
    std::function<bool(bool needed)> onNeedsCamera;
    // What the camera sees is too dark for a hand.
    void setCameraDark(bool dark) { m_model.setCameraDark(dark); }

    // ---- For others

    // What the preview says, for those who asked by voice.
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
