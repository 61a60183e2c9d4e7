/*
 * Presents the conversation as a flat list with the newest message first, plus an optional row 0
 * for running work or a waiting approval. Messages are stored oldest first, so m_hasActivityRow
 * shifts each conversion between row and message and has to match the rows announced to the view.
 * The setters take in outside state and emit the row changes, while data() computes texts and
 * steps on demand from the messages, the island's state and a running reveal. What the person does
 * goes out through the functions that the owner has set.
 */
#include "ui/chat/ChatModel.h"

#include "base/Text.h"
#include "foundation/Figures.h"
#include "ui/island/Markdown.h"

namespace orvane {

using L10n::Key;

// Limits what is shown of the person's own messages. A pasted book would take seconds to draw each time the chat opens.
static constexpr int mostOwnText = 5'000;

ChatModel::ChatModel(Clock& clock, IslandModel& island) : m_clock(clock), m_island(island) {
    // The chat also shows the island's language, steps and speech.
    connect(&island, &IslandModel::changed, this, [this] {
        // showsHistory() already hides the drawer during activity. Clearing the flag as well keeps
        // the drawer from coming back by itself when the activity ends.
        if (isActive()) m_showingHistory = false;
        refreshSteps();
        Q_EMIT changed();
        // The thread list holds texts in the island's language, such as the title of an untitled
        // chat and the dates, so it is read again too.
        Q_EMIT threadsChanged();
    });
}

// ---- What the client knows

void ChatModel::setMessages(const std::vector<ChatMessage>& messages) {
    // Counts the leading messages whose ids match. With A, B held and A, B, C passed in, known is
    // 2 and only C is inserted. If a held message is missing or replaced, known stays below the
    // held size and the whole list is reset.
    size_t known = 0;
    while (known < m_messages.size() && known < messages.size() && m_messages[known].id == messages[known].id)
        ++known;
    if (known < m_messages.size()) {
        // Another conversation.
        beginResetModel();
        m_messages = messages;
        m_reveal.reset();
        m_followsLatest = true;
        endResetModel();
        Q_EMIT changed();
        return;
    }
    for (size_t i = 0; i < known; ++i) {
        if (m_messages[i] == messages[i]) continue;
        m_messages[i] = messages[i];
        // The newest known message has i = known - 1 and sits right after the activity row. With
        // three known messages and an activity row, i = 2 is row 1 and i = 0 is row 3. This holds
        // only before the insertion below, which moves these rows down.
        QModelIndex row = index(m_hasActivityRow + int(known - 1 - i));
        Q_EMIT dataChanged(row, row, {HtmlRole});
    }
    if (messages.size() == known) return;

    // New messages go in at the top of the list, below the activity row if there is one. Two new
    // messages with an activity row take rows 1 and 2.
    beginInsertRows({}, m_hasActivityRow, m_hasActivityRow + int(messages.size() - known) - 1);
    m_messages.insert(m_messages.end(), messages.begin() + qsizetype(known), messages.end());
    // Only a finished answer that has just come is written out. A streamed answer was already seen, and the answers of a
    // reopened conversation are old.
    const ChatMessage& newest = m_messages.back();
    // Has to run before endInsertRows(), so that a view that reads the new row at once gets the
    // first piece and not the whole answer. With known at 0 the list was empty before, so nothing
    // is written out.
    if (known > 0 && newest.role == ChatMessage::MessageRole::assistant && !newest.isDraft) reveal(newest);
    endInsertRows();
    if (known > 0) {
        // The message that used to be the newest now sits below the inserted ones. isOutcome()
        // accepts only the newest message, so this row may have lost its steps and summary.
        QModelIndex before = index(m_hasActivityRow + int(messages.size() - known));
        Q_EMIT dataChanged(before, before, {StepsRole, SummaryRole, ShowsStepsRole});
    }
    Q_EMIT changed();
}

void ChatModel::setThinking(bool thinking) {
    if (std::exchange(m_thinking, thinking) == thinking) return;
    if (thinking) {
        m_showingHistory = false;
    } else if (!m_messages.empty()) {
        // Set before the updates below, because the view reads the steps again through
        // isOutcome(), which compares with this id.
        m_outcome = m_messages.back().id;
    }
    updateActivityRow();
    refreshSteps();
}

void ChatModel::setPendingApproval(std::optional<AgentEvent::AwaitingApproval> waiting) {
    m_pendingApproval.reset();
    if (waiting) {
        m_pendingApproval = m_island.state().approvalOf(*waiting, m_clock.now());
        m_showingHistory = false;
    }
    updateActivityRow();
}

// Adds, removes or redraws row 0, so that it exists exactly while there is thinking or a waiting
// approval. The flag changes between the begin and end calls because rowCount() and message() both
// count with it.
void ChatModel::updateActivityRow() {
    bool wanted = m_thinking || m_pendingApproval;
    if (wanted == m_hasActivityRow) {
        if (wanted) Q_EMIT dataChanged(index(0), index(0));
    } else if (wanted) {
        beginInsertRows({}, 0, 0);
        m_hasActivityRow = true;
        endInsertRows();
    } else {
        beginRemoveRows({}, 0, 0);
        m_hasActivityRow = false;
        endRemoveRows();
    }
    Q_EMIT changed();
}

void ChatModel::setThreads(std::vector<ThreadStore::Thread> recent, std::optional<QString> active) {
    m_threads = std::move(recent);
    m_activeThread = std::move(active);
    Q_EMIT changed();
    Q_EMIT threadsChanged();
}

void ChatModel::setReduceMotion(bool reduces) {
    m_reducesMotion = reduces;
    // An answer that is half written out is completed now and not at the next tick.
    if (reduces && m_reveal) revealAll();
}

void ChatModel::setListening(bool forCommands, bool holdingToTalk) {
    set(m_listening, forCommands);
    set(m_holdingToTalk, holdingToTalk);
}

// ---- The rows

int ChatModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : m_hasActivityRow + int(m_messages.size());
}

QHash<int, QByteArray> ChatModel::roleNames() const {
    return {{KindRole, "kind"},
            {HtmlRole, "html"},
            {StepsRole, "steps"},
            {SummaryRole, "summary"},
            {ShowsStepsRole, "showsSteps"},
            {ApprovalRole, "approval"}};
}

const ChatMessage* ChatModel::message(int row) const {
    // Reverses the order and skips the activity row. With three messages and an activity row, row
    // 1 gives place 2, the newest, and row 3 gives place 0. Row 4 gives -1 and so null.
    qsizetype place = qsizetype(m_messages.size()) - 1 - (row - m_hasActivityRow);
    return row < m_hasActivityRow || place < 0 ? nullptr : &m_messages[size_t(place)];
}

bool ChatModel::isOutcome(int row) const {
    const auto* shown = message(row);
    return shown && shown == &m_messages.back() && shown->id == m_outcome;
}

const std::vector<IslandState::Step>& ChatModel::stepsOf(int row) const {
    // Static, because the function returns a reference and it has to outlive the call.
    static const std::vector<IslandState::Step> none;
    // A row without a message is the present work, which shows the steps under way. Of the
    // messages, only the outcome has steps.
    if (!message(row)) return m_island.state().steps;
    return isOutcome(row) ? m_island.state().lastSteps : none;
}

QVariant ChatModel::data(const QModelIndex& index, int role) const {
    int row = index.row();
    const ChatMessage* shown = message(row);
    switch (role) {
    case KindRole:
        if (!shown) return m_pendingApproval ? "approval" : "working";
        return shown->role == ChatMessage::MessageRole::user ? "user" : "assistant";
    case HtmlRole:
        if (!shown) {
            auto* working = m_island.state().phaseAs<IslandState::Working>();
            return working ? working->step : L10n::text(Key::thinking, m_island.language());
        }
        if (shown->role == ChatMessage::MessageRole::user)
            return Markdown::page({{.text = Text::shortened(shown->content, mostOwnText)}});
        // The cut is made in the source text before it is turned into formatted text, so each tick
        // formats the visible beginning anew.
        return Markdown::page(Markdown::attributed(m_reveal && m_reveal->message == shown->id
                                                       ? Text::first(shown->content, m_reveal->shown)
                                                       : shown->content));
    case StepsRole:
        return StepItem::listOf(stepsOf(row));
    case SummaryRole:
        // The summary stays empty for a message without steps, unless the island shows the last
        // steps under it.
        if (stepsOf(row).empty() && !data(index, ShowsStepsRole).toBool()) return QString();
        return StepItem::summary(stepsOf(row), m_island.language());
    case ShowsStepsRole:
        return isOutcome(row) && m_island.state().showsLastSteps;
    case ApprovalRole:
        // Never null, because the view draws a row once more before it changes.
        return QVariant::fromValue(
            m_pendingApproval ? ApprovalItem::of(*m_pendingApproval, m_island.language()) : ApprovalItem());
    }
    return {};
}

void ChatModel::refreshSteps() {
    if (m_hasActivityRow) Q_EMIT dataChanged(index(0), index(0), {HtmlRole, StepsRole, ApprovalRole});
    if (!m_messages.empty()) {
        // The flag serves as the row number here: the newest message is row 1 below an activity
        // row, else row 0.
        QModelIndex newest = index(m_hasActivityRow);
        Q_EMIT dataChanged(newest, newest, {StepsRole, SummaryRole});
    }
}

// Writes out any answer in less than two seconds, however long it is.
void ChatModel::reveal(const ChatMessage& answer) {
    if (m_reducesMotion) return;
    qsizetype length = Text::length(answer.content);
    m_reveal.emplace();
    m_reveal->message = answer.id;
    m_reveal->length = length;
    // A long answer takes about 60 ticks: 600 characters give a step of 10 and 59 further ticks of
    // 16 ms, about 0.9 seconds. The slowest case is 119 characters, where the division still gives
    // 1: 118 ticks, about 1.9 seconds. Below 60 it would give 0, and the text would never grow,
    // hence the minimum of 1.
    m_reveal->step = std::max(length / 60, qsizetype(1));
    m_reveal->shown = std::min(m_reveal->step, length);
    m_reveal->next = m_clock.after(16ms, [this] { revealMore(); });
}

// Needs a running reveal. Each tick schedules the next one, until the count reaches the length and
// revealAll() ends it.
void ChatModel::revealMore() {
    m_reveal->shown += m_reveal->step;
    if (m_reveal->shown >= m_reveal->length) return revealAll();
    m_reveal->next = m_clock.after(16ms, [this] { revealMore(); });
    showRevealed(m_reveal->message);
}

void ChatModel::revealAll() {
    // Copied first, because the id lives in m_reveal, which the next line destroys. Without
    // m_reveal, data() returns the full content.
    QUuid answer = m_reveal->message;
    m_reveal.reset();
    showRevealed(answer);
}

void ChatModel::showRevealed(const QUuid& answer) {
    // Starting behind the activity row keeps message(row) from being null in the loop. An id that
    // is no longer in the list changes nothing.
    for (int row = m_hasActivityRow; row < rowCount(); ++row) {
        if (message(row)->id != answer) continue;
        Q_EMIT dataChanged(index(row), index(row), {HtmlRole});
        break;
    }
}

// ---- What the person does

double ChatModel::bodyMaxHeight() const {
    return IslandSizes::responsiveChatMaxContent(m_island.screenSize().height());
}

bool ChatModel::canSend() const { return !m_thinking && !m_input.trimmed().isEmpty(); }

void ChatModel::send() {
    if (!canSend()) return;
    m_followsLatest = true;
    // The field is emptied only if the owner took the text. If it refuses, or no function is set,
    // the text stays.
    if (onSend && onSend(m_input.trimmed())) m_input.clear();
    Q_EMIT changed();
}

void ChatModel::copy(int row) {
    if (auto* shown = message(row)) m_island.copy(shown->content);
}

void ChatModel::insert(int row) {
    if (auto* shown = message(row)) m_island.insert(shown->content);
}

void ChatModel::startListening() {
    if (onStartListening) onStartListening();
}

void ChatModel::stopAll() {
    if (onStopAll) onStopAll();
}

bool ChatModel::canMute() const { return bool(onSetMuted); }
bool ChatModel::canListen() const { return bool(onStartListening); }

void ChatModel::toggleMuted() {
    if (onSetMuted) onSetMuted(!m_muted);
}

void ChatModel::escape() {
    if (m_showingHistory) {
        closeHistory();
    } else if (isActive()) {
        stopAll();
    } else {
        m_island.closeChat();
    }
}

void ChatModel::scrolled(bool atEnd, bool byPerson) {
    // Reaching the end resumes following, whoever scrolled. Leaving the end stops it only if the
    // person did it; otherwise, as when a growing answer pushes the end out of view, the call is
    // ignored.
    if (atEnd || byPerson) set(m_followsLatest, atEnd);
}

void ChatModel::opened() {
    // Keeps the typed text, because a click beside the card also closes the chat.
    m_followsLatest = true;
    closeHistory();
}

// ---- The drawer

void ChatModel::toggleHistory() {
    if (onRefreshThreads) onRefreshThreads();
    m_confirmingClearAll = false;
    set(m_showingHistory, !m_showingHistory);
}

void ChatModel::closeHistory() {
    m_showingHistory = m_confirmingClearAll = false;
    Q_EMIT changed();
}

void ChatModel::startNewChat() {
    closeHistory();
    if (onStartNewChat) onStartNewChat();
}

void ChatModel::selectThread(const QString& thread) {
    closeHistory();
    if (onSelectThread) onSelectThread(thread);
}

void ChatModel::deleteThread(const QString& thread) {
    if (onDeleteThread) onDeleteThread(thread);
}

// The first press arms the deletion and starts the countdown that disarms it. A press while it is
// armed closes the drawer, which also disarms, and then deletes.
void ChatModel::clearAllThreads() {
    if (!m_confirmingClearAll) {
        set(m_confirmingClearAll, true);
        m_disarm = m_clock.after(3s, [this] { set(m_confirmingClearAll, false); });
        return;
    }
    closeHistory();
    if (onClearAllThreads) onClearAllThreads();
}

double ChatModel::historyHeight() const {
    // An empty list counts as one row. Two threads give 136, which is raised to 160; five give
    // 262. The limit from the screen comes last, so it wins over the minimum.
    double rows = std::max(m_threads.size(), size_t(1)) * 42.0 + 52;
    return std::min(std::max(rows, 160.0), bodyMaxHeight() + 36);
}

// The time for today, the date for older days.
static QString when(const QDateTime& time, const QDateTime& now, AppLanguage language) {
    // Both times have to be in the same zone before their dates are compared, or a chat from
    // shortly after midnight could count as another day.
    QDateTime local = time.toTimeZone(now.timeZone());
    if (local.date() == now.date()) return Figures::time(local.time(), language);
    bool thisYear = local.date().year() == now.date().year();
    return thisYear ? Figures::dayOfYear(local.date(), language) : Figures::day(local.date(), language);
}

QVariantList ChatModel::threads() const {
    AppLanguage language = m_island.language();
    QVariantList threads;
    for (const auto& thread : m_threads) {
        threads.append(QVariantMap{
            {"id", thread.id},
            {"title", thread.title.isEmpty() ? L10n::text(Key::chatUntitledSession, language) : thread.title},
            {"when", when(thread.updatedAt, m_clock.localNow(), language)},
            {"current", thread.id == m_activeThread}});
        // The list ends after 25 entries, in the order in which setThreads() got them.
        if (threads.size() == 25) break;
    }
    return threads;
}

} // namespace orvane
