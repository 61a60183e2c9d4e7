// The ways in which a person answers an approval: the buttons of the island, of the send preview and of the
// Phantom card, and a thumbs-up to the camera. A button answers the request that it was shown for.
#pragma once

#include "safety/ApprovalQueue.h"

namespace orvane {

class ApprovalRouter {
public:
    // What is on the screen at the moment of a thumbs-up.
    struct ThumbsUpContext {
        // The person is trying out the gesture in the set-up.
        bool testingThumbsInSetup = false;
        // The request whose send preview exists, and whether the person can see it.
        std::optional<QUuid> previewRequest;
        bool previewVisibleToPerson = false;
        bool isShowingQuestion = false;
    };
    enum class ThumbsUpOutcome {
        ignoredPreviewNotVisible,
        approvedSend,
        tooSoonForSend,
        capturedBySetupTest,
        approvedOrdinary,
        tooSoonForOrdinary,
        answeredQuestion,
        noOp,
    };

    explicit ApprovalRouter(ApprovalQueue& approvals) : m_approvals(approvals) {}

    // Notes that the person could read everything that the request would do. Nothing else can be approved here.
    void noteRead(const QUuid& id);

    ThumbsUpOutcome routeThumbsUp(const ThumbsUpContext& context);

    // False when it was too soon, the request was not read yet, or it no longer waits.
    bool approveFromNotch(const QUuid& id) { return approve(id, "notch island"); }
    void denyFromNotch(const QUuid& id) { deny(id, "notch island"); }
    bool approveFromPhantomCard(const QUuid& id) { return approve(id, "Phantom card button"); }
    void denyFromPhantomCard(const QUuid& id) { deny(id, "Phantom card button"); }
    // The plain button counts only while the camera cannot see a thumbs-up.
    bool approvePreviewButton(const QUuid& id);
    bool approvePreviewHold(const QUuid& id) { return approve(id, "preview hold-to-confirm"); }
    void denyPreview(const QUuid& id) { deny(id, "send preview"); }

    // Called each time a preview is shown.
    void setCameraUsable(bool usable) { m_cameraUsable = usable; }

private:
    bool approve(const QUuid& id, const QString& channel);
    void deny(const QUuid& id, const QString& channel) { m_approvals.deny(id, "declined via " + channel); }

    ApprovalQueue& m_approvals;
    // The latest is last.
    std::vector<QUuid> m_read;
    bool m_cameraUsable = false;
};

} // namespace orvane
