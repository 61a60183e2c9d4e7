/*
 * Checks what the chat shows and how it reacts to the person. The tests hand whole message lists
 * to the ChatModel and send agent events to the IslandModel it was built with, then read the rows
 * back, where row 0 is the newest. Around the rows they cover the input field, the Escape key and
 * the drawer of past conversations. Answers are written out over time, and confirmations lapse, by
 * a ManualClock that moves only when told.
 */
#include "ui/chat/ChatModel.h"

#include "foundation/L10n.h"
#include "support/ToolLike.h"

#include <gtest/gtest.h>

#include <QTextDocumentFragment>

namespace orvane {
namespace {

using MessageRole = ChatMessage::MessageRole;

// The chat is built from the island and both from the clock, so the order of these members
// matters.
struct ChatModelTest : testing::Test {
    ManualClock clock;
    IslandModel island{clock, AppLanguage::en};
    ChatModel chat{clock, island};
    std::vector<ChatMessage> messages;

    // The whole list is handed over each time, so the model itself has to find out what is new in
    // it.
    void add(MessageRole role, const QString& text, bool draft = false) {
        messages.push_back({.role = role, .content = text, .isDraft = draft});
        chat.setMessages(messages);
    }
    // The row holds HTML; turning it into plain text lets a test count and compare only what a
    // person would read.
    QString shown(int row, ChatModel::Role role = ChatModel::HtmlRole) const {
        return QTextDocumentFragment::fromHtml(chat.data(chat.index(row), role).toString()).toPlainText();
    }
    void happens(AgentEvent::Event event) { island.apply(IslandState::Event{std::move(event)}); }
};

TEST_F(ChatModelTest, AFreshAnswerIsWrittenOutAndAnOldOneIsNot) {
    // 121 characters at two per 16 ms tick: 2 are there at once, 120 after 59 more ticks, and the
    // odd one comes with the next. Then no timer is left running.
    QString answer = QString("ế").repeated(121);
    add(MessageRole::user, "Hello");
    add(MessageRole::assistant, answer);
    EXPECT_EQ(shown(0).size(), 2);
    clock.advance(16ms * 59);
    EXPECT_EQ(shown(0).size(), 120);
    clock.advance(16ms);
    EXPECT_EQ(shown(0).size(), 121);
    EXPECT_EQ(clock.nextTimer(), std::nullopt);

    // One that streams in is on the screen as it comes, and stays when it is finished.
    add(MessageRole::user, "More");
    add(MessageRole::assistant, "Wri", true);
    messages.back().content = "Written";
    messages.back().isDraft = false;
    chat.setMessages(messages);
    EXPECT_EQ(shown(0), "Written");

    // Another conversation is there at once.
    messages.clear();
    // This one is not passed through add(), so that the question and its answer reach the model in
    // one step, as a switch of conversation does.
    messages.push_back({.role = MessageRole::user, .content = "Old question"});
    add(MessageRole::assistant, answer);
    EXPECT_EQ(shown(0), answer);
}

TEST_F(ChatModelTest, WithReducedMotionAnAnswerIsThereAtOnce) {
    add(MessageRole::user, "Hello");
    add(MessageRole::assistant, "Good morning");
    // Only the first letter is out when motion is reduced. The rest must appear without the clock
    // moving.
    EXPECT_EQ(shown(0), "G");
    chat.setReduceMotion(true);
    EXPECT_EQ(shown(0), "Good morning");
    add(MessageRole::assistant, "It is eight");
    EXPECT_EQ(shown(0), "It is eight");
}

TEST_F(ChatModelTest, APastedBookIsNotDrawnWhole) {
    // Nine characters 50,000 times make 450,000, of which at most 5,000 are shown, the closing "…"
    // included.
    add(MessageRole::user, QString("Một câu. ").repeated(50'000));
    EXPECT_LE(shown(0).size(), 5'000);
    EXPECT_TRUE(shown(0).endsWith("…"));
}

TEST_F(ChatModelTest, WhatIsUnderWayStandsBelowTheNewestMessage) {
    EXPECT_TRUE(chat.isEmpty());
    add(MessageRole::user, "Search **this**");
    chat.setThinking(true);
    happens(AgentEvent::ToolStarted{{"web_answer", {{"query", "x"}}},
                                    toolLike({.doing = L10n::Key::searchingWeb})});
    // The work under way takes row 0 and pushes the message to row 1. A pending approval then
    // takes the place of the working row.
    ASSERT_EQ(chat.rowCount(), 2);
    EXPECT_EQ(shown(0, ChatModel::KindRole), "working");
    EXPECT_EQ(shown(0), L10n::text(L10n::Key::searchingWeb, AppLanguage::en));
    EXPECT_EQ(shown(1), "Search **this**");

    chat.setPendingApproval(AgentEvent::AwaitingApproval{
        {"run_shell", {{"command", "ls"}}}, {}, {}, toolLike({.runsCommand = true})});
    EXPECT_EQ(shown(0, ChatModel::KindRole), "approval");
    auto approval = chat.data(chat.index(0), ChatModel::ApprovalRole).value<ApprovalItem>();
    // The approval becomes ready 1.5 s after it is shown, not at once.
    EXPECT_EQ(approval.readyAt, clock.now().addMSecs(1500));

    chat.setPendingApproval({});
    // While thinking goes on, the working row is still row 0, so this draft is row 1 and carries
    // no steps yet.
    add(MessageRole::assistant, "Found.", true);
    auto steps = [&](int row) { return chat.data(chat.index(row), ChatModel::StepsRole).toList().size(); };
    EXPECT_EQ(steps(1), 0);
    chat.setThinking(false);
    happens(AgentEvent::Answer{"Found."});
    ASSERT_EQ(chat.rowCount(), 2);
    // Only the answer of the last request shows how it came about, while it is the newest.
    EXPECT_EQ(steps(0), 1);
    EXPECT_EQ(shown(0, ChatModel::SummaryRole), island.card().action);
    add(MessageRole::assistant, "And more.", true);
    EXPECT_EQ(steps(0), 0);
    EXPECT_EQ(steps(1), 0);
    // This answer is the newest too, but it did not come from the last request, so it must not
    // inherit its steps.
    messages = {{.role = MessageRole::assistant, .content = "From another conversation"}};
    chat.setMessages(messages);
    EXPECT_EQ(steps(0), 0);
}

TEST_F(ChatModelTest, TypedTextLeavesTheFieldOnlyWhenItWasTaken) {
    std::vector<QString> sent;
    bool taken = false;
    // The return value says whether the text was taken; only then is the field emptied.
    chat.onSend = [&](QString text) {
        sent.push_back(text);
        return taken;
    };
    // Neither blank text nor a text sent while the assistant is thinking reaches onSend, and a
    // refused send does not jump back to the latest message.
    chat.setInput("  \n ");
    chat.send();
    chat.setInput(" hello \n");
    chat.scrolled(false, true);
    chat.setThinking(true);
    chat.send();
    EXPECT_TRUE(sent.empty());
    EXPECT_FALSE(chat.followsLatest());

    chat.setThinking(false);
    // onSend gets the trimmed text but returns false, so the field keeps what was typed, spaces
    // and all.
    chat.send();
    // Closing and opening the chat loses nothing either.
    chat.opened();
    EXPECT_EQ(chat.property("input"), " hello \n");
    EXPECT_TRUE(chat.followsLatest());
    taken = true;
    chat.send();
    EXPECT_EQ(chat.property("input"), "");
    EXPECT_EQ(sent, (std::vector<QString>{"hello", "hello"}));
}

TEST_F(ChatModelTest, EscapeClosesTheDrawerThenStopsThenCloses) {
    std::vector<QString> done;
    chat.onStopAll = [&] { done.push_back("stop"); };
    island.onCloseChat = [&] { done.push_back("close"); };
    chat.toggleHistory();
    EXPECT_TRUE(chat.showsHistory());
    chat.escape();
    EXPECT_FALSE(chat.showsHistory());
    EXPECT_TRUE(done.empty());
    // Each press takes one step only. While something is spoken Escape stops it and leaves the
    // chat open; with nothing left to stop, it closes the chat.
    island.setSpeaking(true);
    chat.escape();
    island.setSpeaking(false);
    chat.escape();
    EXPECT_EQ(done, (std::vector<QString>{"stop", "close"}));

    // A request that begins closes the drawer for good.
    chat.toggleHistory();
    chat.setThinking(true);
    chat.setThinking(false);
    EXPECT_FALSE(chat.showsHistory());
}

TEST_F(ChatModelTest, AllConversationsAreDeletedOnlyOnASecondPressInTime) {
    int cleared = 0;
    chat.onClearAllThreads = [&] { ++cleared; };
    chat.toggleHistory();
    // The first press only arms the button. After 3 s that has lapsed, so the second press arms it
    // again, and the third, 2.9 s later, is in time.
    chat.clearAllThreads();
    clock.advance(3s);
    chat.clearAllThreads();
    clock.advance(2900ms);
    EXPECT_EQ(cleared, 0);
    chat.clearAllThreads();
    EXPECT_EQ(cleared, 1);
    EXPECT_FALSE(chat.showsHistory());
}

TEST_F(ChatModelTest, TheDrawerListsTheLatestConversations) {
    std::vector<ThreadStore::Thread> threads(40);
    for (size_t i = 0; i < threads.size(); ++i) {
        threads[i].id = QString::number(i);
        // The index is made signed before it is negated, since a negated size_t would wrap round
        // to a huge number. The clock stands at March 2, 2026: thread 1 is 30 days older, January
        // 31, and thread 4 is 120 days older, November 2 of the year before, so its year is shown.
        threads[i].updatedAt = clock.now().addDays(-qint64(i) * 30);
    }
    threads[1].title = "Trip";
    chat.setThreads(threads, "1");
    auto shown = chat.threads();
    // Of the 40 conversations only the first 25 are listed.
    ASSERT_EQ(shown.size(), 25);
    EXPECT_EQ(shown[0].toMap()["title"], L10n::text(L10n::Key::chatUntitledSession, AppLanguage::en));
    EXPECT_EQ(shown[1].toMap()["title"], "Trip");
    EXPECT_EQ(shown[1].toMap()["when"], "Jan 31");
    EXPECT_EQ(shown[4].toMap()["when"], "Nov 2, 2025");
    EXPECT_TRUE(shown[1].toMap()["current"].toBool());
    EXPECT_FALSE(shown[0].toMap()["current"].toBool());
    EXPECT_EQ(chat.historyHeight(), chat.bodyMaxHeight() + 36);
}

} // namespace
} // namespace orvane
