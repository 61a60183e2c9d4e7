#include "safety/ApprovalRouter.h"

#include "foundation/OrvaneLog.h"

#include <algorithm>

namespace orvane {

bool ApprovalRouter::approve(const QUuid& id, const QString& channel) {
    bool approved = m_approvals.approve(id, channel);
    if (!approved) {
        OrvaneLog::kernel.info("[Kernel] Approval via " + channel
                               + " ignored: too soon after the request appeared.");
    }
    return approved;
}

bool ApprovalRouter::approvePreviewButton(const QUuid& id) {
    return !m_cameraUsable && m_approvals.approve(id, "preview button (camera unavailable)");
}

ApprovalRouter::ThumbsUpOutcome ApprovalRouter::routeThumbsUp(const ThumbsUpContext& context) {
    using Outcome = ThumbsUpOutcome;
    if (context.testingThumbsInSetup) return Outcome::capturedBySetupTest;
    if (context.previewRequest) {
        if (!context.previewVisibleToPerson) return Outcome::ignoredPreviewNotVisible;
        bool approved = m_approvals.approve(*context.previewRequest, "thumbs-up gesture");
        return approved ? Outcome::approvedSend : Outcome::tooSoonForSend;
    }
    const auto& pending = m_approvals.pending();
    if (pending.empty()) return context.isShowingQuestion ? Outcome::answeredQuestion : Outcome::noOp;
    // Without a preview in view, a thumbs-up approves nothing dangerous and nothing that asks for another way.
    auto ordinary = std::find_if(pending.begin(), pending.end(), [](const ApprovalQueue::Pending& request) {
        return !request.allowedChannels && request.tier < SecurityTier::dangerous;
    });
    bool approved =
        ordinary != pending.end() && m_approvals.approve(ordinary->id, "thumbs-up gesture (no preview)");
    return approved ? Outcome::approvedOrdinary : Outcome::tooSoonForOrdinary;
}

} // namespace orvane
