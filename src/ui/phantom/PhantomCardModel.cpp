/*
 * Takes one question from typing to its answer as a small set of phases. ask() hands the question
 * to onAsk, and apply() turns the events that follow into a phase and a text. Both go through
 * show(), which emits one signal after its fields are set. The person's decisions leave through
 * callbacks that carry the stored approval's id; an unset callback makes the action do nothing.
 */
#include "ui/phantom/PhantomCardModel.h"

#include "foundation/L10n.h"

namespace orvane {

// Clears the busy flag with each phase it shows, so ask() has to set that flag after calling this.
void PhantomCardModel::show(Phase phase, const QString& text) {
    m_phase = phase;
    m_text = text;
    m_isBusy = false;
    Q_EMIT changed();
}

void PhantomCardModel::begin() {
    setQuestion({});
    show(Phase::Asking);
}

void PhantomCardModel::setQuestion(const QString& question) {
    if (std::exchange(m_question, question) != question) Q_EMIT questionChanged();
}

void PhantomCardModel::ask() {
    // The field keeps its spaces; the copy that is sent is trimmed, and a question of spaces alone
    // is not sent.
    auto question = m_question.trimmed();
    if (question.isEmpty() || !onAsk) return;
    // The first events of the request may come before `onAsk` returns.
    show(Phase::Reading);
    if (onAsk(question)) return;
    show(Phase::Asking);
    m_isBusy = true;
    Q_EMIT changed();
}

void PhantomCardModel::noteRead() {
    if (m_phase == Phase::AwaitingApproval && onRead) onRead(m_approval.id);
}

void PhantomCardModel::approve() {
    // deny() does not look at approvesHere, so a call that cannot be approved on this card can
    // still be refused.
    if (m_phase == Phase::AwaitingApproval && m_approval.approvesHere && onApprove) onApprove(m_approval.id);
}

void PhantomCardModel::deny() {
    if (m_phase == Phase::AwaitingApproval && onDeny) onDeny(m_approval.id);
}

void PhantomCardModel::goToPreview() {
    if (onGoToPreview) onGoToPreview();
}

void PhantomCardModel::dismiss() {
    if (onDismiss) onDismiss();
}

void PhantomCardModel::apply(const AgentEvent::Event& event, AppLanguage language) {
    using namespace AgentEvent;
    // During Reading this event changes nothing: the card goes on showing that phase until an
    // event of another kind comes.
    if (std::holds_alternative<Thinking>(event)) {
        // The text of this event is for developers.
        if (m_phase != Phase::Reading) show(Phase::Working, L10n::text(L10n::Key::thinking, language));
    } else if (auto* progress = std::get_if<Progress>(&event)) {
        show(Phase::Working, progress->text);
    } else if (auto* waiting = std::get_if<AwaitingApproval>(&event)) {
        // The approval and the danger flag are set before show(), because its signal makes the
        // view read them together with the phase. A call without a tool does not count as
        // dangerous.
        m_approval = ApprovalItem::of(IslandState().approvalOf(*waiting, m_clock.now()), language);
        m_isDangerous = waiting->tool && waiting->tool->tier >= SecurityTier::dangerous;
        show(Phase::AwaitingApproval);
    } else if (auto* started = std::get_if<ToolStarted>(&event)) {
        show(Phase::Working, StepTexts::step(natureOf(started->tool), language));
    } else if (std::holds_alternative<ToolFinished>(event)) {
        show(Phase::Working, L10n::text(L10n::Key::thinking, language));
    } else if (auto* draft = std::get_if<AnswerDraft>(&event)) {
        show(Phase::Answered, draft->text);
    } else if (auto* answer = std::get_if<Answer>(&event)) {
        show(Phase::Answered, answer->text);
    } else if (auto* failed = std::get_if<Failed>(&event)) {
        show(Phase::Failed, forPeople(*failed, language));
    }
}

} // namespace orvane
