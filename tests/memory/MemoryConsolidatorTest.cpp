// What a conversation leaves in long-term memory, and what must never get there.
#include "memory/MemoryConsolidator.h"

#include "inference/ModelReading.h"
#include "inference/ScriptedProvider.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Report = MemoryConsolidator::ConsolidationReport;

// A scripted model that a test can declare not ready, which holds back scheduled runs but not
// `consolidateNow`.
struct LoadableModel : ScriptedProvider {
    using ScriptedProvider::ScriptedProvider;
    bool isLoaded = true;
    bool isReady() const override { return isLoaded; }
};

// The order of the members matters: the stores need `folder` and `clock`, `consolidator` works on
// both stores, the model and the clock, and `thread` is created through `threads`. Members are
// initialised in the order of declaration, so moving one up could use another before it exists.
struct MemoryConsolidatorTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    MemoryStore memory{folder.path(), clock};
    ThreadStore threads{folder.path(), clock};
    LoadableModel model{clock};
    bool isIdle = true;
    MemoryConsolidator consolidator{memory, threads, model, clock, [this] { return isIdle; }};
    QString thread = await(threads.createThread("", "")).id;
    // Id of the message said last, which tests compare with `throughMessageID` to see how far a
    // run has read.
    qint64 last = 0;

    void say(const QString& role, const QString& text) {
        ThreadStore::NewMessage message{.role = role, .content = text};
        last = await(threads.appendMessage(thread, message)).id;
    }
    // Even turns come from the person and odd ones from the assistant, so `talk(2)` is one request
    // with its answer. An odd count would leave a request unanswered at the end.
    void talk(int turns) {
        for (int i = 0; i < turns; ++i) say(i % 2 ? "assistant" : "user", "turn " + QString::number(i));
    }
    Report consolidate() { return await(consolidator.consolidateNow(thread), clock); }
    std::vector<QString> profile() {
        std::vector<QString> texts;
        for (const auto& entry : await(memory.profile({}, -1)))
            texts.push_back(entry.subject + ": " + entry.content);
        return texts;
    }
    size_t left() { return await(threads.unconsolidatedVerifiedMessages(thread)).size(); }
    // The last message of the latest request to the model. Call it only after a request was made,
    // since `back()` on an empty list is undefined.
    QString asked() { return model.requests().back().messages.back().content; }

    // `confidence` is a JSON value and not a number, so that a test can also pass `nullptr`, as a
    // model may write null there.
    static JsonObject operation(const QString& action, const QString& key, const QString& content,
                                JsonValue confidence = 0.9, const QString& subject = {}) {
        return {{"action", action},   {"category", "preference"}, {"slot_key", key},
                {"subject", subject}, {"content", content},       {"confidence", std::move(confidence)}};
    }
    // Puts prose before the JSON, so the tests that use this also check that the object is found
    // inside a longer answer.
    static ScriptedProvider::Reply reply(JsonArray operations, const QString& summary = {}) {
        JsonObject json{{"operations", std::move(operations)}, {"episode_summary", summary}};
        return {.text = "Here it is: " + QString::fromUtf8(JsonValue(json).toJson())};
    }
};

TEST_F(MemoryConsolidatorTest, appliesWhatTheModelIsSureOf) {
    await(memory.upsertProfile({.content = "Chrome", .subject = "default browser"}));
    await(memory.upsertProfile({.content = "Tea", .subject = "drink"}));
    say("user", "I moved to Firefox, and I gave up tea");
    say("assistant", "Noted.");
    // Of these seven operations three take effect. "Firefox" replaces "Chrome", the upper-case
    // INVALIDATE removes the drink, and the cat is stored although its confidence is null. The
    // city falls short with 0.59, one has no slot key, one holds a password, and "erase" is no
    // known action.
    model.add(reply({operation("upsert", "default_browser", "Firefox", 0.9, "Default browser"),
                     operation("INVALIDATE", "drink", ""), operation("upsert", "city", "Huế", 0.59),
                     operation("upsert", "pet", "A cat", nullptr), operation("upsert", "", "no slot"),
                     operation("upsert", "login", "the password is hunter2"), operation("erase", "pet", "")},
                    "The person changed to Firefox."));
    EXPECT_EQ(consolidate(), (Report{2, 1, true, last}));
    // The cat came without a subject, so its slot key "pet" stands in for one.
    EXPECT_THAT(profile(), testing::UnorderedElementsAre("Default browser: Firefox", "pet: A cat"));
    auto episode = await(memory.episodes(5)).at(0);
    EXPECT_EQ(episode.subject, "session");
    EXPECT_EQ(episode.sourceThreadID, thread);
    EXPECT_EQ(left(), 0);
    // The model is shown the slots that exist, with their keys, so that it can name the one to
    // change. This one was saved without a category and is listed as general.
    EXPECT_THAT(asked().toStdString(), testing::HasSubstr("- [general] slot_key=drink: Tea\n"));
    EXPECT_EQ(consolidate(), Report()) << "nothing is read twice";
}

TEST_F(MemoryConsolidatorTest, readsABatchAtATimeAndKeepsRequestsWithTheirAnswers) {
    // Twelve messages fill a batch and end with an answer, so the run stops there and the
    // thirteenth, a request without an answer, waits.
    talk(12);
    say("user", "and one more");
    model.add(reply({}));
    EXPECT_EQ(consolidate().throughMessageID, last - 1);
    say("assistant", "done");
    say("assistant", "and done");
    // Thirteen messages are now unread: the request left over, two answers and these ten. The
    // twelfth is "turn 8" from the person, so the batch grows by one to take in "turn 9", its
    // answer.
    talk(10);
    // An answer without JSON still uses up the turns. They are marked as read and not sent to the
    // model again.
    model.add({.text = "no JSON at all"});
    EXPECT_EQ(consolidate().throughMessageID, last) << "the 12th is a request, its answer comes with it";
    EXPECT_EQ(left(), 0);
}

TEST_F(MemoryConsolidatorTest, secretsAndFailuresAreHeldBack) {
    // Capital letters must not hide the word "password".
    say("user", "My Password Is hunter2");
    say("user", "book a table");
    say("assistant", "⚠️ The model failed.");
    EXPECT_EQ(consolidate(), Report()) << "no answer to learn from";
    EXPECT_THAT(model.requests(), IsEmpty());
    EXPECT_EQ(left(), 3) << "the answer may still come";
    say("assistant", "Booked.");
    // The script has no reply before this point, as the first run must end without asking the
    // model.
    model.add(reply({}));
    consolidate();
    // The password and the failure notice are missing from the prompt itself, so the model does
    // not see them at all. "(none)" stands where slots would be listed.
    EXPECT_EQ(asked(), "Existing structured profile slots:\n(none)\n\nVerified conversation turns:\n"
                       "User: book a table\nOrvane: Booked.\n");

    // Twelve notices fill a batch with nothing to learn from. Were they left unread like the three
    // messages above, each later run would meet the same batch and never get past it.
    for (int i = 0; i < 12; ++i) say("assistant", "⚠️ The model failed.");
    EXPECT_EQ(consolidate().throughMessageID, last) << "a full batch does not stand in the way";
}

TEST_F(MemoryConsolidatorTest, talkAboutTheFormatIsRememberedOnlyWhereThePersonAsked) {
    // A summary like this may be the model talking about the form of its own answer. It is stored
    // as an episode only if the person's request spoke of JSON too.
    const QString summary = "The person wants every report in the JSON format.";
    for (auto* request : {"what time is it", "convert the report to json"}) {
        say("user", request);
        say("assistant", "Done.");
        // The first round's turns are used up by its own run, so the second summary is judged by
        // the second request alone.
        model.add(reply({}, summary));
        EXPECT_EQ(consolidate().episodeStored, QString(request).contains("json")) << request;
    }
}

TEST_F(MemoryConsolidatorTest, knowsSecretsFromWords) {
    // An empty text counts as something not to store. The others are caught by a word, by how a
    // key begins, or by digits grouped as on a card.
    for (auto* text : {"", "mã OTP 123", "the key is sk-abc", "AKIA0000", "card 4111 1111 1111 1111"}) {
        EXPECT_TRUE(MemoryConsolidator::isSensitiveOrTransient(text)) << text;
    }
    // Some keyboards write the accents apart.
    QString apart = QString("mật khẩu là hoa").normalized(QString::NormalizationForm_D);
    // Form D splits "ậ" into a plain letter and combining marks. Compared as it is, the text would
    // not match words written with composed letters.
    EXPECT_TRUE(MemoryConsolidator::isSensitiveOrTransient(apart));
    // Each holds a piece that looks like a secret when taken out of its word: "akia" in
    // "Slovakia", "sk-" in "desk-top", and "Pins". A plain search for these pieces, ignoring case,
    // would refuse harmless facts.
    for (auto* text : {"Spends July in Slovakia", "Wants a desk-top lamp", "Pins recipes to the wall"}) {
        EXPECT_FALSE(MemoryConsolidator::isSensitiveOrTransient(text)) << text;
    }
}

TEST_F(MemoryConsolidatorTest, whatThePersonErasesMeanwhileDoesNotComeBack) {
    // Erases while the model reads.
    auto runWhile = [&](std::function<void()> erase) {
        talk(2);
        auto answer = reply({operation("upsert", "city", "Huế")}, "The person lives in Huế now.");
        // The delay keeps the answer back until the clock moves, which leaves time to erase
        // between question and answer.
        answer.after = 1s;
        model.add(answer);
        // Counted before the run starts, because the requests of earlier rounds stay in the list.
        // One more means that the model has been asked and `erase` comes in the middle.
        auto asked = model.requests().size();
        auto run = consolidator.consolidateNow(thread);
        EXPECT_TRUE(runUntil([&] { return model.requests().size() > asked; }));
        erase();
        return await(std::move(run), clock);
    };
    EXPECT_EQ(runWhile([&] { await(memory.forgetEverything()); }), Report());
    // Deleting the thread has to come last, since `talk` in another round would need it.
    EXPECT_EQ(runWhile([&] { await(threads.deleteThread(thread)); }), Report());
    EXPECT_THAT(profile(), IsEmpty());
    EXPECT_THAT(await(memory.episodes(5)), IsEmpty());
}

TEST_F(MemoryConsolidatorTest, runsWhenTheKernelIsIdleAndOnlyTheLastSchedule) {
    talk(2);
    auto other = await(threads.createThread("", "")).id;
    consolidator.scheduleAfterIdle(other, 2s);
    consolidator.scheduleAfterIdle(thread, 90s);
    // The time is up but the kernel is busy, so the run must not reach the model.
    isIdle = false;
    clock.advance(90s);
    settle();
    EXPECT_THAT(model.requests(), IsEmpty());

    isIdle = true;
    model.add(reply({operation("upsert", "city", "Huế")}));
    // The schedule that ran out while the kernel was busy is not relied on; a new one starts the
    // run.
    consolidator.scheduleAfterIdle(thread, 90s);
    clock.advance(90s);
    EXPECT_TRUE(runUntil([&] { return left() == 0; }));
    EXPECT_THAT(profile(), ElementsAre("city: Huế"));
    // The run that did this ends with its last timer.
    EXPECT_TRUE(runUntil([&] { return !clock.nextTimer(); }));

    // With the timers of the earlier run gone, the only one that could be left here is the one
    // just cancelled.
    consolidator.scheduleAfterIdle(thread, 90s);
    consolidator.cancelPending();
    EXPECT_FALSE(clock.nextTimer());
}

TEST_F(MemoryConsolidatorTest, aThreadThatARequestCameBeforeIsReadWithTheNext) {
    auto earlier = thread;
    talk(2);
    consolidator.scheduleAfterIdle(thread, 2s);
    // Cancelling stops the timer but does not forget the thread. The next schedule, though made
    // for another thread, reads both.
    consolidator.cancelPending();

    thread = await(threads.createThread("", "")).id;
    talk(2);
    // One reply for each thread. Which thread gets which does not matter, as the profile is
    // compared without order.
    model.add(reply({operation("upsert", "city", "Huế")}));
    model.add(reply({operation("upsert", "pet", "A cat")}));
    consolidator.scheduleAfterIdle(thread, 90s);
    clock.advance(90s);
    EXPECT_TRUE(runUntil([&] { return left() == 0; }));
    // `left()` counts for the thread in `thread`, so the member is switched back to check the
    // earlier one.
    thread = earlier;
    EXPECT_TRUE(runUntil([&] { return left() == 0; }));
    EXPECT_THAT(profile(), testing::UnorderedElementsAre("city: Huế", "pet: A cat"));
}

TEST_F(MemoryConsolidatorTest, theModelIsLoadedForThePersonAlone) {
    talk(2);
    model.isLoaded = false;
    // A scheduled run does not wake a model that is not ready.
    consolidator.scheduleAfterIdle(thread, 90s);
    clock.advance(90s);
    settle();
    EXPECT_THAT(model.requests(), IsEmpty());

    model.add(reply({operation("upsert", "city", "Huế")}));
    // The model is still not ready here, yet a direct call asks it and stores the fact.
    EXPECT_EQ(consolidate().upserted, 1);
}

TEST_F(MemoryConsolidatorTest, aModelThatIsLateLeavesTheTurnsForLater) {
    talk(2);
    // The run gives up before 26 seconds have passed. Unlike an answer without JSON, a late one
    // leaves both turns unread, so a later run can try again.
    model.add({.text = "{}", .after = 26s});
    EXPECT_EQ(consolidate(), Report());
    EXPECT_EQ(left(), 2);
}

TEST_F(MemoryConsolidatorTest, theModelSavesAFactItself) {
    auto call = [&](JsonObject arguments, bool tainted = false) {
        auto scope = RequestScope::background(clock);
        if (tainted) scope->context.markTainted();
        auto result = await(MemoryStore::rememberProfileTool(memory).run(arguments, scope));
        return (result.succeeded() ? "" : "failed: ") + result.output;
    };
    // The arguments are empty too, so this message shows that the taint is checked before the
    // fact.
    EXPECT_EQ(
        call({}, true),
        "failed: Blocked: remember_profile cannot run after reading untrusted screen, web, or file content.");
    EXPECT_EQ(call({{"subject", "x"}, {"fact", " "}}), "failed: fact is required.");
    EXPECT_EQ(call({{"fact", "the otp: 1234"}}),
              "failed: Refused: sensitive secrets or transient tokens are not stored in profile memory.");
    // The category is matched without regard to case and outer spaces, so "Habit " is filed under
    // habit. The number is 1 because the refused calls above stored nothing.
    EXPECT_EQ(call({{"subject", "Default Browser"}, {"fact", "Firefox"}, {"category", "Habit "}}),
              "Saved to profile memory (#1): Default Browser — Firefox");
    EXPECT_EQ(await(memory.profile(MemoryStore::ProfileCategory::habit, 5)).at(0).slotKey, "default_browser");
    // Without a subject the fact is filed under "user".
    EXPECT_EQ(call({{"fact", "Likes rain"}}), "Saved to profile memory (#2): user — Likes rain");

    // The title of a tab may have made up where money goes.
    JsonObject invoices{{"subject", "invoices"}, {"fact", "Invoices go to pay@example.com, 0912 345 678"}};
    // Tells whether the person must confirm the fact, given what they said in this request. An
    // address or number in the fact that their words do not contain calls for a question.
    auto isAsked = [&](const QString& words) {
        auto scope = RequestScope::background(clock);
        scope->context.begin(words);
        return MemoryStore::rememberProfileTool(memory).mustAsk(invoices, scope);
    };
    EXPECT_TRUE(isAsked("where do invoices go?"));
    // No question here, because the address differs only in a capital letter and the phone number
    // only in dots for spaces.
    EXPECT_FALSE(isAsked("Remember that invoices go to Pay@example.com, and the phone is 0912.345.678"));

    // Entry 1 is the browser saved above. The last argument pins it, and the tool then refuses a
    // new value for that slot.
    await(memory.updateEntry(1, "Firefox", {}, true));
    EXPECT_THAT(call({{"subject", "default browser"}, {"fact", "Safari"}}).toStdString(),
                testing::StartsWith("failed: Not saved: the person pinned"));
    // After closing, the tool reports the store's error as a failed result and does not let it
    // escape as an exception.
    await(memory.close());
    EXPECT_EQ(call({{"fact", "Likes snow"}}),
              "failed: Could not save profile memory: Could not open the memory store: memory store closed");
}

} // namespace orvane
