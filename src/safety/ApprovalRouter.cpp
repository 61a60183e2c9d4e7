/*
 * Passes an approval on to the queue only if the request was noted as read, and works out which
 * request a thumbs-up is meant for. Buttons name their request; a thumbs-up takes it from the
 * preview or else from m_read, newest first. So noteRead must come before any approval.
 */
#include "safety/ApprovalRouter.h"

#include "foundation/OrvaneLog.h"

#include <algorithm>

namespace orvane {

void ApprovalRouter::noteRead(const QUuid& id) {
    const auto& pending = m_approvals.pending();
    // Also drops requests that no longer wait. Reading A, B and then A again leaves B, A.
    std::erase_if(m_read, [&](const QUuid& read) {
        return read == id || !std::ranges::count(pending, read, &ApprovalQueue::Pending::id);
    });
    m_read.push_back(id);
}

bool ApprovalRouter::approve(const QUuid& id, const QString& channel) {
    bool approved = std::ranges::count(m_read, id) && m_approvals.approve(id, channel);
    if (!approved) {
        OrvaneLog::kernel.info("[Kernel] Approval via " + channel
                               + " ignored: too soon after the request appeared, or not read to its end.");
    }
    return approved;
}

bool ApprovalRouter::approvePreviewButton(const QUuid& id) {
    return !m_cameraUsable && approve(id, "preview button (camera unavailable)");
}

ApprovalRouter::ThumbsUpOutcome ApprovalRouter::routeThumbsUp(const ThumbsUpContext& context) {
    using Outcome = ThumbsUpOutcome;
    if (context.testingThumbsInSetup) return Outcome::capturedBySetupTest;
    if (context.previewRequest) {
        // A hidden preview ends the matter: the gesture does not pass to another request.
        if (!context.previewVisibleToPerson) return Outcome::ignoredPreviewNotVisible;
        bool approved = approve(*context.previewRequest, "thumbs-up gesture");
        return approved ? Outcome::approvedSend : Outcome::tooSoonForSend;
    }
    const auto& pending = m_approvals.pending();
    if (pending.empty()) return context.isShowingQuestion ? Outcome::answeredQuestion : Outcome::noOp;
    // Without a visible preview, a thumbs-up approves the request that the person read last. It never approves a dangerous
    // request or one that asks for another channel.
    for (auto read = m_read.rbegin(); read != m_read.rend(); ++read) {
        auto request = std::ranges::find(pending, *read, &ApprovalQueue::Pending::id);
        if (request == pending.end() || request->allowedChannels || request->tier >= SecurityTier::dangerous)
            continue;
        bool approved = approve(*read, "thumbs-up gesture (no preview)");
        // The first match decides, even when it is too soon, so the gesture never falls through to
        // an older request.
        return approved ? Outcome::approvedOrdinary : Outcome::tooSoonForOrdinary;
    }
    return Outcome::tooSoonForOrdinary;
}

} // namespace orvane
