// The chat card: the conversation as rows, newest first, and everything else that it shows. The owner passes in the state
// of the client, and sets functions for what the person does. Main thread.
//
//     ChatModel chat(clock, island);
//     chat.onSend = [&](QString text) { return client.send(text, RequestChannel::typed); };
//     chat.setMessages(client.messages.get());
#pragma once

#include "memory/ChatMessage.h"
#include "memory/ThreadStore.h"
#include "ui/island/IslandModel.h"

#include <QAbstractListModel>

namespace orvane {

class ChatModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    // The text that was typed and not sent.
    Q_PROPERTY(QString input MEMBER m_input WRITE setInput NOTIFY changed)
    Q_PROPERTY(bool canSend READ canSend NOTIFY changed)
    Q_PROPERTY(bool thinking MEMBER m_thinking NOTIFY changed)
    // Something runs that can be stopped.
    Q_PROPERTY(bool active READ isActive NOTIFY changed)
    Q_PROPERTY(bool empty READ isEmpty NOTIFY changed)
    Q_PROPERTY(bool muted MEMBER m_muted NOTIFY changed)
    // If one is false, its button is hidden.
    Q_PROPERTY(bool canMute READ canMute NOTIFY changed)
    Q_PROPERTY(bool canListen READ canListen NOTIFY changed)
    Q_PROPERTY(bool listening MEMBER m_listening NOTIFY changed)
    Q_PROPERTY(bool holdingToTalk MEMBER m_holdingToTalk NOTIFY changed)
    Q_PROPERTY(double bodyMaxHeight READ bodyMaxHeight NOTIFY changed)

    Q_PROPERTY(bool showingHistory READ showsHistory NOTIFY changed)
    Q_PROPERTY(bool confirmingClearAll MEMBER m_confirmingClearAll NOTIFY changed)
    Q_PROPERTY(QVariantList threads READ threads NOTIFY threadsChanged)
    Q_PROPERTY(double historyHeight READ historyHeight NOTIFY changed)

    // The transcript stays with the newest words until the person scrolls away from them.
    Q_PROPERTY(bool followsLatest READ followsLatest NOTIFY changed)

public:
    // A row is "user" or "assistant". The one at the bottom may also be an "approval" that waits, or "working".
    enum Role { KindRole = Qt::UserRole, HtmlRole, StepsRole, SummaryRole, ShowsStepsRole, ApprovalRole };

    ChatModel(Clock& clock, IslandModel& island);

    // Returns whether the text was taken. If not, it stays in the field.
    std::function<bool(QString text)> onSend;
    std::function<void()> onStartListening, onStopAll, onRefreshThreads, onStartNewChat, onClearAllThreads;
    std::function<void(QString thread)> onSelectThread, onDeleteThread;
    std::function<void(bool muted)> onSetMuted;

    void setMessages(const std::vector<ChatMessage>& messages);
    void setThinking(bool thinking);
    void setPendingApproval(std::optional<AgentEvent::AwaitingApproval> waiting);
    void setThreads(std::vector<ThreadStore::Thread> recent, std::optional<QString> active);
    void setMuted(bool muted) { set(m_muted, muted); }
    // Answers then appear at once.
    void setReduceMotion(bool reduces);
    void setListening(bool forCommands, bool holdingToTalk);

    bool canSend() const;
    bool canMute() const;
    bool canListen() const;
    bool isActive() const { return m_thinking || m_island.isSpeaking() || m_pendingApproval; }
    bool isEmpty() const { return rowCount() == 0; }
    bool showsHistory() const { return m_showingHistory && !isActive(); }
    bool followsLatest() const { return m_followsLatest; }
    double bodyMaxHeight() const;
    double historyHeight() const;
    QVariantList threads() const;

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    void setInput(const QString& input) { set(m_input, input); }
    Q_INVOKABLE void send();
    Q_INVOKABLE void copy(int row);
    Q_INVOKABLE void insert(int row);
    Q_INVOKABLE void startListening();
    Q_INVOKABLE void stopAll();
    Q_INVOKABLE void toggleMuted();
    // Closes the drawer, else stops what runs, else closes the chat.
    Q_INVOKABLE void escape();
    Q_INVOKABLE void toggleHistory();
    Q_INVOKABLE void startNewChat();
    Q_INVOKABLE void selectThread(const QString& thread);
    Q_INVOKABLE void deleteThread(const QString& thread);
    // The first press asks, a second one within three seconds deletes.
    Q_INVOKABLE void clearAllThreads();
    // The transcript tells whether its end is in view, and whether the person scrolled it.
    Q_INVOKABLE void scrolled(bool atEnd, bool byPerson);
    Q_INVOKABLE void followLatest() { set(m_followsLatest, true); }
    // Call this when the card appears on the screen.
    Q_INVOKABLE void opened();

Q_SIGNALS:
    void changed();
    void threadsChanged();

private:
    template <class Value>
    void set(Value& member, std::type_identity_t<Value> value) {
        if (member == value) return;
        member = std::move(value);
        Q_EMIT changed();
    }
    // The message of a row, newest first; null for the row of the present work.
    const ChatMessage* message(int row) const;
    // The answer to the last request.
    bool isOutcome(int row) const;
    const std::vector<IslandState::Step>& stepsOf(int row) const;
    void updateActivityRow();
    // Updates the steps of the newest message and of the present work.
    void refreshSteps();
    void closeHistory();
    void reveal(const ChatMessage& answer);
    void revealMore();
    void revealAll();
    void showRevealed(const QUuid& answer);

    Clock& m_clock;
    IslandModel& m_island;

    std::vector<ChatMessage> m_messages;
    // The message that ended the last request. It shows the steps.
    QUuid m_outcome;
    bool m_hasActivityRow = false;
    bool m_thinking = false;
    std::optional<IslandState::Approval> m_pendingApproval;
    std::vector<ThreadStore::Thread> m_threads;
    std::optional<QString> m_activeThread;
    bool m_muted = false;
    bool m_reducesMotion = false;
    bool m_listening = false;
    bool m_holdingToTalk = false;

    QString m_input;
    bool m_showingHistory = false;
    bool m_confirmingClearAll = false;
    bool m_followsLatest = true;
    Subscription m_disarm;

    // The answer that is being written out, and how much of it is on the screen.
    struct Reveal {
        QUuid message;
        qsizetype shown = 0, step = 1, length = 0;
        Subscription next;
    };
    std::optional<Reveal> m_reveal;
};

} // namespace orvane
