/*
 * Sends requests through a KernelClient to a whole kernel with a scripted model and checks the
 * lines of the chat. What the kernel does comes back as events, which the bridge hands to the
 * client, and the client turns them into messages. A test scripts the model first, then sends,
 * then runs the event loop until a condition holds, since answers arrive later. Commands such as a
 * stop or a change of language are dealt with by the client without a scripted answer.
 */
#include "shell/KernelClient.h"

#include "base/Files.h"
#include "kernel/KernelHouse.h"
#include "shell/KernelEventBridge.h"

#include <QDir>

namespace orvane {

struct KernelClientTest : testing::Test, KernelHouse {
    // The bridge calls the client, so it is declared after it: members are destroyed in reverse
    // order, and the bridge goes first. KernelHouse is a base and outlives both.
    KernelClient client{*kernel, clock, settings};
    KernelEventBridge bridge{
        *kernel, {.chat = [this](const AgentEvent::Event& event) { client.handleKernelEvent(event); }}};

    KernelClientTest() {
        // Serves the question that comes before a request is carried out, as often as it is asked.
        // It is not counted in model.left(), which can therefore reach 0.
        model.add({.text = "{}", .when = "say, as JSON, what the request needs", .always = true});
    }
    // What was done with conversations last goes on by itself, from one store to the other, and needs the kernel.
    ~KernelClientTest() {
        // Each store is awaited in turn, and the conversations a second time, because work on the
        // memory can follow from the first call.
        await(kernel->conversations().startNew());
        await(kernel->memory().episodes(1));
        await(kernel->conversations().startNew());
    }
    void answers(const QString& request, const QString& answer) {
        // The request may be just the beginning of what is sent: "what time" also answers "what
        // time is it?".
        model.add({.text = answerOf(answer), .when = "execute THIS request now]\n" + request});
    }
    QStringList lines() const {
        QStringList lines;
        for (const auto& line : client.messages.get()) {
            // The mark tells a request from an answer with the same words.
            lines += (line.role == ChatMessage::MessageRole::user ? "> " : "") + line.content;
        }
        return lines;
    }
    bool rest() {
        // Both are needed: the kernel is still busy for a while after an answer or a stop, and the
        // client may still hold requests while the kernel is idle.
        return runUntil([&] { return !kernel->isBusy() && !client.isThinking.get(); });
    }
    QString text(L10n::Key key) const { return L10n::text(key, AppLanguage::en); }
};

TEST_F(KernelClientTest, showsARequestAndItsAnswer) {
    answers("hello", "Hello!");
    EXPECT_TRUE(client.send("  hello ", RequestChannel::typed));
    // True before the event loop has run, so the chat can show it at once.
    EXPECT_TRUE(client.isThinking.get());
    ASSERT_TRUE(rest());
    EXPECT_EQ(lines(), (QStringList{"> hello", "Hello!"}));
    EXPECT_FALSE(client.messages.get().back().isDraft);
    // Nothing is left after trimming, so the request is refused.
    EXPECT_FALSE(client.send("  \n", RequestChannel::typed));
}

TEST_F(KernelClientTest, threeRequestsWaitAndGoOnAfterACommand) {
    for (auto* request : {"one", "two", "four"}) answers(request, QString(request) + "!");
    EXPECT_TRUE(client.send("one", RequestChannel::typed));
    EXPECT_TRUE(client.send("two", RequestChannel::typed));
    // The command takes a place in the queue like a request. "one" runs while "two", this and
    // "four" wait, which makes three, so "five" is refused and leaves no line.
    EXPECT_TRUE(client.send("go to sleep", RequestChannel::typed));
    EXPECT_TRUE(client.send("four", RequestChannel::typed));
    EXPECT_FALSE(client.send("five", RequestChannel::typed));
    ASSERT_TRUE(runUntil([&] { return lines().contains("four!"); }));
    EXPECT_TRUE(lines().contains(text(L10n::Key::sleeping)));
    // "four" was answered after the command, and that did not wake the client.
    EXPECT_TRUE(client.isSleeping.get());
    EXPECT_FALSE(lines().contains("> five"));
}

TEST_F(KernelClientTest, whatIsAskedBeforeTheModelIsThereIsAnsweredThen) {
    std::optional<QString> reason = "In a minute.";
    client.waitsFor = [&] { return reason; };
    answers("how are you?", "Fine.");
    EXPECT_TRUE(client.send("how are you?", RequestChannel::typed));
    // The reason still holds, so nothing may start. The reason also stands just once in the chat,
    // though it is asked for again here.
    client.goOn();
    EXPECT_FALSE(kernel->isBusy());
    reason.reset();
    client.goOn();
    ASSERT_TRUE(rest());
    EXPECT_EQ(lines(), (QStringList{"> how are you?", "In a minute.", "Fine."}));
}

TEST_F(KernelClientTest, stopDropsWhatWaits) {
    client.send("one", RequestChannel::typed);
    client.send("two", RequestChannel::typed);
    EXPECT_TRUE(client.send("ok stop now", RequestChannel::typed));
    // The client stops thinking within the call, while the kernel may need longer; rest() waits
    // for that.
    EXPECT_FALSE(client.isThinking.get());
    ASSERT_TRUE(rest());
    EXPECT_FALSE(lines().contains("two!"));
}

// An answer is read while the kernel still puts its turn away.
TEST_F(KernelClientTest, theReplyToAQuestionComesBeforeWhatWaits) {
    answers("open it", "Which report?");
    answers("the second one", "It is open.");
    answers("two", "two!");
    // The second request is queued before the question arrives, and the reply still has to
    // overtake it.
    client.send("open it", RequestChannel::typed);
    client.send("two", RequestChannel::typed);
    auto replying = client.messages.observe([&](const std::vector<ChatMessage>& lines) {
        // A draft can already have the full text, so the reply waits for the finished line.
        if (lines.back().content != "Which report?" || lines.back().isDraft) return;
        // Sending adds to the messages that are being observed, so it is left to the event loop
        // and runs after this notification has ended.
        QMetaObject::invokeMethod(
            qApp, [&] { client.send("the second one", RequestChannel::typed); }, Qt::QueuedConnection);
    });
    ASSERT_TRUE(runUntil([&] { return lines().contains("two!"); })) << lines().join('\n').toStdString();
    // The first four lines are skipped; what counts is that the reply and its answer stand before
    // "two!".
    EXPECT_EQ(lines().mid(4), (QStringList{"> the second one", "It is open.", "two!"}));
}

TEST_F(KernelClientTest, whatIsAskedAfterAStopDoesNotWaitForAReply) {
    answers("open it", "Which report?");
    answers("two", "two!");
    client.send("open it", RequestChannel::typed);
    // Acts inside the Answer event, when the question has just been put. Without the stop, "two"
    // would be held back for the reply.
    auto stopping = kernel->events.connect([&](const AgentEvent::Event& event, const TaskOrigin&) {
        if (!std::holds_alternative<AgentEvent::Answer>(event)) return;
        client.stopAll();
        client.send("two", RequestChannel::typed);
    });
    ASSERT_TRUE(runUntil([&] { return lines().contains("two!"); })) << lines().join('\n').toStdString();
}

TEST_F(KernelClientTest, onlyAStopByItselfStopsWhatIsTyped) {
    answers("how do I stop it", "In the settings.");
    client.send("how do I stop it from starting?", RequestChannel::typed);
    ASSERT_TRUE(rest());
    EXPECT_EQ(lines().size(), 2);
    for (QString stop : {"stop it, please", "dừng lại đi", "im lặng nhé"}) {
        EXPECT_TRUE(client.send(stop, RequestChannel::typed));
        // The same words with each accent as a character of its own, as some keyboards send them,
        // must be recognised too.
        EXPECT_TRUE(client.send(stop.normalized(QString::NormalizationForm_D), RequestChannel::typed));
    }
    // Spoken words are matched more loosely than typed ones: a stop inside a longer sentence
    // counts, so no line is added.
    client.send("could you stop talking about it", RequestChannel::voice);
    EXPECT_EQ(lines().size(), 2);
}

TEST_F(KernelClientTest, aRingingAlarmHearsWhatIsMeantForIt) {
    auto& alarms = kernel->alarms();
    alarms.begin();
    auto ring = [&] {
        // The alarm is due at once, and the second that passes makes it ring. An alarm put off by
        // five minutes stays silent meanwhile.
        alarms.set(clock.now(), "gym");
        clock.advance(1s);
        return alarms.ringing().get().has_value();
    };
    ASSERT_TRUE(ring());
    answers("what time", "Nine.");
    client.send("what time is it?", RequestChannel::typed);
    ASSERT_TRUE(rest());
    EXPECT_TRUE(alarms.ringing().get());
    EXPECT_TRUE(client.send("báo lại 5 phút nhé", RequestChannel::typed));
    EXPECT_FALSE(alarms.ringing().get());
    // Putting it off ends the ringing but keeps the alarm in the list.
    EXPECT_EQ(alarms.alarms().get().size(), 1u);
    for (auto text : {"tắt báo thức đi", "dừng lại"}) {
        ASSERT_TRUE(ring());
        client.send(text, RequestChannel::voice);
        EXPECT_FALSE(alarms.ringing().get()) << text;
    }
    EXPECT_EQ(lines().size(), 2) << "the chat has only what was asked";
}

TEST_F(KernelClientTest, nothingBeginsAtTheEndOfTheProgram) {
    client.send("one", RequestChannel::typed);
    client.send("two", RequestChannel::typed);
    // "two" is still waiting here; it must not start when "one" is ended.
    EXPECT_TRUE(await(client.shutDown()));
    EXPECT_FALSE(kernel->isBusy());
}

TEST_F(KernelClientTest, whoIsWokenAfterGoodbyeStaysAwake) {
    client.send("goodbye", RequestChannel::typed);
    clock.advance(1s);
    client.send("hey orvane", RequestChannel::typed);
    // Gives a sleep that the goodbye had planned the time to come, if waking had not called it
    // off.
    clock.advance(5s);
    EXPECT_FALSE(client.isSleeping.get());
}

TEST_F(KernelClientTest, whatIsDoneWithConversationsWhileARequestEndsIsDoneAfterwards) {
    answers("hello", "Hello!");
    client.send("hello", RequestChannel::typed);
    ASSERT_TRUE(rest());
    auto thread = kernel->conversations().activeThread().get();
    client.startNewChat();
    settle();
    EXPECT_TRUE(lines().empty());

    answers("again", "Again!");
    client.send("again", RequestChannel::typed);
    // The request has its conversation now but is not finished, so the three calls below fall into
    // the time when it is still running.
    ASSERT_TRUE(runUntil([&] { return !kernel->conversations().activeThread().get().isEmpty(); }));
    client.deleteThread(kernel->conversations().activeThread().get());
    client.selectThread(thread);
    client.stopAll();
    ASSERT_TRUE(runUntil([&] { return lines() == QStringList{"> hello", "Hello!"}; }));
    // The deleted conversation stays deleted, even though its request ended after the call.
    EXPECT_TRUE(runUntil([&] { return kernel->conversations().recent().get().size() == 1; }));
}

TEST_F(KernelClientTest, whatIsAskedInANewChatStaysInIt) {
    client.send("one", RequestChannel::typed);
    client.stopAll();
    // The kernel still ends what was stopped.
    ASSERT_TRUE(kernel->isBusy());
    // The new chat is opened while the old request is still being ended, which is the case to be
    // tested.
    client.startNewChat();
    answers("two", "two!");
    client.send("two", RequestChannel::typed);
    ASSERT_TRUE(runUntil([&] { return lines().contains("two!"); }));
    ASSERT_TRUE(rest());
    // Leaves time for late events of the stopped request, which would add lines to the wrong chat.
    settle();
    EXPECT_EQ(lines(), (QStringList{"> two", "two!"}));
}

TEST_F(KernelClientTest, anotherConversationOpensOnceWhatWaitsIsDone) {
    answers("hello", "Hello!");
    client.send("hello", RequestChannel::typed);
    ASSERT_TRUE(rest());
    auto first = kernel->conversations().activeThread().get();
    client.startNewChat();
    settle();
    for (auto* request : {"one", "two"}) {
        answers(request, QString(request) + "!");
        client.send(request, RequestChannel::typed);
    }
    // Chosen while requests are still open. The switch waits for them, and the empty script below
    // shows that both were answered and not dropped.
    client.selectThread(first);
    ASSERT_TRUE(runUntil([&] { return lines() == QStringList{"> hello", "Hello!"}; }));
    EXPECT_EQ(model.left(), 0u);
}

TEST_F(KernelClientTest, requestsThatHaveNoAnswerSayWhyWhenTheChatOpensAgain) {
    // The answer takes a minute, so the stop comes first.
    model.add({.text = answerOf("Too late."), .when = "now]\nstop this", .after = 1min});
    client.send("stop this", RequestChannel::typed);
    // The script is used up once the model has been asked, so the request is truly under way when
    // it is stopped.
    ASSERT_TRUE(runUntil([&] { return model.left() == 0; }));
    client.stopAll();
    ASSERT_TRUE(rest());
    // All that a program leaves which is killed at its work.
    await(kernel->conversations().forRequest("write to Lan", "Mail"));
    quit();
    // The new client knows nothing of the earlier messages, so its lines can come from the store
    // alone.
    launch();
    KernelClient next(*kernel, clock, settings);
    await(next.loadThreadHistory());
    QStringList lines;
    for (const auto& line : next.messages.get()) lines += line.content;
    // A stopped request and one that was cut off get different reasons.
    EXPECT_EQ(lines, (QStringList{"stop this", text(L10n::Key::stopped), "write to Lan",
                                  "⚠️ " + text(L10n::Key::requestCutOff)}));
}

TEST_F(KernelClientTest, switchesTheLanguageByWords) {
    client.send("nói tiếng Việt", RequestChannel::typed);
    EXPECT_EQ(kernel->languageMode().language(), AppLanguage::vi);
    // The confirmation is already in the new language.
    EXPECT_EQ(lines().back(), L10n::text(L10n::Key::languageSwitched, AppLanguage::vi));
    // Naming a language is not enough to make a command.
    EXPECT_FALSE(LifecycleCommand::match("English is hard"));
}

// With conversations that cannot be opened.
struct KernelClientWithoutStoreTest : testing::Test {
    KernelHouse house;
    KernelClientWithoutStoreTest() {
        // The kernel must let go of its files before they are replaced.
        house.quit();
        for (const auto& file : QDir(house.paths.dataRoot).entryList({"threads.sqlite*"}))
            QFile::remove(house.paths.dataRoot + "/" + file);
        // SQLite keeps its write-ahead log under this name, and a folder in its place keeps the
        // database from being opened.
        Files::makeFolder(house.paths.dataRoot + "/threads.sqlite-wal");
        house.launch();
    }
};

TEST_F(KernelClientWithoutStoreTest, saysOnceThatNothingIsKeptAndStillAnswers) {
    KernelClient client(*house.kernel, house.clock, house.settings);
    KernelEventBridge bridge(
        *house.kernel, {.chat = [&](const AgentEvent::Event& event) { client.handleKernelEvent(event); }});
    await(client.loadThreadHistory());
    for (auto* request : {"one", "two"}) {
        house.understands();
        house.says(answerOf(QString(request) + "!"));
        // This asks the kernel directly, so the chat gets no line for the request. The three lines
        // are one warning and two answers.
        house.ask(request);
    }
    std::vector<QString> lines;
    for (const auto& line : client.messages.get()) lines.push_back(line.content);
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_TRUE(lines[0].startsWith("⚠️ Chats can’t be read or saved"));
    EXPECT_EQ(lines[2], "two!");
}

} // namespace orvane
