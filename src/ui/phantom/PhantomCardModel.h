// The card beside a region of the screen: it asks for the person's question, and shows how Orvane answers it. Main thread.
//
//     card.onAsk = [&](const QString& question) { return kernel.ask(question, region); };
//     card.begin();
//     …
//     card.apply(event);
#pragma once

#include "base/Clock.h"
#include "foundation/AppLanguage.h"
#include "ui/island/IslandCard.h"

#include <QtQml/qqmlregistration.h>

namespace orvane {

class PhantomCardModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")
    Q_PROPERTY(Phase phase READ phase NOTIFY changed)
    // The answer, what is being done, or why it failed.
    Q_PROPERTY(QString text READ text NOTIFY changed)
    Q_PROPERTY(ApprovalItem approval READ approval NOTIFY changed)
    Q_PROPERTY(bool dangerous READ isDangerous NOTIFY changed)
    Q_PROPERTY(QString question READ question WRITE setQuestion NOTIFY questionChanged)
    // The last question came while Orvane was busy with another.
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)

public:
    enum class Phase { Asking, Reading, Working, Answered, AwaitingApproval, Failed };
    Q_ENUM(Phase)

    explicit PhantomCardModel(Clock& clock) : m_clock(clock) {}

    // False when the question cannot be taken now; it then stays in the field.
    std::function<bool(const QString& question)> onAsk;
    // `onRead`: the person has seen all of the text.
    std::function<void(const QUuid&approval)> onRead, onApprove, onDeny;
    std::function<void()> onDismiss;
    // Goes to the window in which the person decides about what is sent.
    std::function<void()> onGoToPreview;

    // Starts again for another region.
    void begin();
    // Shows an event of the request that the question began.
    void apply(const AgentEvent::Event& event, AppLanguage language);

    Phase phase() const { return m_phase; }
    const QString& text() const { return m_text; }
    const ApprovalItem& approval() const { return m_approval; }
    // Whether the call that waits for approval is dangerous.
    bool isDangerous() const { return m_isDangerous; }
    const QString& question() const { return m_question; }
    void setQuestion(const QString& question);
    bool isBusy() const { return m_isBusy; }

    Q_INVOKABLE void ask();
    Q_INVOKABLE void noteRead();
    Q_INVOKABLE void approve();
    Q_INVOKABLE void deny();
    Q_INVOKABLE void goToPreview();
    Q_INVOKABLE void dismiss();

Q_SIGNALS:
    void changed();
    void questionChanged();

private:
    void show(Phase phase, const QString& text = {});

    Clock& m_clock;
    Phase m_phase = Phase::Asking;
    QString m_text;
    QString m_question;
    ApprovalItem m_approval;
    bool m_isDangerous = false;
    bool m_isBusy = false;
};

} // namespace orvane
