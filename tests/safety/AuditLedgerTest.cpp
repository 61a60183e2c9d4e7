/*
 * Records entries through a SafeHouse, then ages, cuts, edits or blocks the files on disk, or
 * locks and empties the keychain, and checks what the ledger says about it. The usual order is
 * record(), quit(), a change from outside, launch(), then verify(), so that the ledger has to
 * judge what it finds at its start. Two readers are held to the same answers: verify() inside the
 * program and the separate verify-ledger command, known here only by its exit code. Each entry
 * carries the mac of the one before it, and the vault keeps an anchor for the head of the chain.
 */
#include "safety/SafeHouse.h"

#include "base/Crypto.h"

#include <QFileInfo>
#include <QProcess>

namespace orvane {

TEST(AuditLedger, ChainsEntriesAcrossDaysAndLaunches) {
    SafeHouse house;
    auto first = house.record("open_app", {{"name", "Mail"}, {"password", "password: hunter2"}});
    EXPECT_EQ(first.seq, 0u);
    // Nothing stands before the first entry, so its link is 64 zeros instead of a mac.
    EXPECT_EQ(first.prev, QString(64, '0'));
    // Seconds since 1970 with six decimals: nine in the morning UTC of the day that names the
    // first file.
    EXPECT_EQ(first.at, "1772442000.000000");
    // Only the secret part of a value is masked; the word before it stays readable.
    EXPECT_EQ(first.detail, (JsonObject{{"name", "Mail"}, {"password", "password: [secret]"}}));

    house.clock.advance(24h);
    house.launch();
    auto second = house.record("quit_app", {{"long", QString(121, 'x')}, {"fits", QString(120, 'x')}});
    EXPECT_EQ(second.seq, 1u);
    // The link reaches over both the change of day and the new launch.
    EXPECT_EQ(second.prev, first.mac);
    // Long values are cut to 120 characters, the ellipsis included: 121 become 119 and "…", while
    // 120 stay as they are.
    EXPECT_EQ(second.detail["long"], QString(119, 'x') + "…");
    EXPECT_EQ(second.detail["fits"], QString(120, 'x'));

    EXPECT_EQ(house.files(), (QStringList{"audit-2026-03-02.jsonl", "audit-2026-03-03.jsonl"}));
    // Qt keeps permissions in hex digits, group and others being the last two. The folder may keep
    // the owner's execute bit, without which it could not be entered; the file below must not have
    // even that.
    EXPECT_EQ(QFileInfo(house.path()).permissions() & 0x0077, 0);
    EXPECT_EQ(QFileInfo(house.path(house.files()[0])).permissions() & 0x0177, 0);
    EXPECT_FALSE(house.lines(house.files()[0])[0].contains("Mail")) << "details are sealed";

    EXPECT_EQ(await(house.ledger->entries()), (std::vector{first, second}));
    // Two entries checked, no break, nothing held back.
    EXPECT_EQ(house.verify(), (AuditLedger::Verification{2, {}, 0}));
}

TEST(AuditLedger, AClockSetBackLeavesEntriesInOrder) {
    SafeHouse house;
    house.record("one");
    house.clock.setNow(house.clock.now().addDays(-3));
    house.record("two");
    // The entry goes into the file already begun. One named three days earlier would sort before
    // it and turn the chain round.
    EXPECT_EQ(house.files().size(), 1);
    EXPECT_TRUE(house.verify().isIntact());
}

// The check that people can make without Orvane: 0 when the ledger is whole.
static int verifyFromOutside(SafeHouse& house) {
    auto secrets = house.folder.path("secrets.json");
    Files::write(secrets, house.keychain.read({"com.orvane.os.vault", "secrets"}).value());
    // QProcess::execute gives -2 for a program that cannot start and -1 for a crash, so neither
    // passes for the 0 or 1 that the tests expect.
    return QProcess::execute("./verify-ledger", {house.path(), secrets});
}

// Whoever makes up a ledger can lay its key beside it, and cannot put it into the keychain.
TEST(AuditLedger, ACheckTrustsTheKeychainMoreThanAFile) {
    SafeHouse own, forged;
    for (auto* house : {&own, &forged}) {
        house->record("something");
        house->quit();
    }
    auto secretsOf = [](SafeHouse& house) {
        return house.keychain.read({"com.orvane.os.vault", "secrets"}).value();
    };
    auto ownSecrets = secretsOf(own), forgedSecrets = secretsOf(forged);
    // Exit codes: 0 for a whole ledger, 1 for one that does not fit the key, 2 when there is no
    // key to check it with.
    struct Case {
        const char* what;
        SafeHouse& ledger;
        QByteArray keychain;
        std::optional<QByteArray> file;
        int ends;
    };
    // The script knows the word "locked" as a whole line and then prints no secret, though a
    // search still finds one. An empty file makes it leave before it answers anything, as if the
    // keychain had no such secret.
    const QByteArray locked = "locked", none;
    // The file counts only where the keychain finds nothing. With a key in the keychain the file
    // is passed over, even one that would fit the ledger; with a locked keychain the check ends in
    // 2 rather than fall back on the file.
    const Case cases[] = {
        {"the keychain alone", own, ownSecrets, {}, 0},
        {"a file alone", own, none, ownSecrets, 0},
        {"the same key in both", own, ownSecrets, ownSecrets, 0},
        {"a file of no meaning", own, ownSecrets, forgedSecrets, 0},
        {"a ledger made up with its key", forged, ownSecrets, forgedSecrets, 1},
        {"the same while the keychain is locked", forged, locked, forgedSecrets, 2},
        {"a locked keychain", own, locked, {}, 2},
        {"no key at all", own, none, {}, 2},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        TemporaryFolder home;
        // Finds what is locked, and gives only what is not.
        Files::write(home.path("bin/secret-tool"),
                     "#!/bin/sh\n[ -s \"$HOME/keychain\" ] || exit 0\n"
                     "[ $1 = search ] && echo '[/1]' && exit\n"
                     "grep -qx locked \"$HOME/keychain\" || cat \"$HOME/keychain\"\n",
                     0700);
        Files::write(home.path("keychain"), test.keychain);
        if (test.file)
            Files::write(home.path(".config/OrvaneOS/secrets/com.orvane.os.vault.secrets"), *test.file);
        QDir().mkpath(home.path(".local/share/OrvaneOS"));
        QFile::link(test.ledger.path(), home.path(".local/share/OrvaneOS/audit"));
        QProcess check;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", home.path());
        // The folder goes first, so that the script is found before an installed secret-tool.
        environment.insert("PATH", home.path("bin") + ":" + environment.value("PATH"));
        // These would lead the program away from the folders under the new HOME.
        for (auto* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"}) environment.remove(name);
        check.setProcessEnvironment(environment);
        check.start("./verify-ledger", QStringList());
        // The exit code means something only once the program has run, so a failed start ends the
        // test here.
        ASSERT_TRUE(check.waitForFinished(-1));
        EXPECT_EQ(check.exitCode(), test.ends) << check.readAll().constData();
    }
}

// What somebody with a text editor can do to the files while Orvane does not run, and where it shows.
TEST(AuditLedger, TamperingShowsAndGoesOnShowing) {
    using Lines = QList<QByteArray>;
    // The seq and reason are those of the first break that verify() should report after the lines
    // were changed.
    struct Case {
        const char* what;
        std::function<void(Lines&)> tamper;
        quint64 seq;
        QString reason;
    };
    auto changed = [](int line, const char* from, const char* to) {
        // Captured by value, since the parameters are gone by the time the returned function runs.
        return [=](Lines& lines) { lines[line].replace(from, to); };
    };
    auto head = "ledger head does not match vault anchor";
    // The seq is that of the entry where the break shows, not of the one that is missing: without
    // entry 2 the lines run 0, 1, 3, 4, so entry 3 is named and 2 was expected. A cut tail leaves
    // a chain that fits in itself, so only the anchor tells; it names 4, the last seq written,
    // however many lines are gone.
    const Case cases[] = {
        {"an altered action", changed(2, "step2", "step9"), 2, "content does not match its MAC"},
        {"an altered outcome", changed(2, "succeeded", "denied"), 2, "content does not match its MAC"},
        {"an altered detail",
         [](Lines& lines) {
             // Thirty characters on is past the field's name and inside the sealed text. Choosing
             // between A and B makes sure that the character really changes.
             auto at = lines[1].indexOf("sealedDetail") + 30;
             lines[1][at] = lines[1][at] == 'A' ? 'B' : 'A';
         },
         1, "encrypted detail could not be authenticated"},
        {"both ends altered",
         [&](Lines& lines) {
             // Two entries are broken, and the earlier one must be reported.
             changed(0, "step0", "step9")(lines);
             changed(4, "step4", "step9")(lines);
         },
         0, "content does not match its MAC"},
        {"a removed entry", [](Lines& lines) { lines.removeAt(2); }, 3, "sequence jumped; expected 2"},
        {"two swapped", [](Lines& lines) { lines.swapItemsAt(1, 2); }, 2, "sequence jumped; expected 1"},
        {"the first entry gone", [](Lines& lines) { lines.removeFirst(); }, 1, "sequence jumped; expected 0"},
        {"a cut tail", [](Lines& lines) { lines.removeLast(); }, 4, head},
        {"a longer cut tail", [](Lines& lines) { lines = lines.first(1); }, 4, head},
        {"everything gone", [](Lines& lines) { lines.clear(); }, 0,
         "ledger entries missing compared to vault anchor"},
        {"a line that is none", [](Lines& lines) { lines[3] = "{}"; }, 3,
         "a line of audit-2026-03-02.jsonl cannot be read"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        SafeHouse house;
        for (int i = 0; i < 5; ++i) house.record("step" + QString::number(i), {{"i", QString::number(i)}});
        house.quit();
        // They all begin alike.
        if (&test == cases) {
            // Without this, a command that answered 1 to everything would pass all the cases
            // below.
            EXPECT_EQ(verifyFromOutside(house), 0);
        }
        auto file = house.files()[0];
        auto lines = house.lines(file);
        test.tamper(lines);
        house.setLines(file, lines);
        EXPECT_EQ(verifyFromOutside(house), 1);
        house.launch();
        EXPECT_EQ(house.verify().firstBreak, (AuditLedger::Verification::Break{test.seq, test.reason}));

        // What is written afterwards does not cover it up.
        house.record("later");
        house.launch();
        EXPECT_FALSE(house.verify().isIntact());
    }
}

TEST(AuditLedger, ACrashCostsNothingThatWasWritten) {
    SafeHouse house;
    house.record("one");
    house.record("two");
    house.quit();
    auto file = house.path(house.files()[0]);
    auto whole = *Files::read(file);
    // Half a line without a line end, as a write that broke off leaves it. The lines must be
    // longer than 100 bytes for this to be a piece of one.
    Files::write(file, whole + whole.first(100));
    house.launch();
    EXPECT_TRUE(house.verify().isIntact());
    // The torn piece takes no number: after 0 and 1 comes 2.
    EXPECT_EQ(house.record("three").seq, 2u);
    EXPECT_EQ(house.verify(), (AuditLedger::Verification{3, {}, 0}));
}

TEST(AuditLedger, EntriesWaitForALockedKeychainAndKeepTheirTimes) {
    SafeHouse house(true);
    for (auto action : {"one", "two", "three"}) {
        // The exception says that the entry is not signed yet, not that it is lost; the lines
        // counted below show it was kept.
        EXPECT_THROW(house.record(action, {{"mail", "an@example.com"}}), AuditLedger::KeyAwaitingPermission);
        house.clock.advance(1min);
    }
    EXPECT_TRUE(house.files().isEmpty());
    EXPECT_EQ(house.lines("held-unsigned.jsonl").size(), 3);
    // Held lines are not sealed, so secrets have to be masked before they are written. They have
    // no seq, prev or mac, which come with signing.
    EXPECT_EQ(house.lines("held-unsigned.jsonl")[0],
              R"({"action":"one","at":"1772442000.000000","detail":{"mail":"[email]"},)"
              R"("outcome":"succeeded","subject":"kernel"})");

    house.launch();
    EXPECT_THROW(house.verify(), AuditLedger::KeyAwaitingPermission);
    // Signing never asks the person; while the vault is closed it signs none and leaves the
    // entries where they are.
    EXPECT_EQ(await(house.ledger->signHeldEntries()), 0);
    EXPECT_EQ(await(house.vault->openAskingPerson()), SecretVault::State::open);
    EXPECT_EQ(await(house.ledger->signHeldEntries()), 3);
    EXPECT_FALSE(QFileInfo::exists(house.path("held-unsigned.jsonl")));

    auto entries = await(house.ledger->entries());
    ASSERT_EQ(entries.size(), 3u);
    // One minute after the first: the time of the deed, not that of the signing.
    EXPECT_EQ(entries[1].at, "1772442060.000000");
    EXPECT_EQ(entries[1].detail["held"], "unsigned") << "anybody could have changed it there";
    EXPECT_EQ(entries[2].action, "three");
    EXPECT_TRUE(house.verify().isIntact());
}

TEST(AuditLedger, ACrashWhileHeldEntriesAreSignedSignsNothingTwice) {
    SafeHouse house(true);
    EXPECT_ANY_THROW(house.record("one"));
    EXPECT_ANY_THROW(house.record("two"));
    auto held = *Files::read(house.path("held-unsigned.jsonl"));
    house.keychain.unlock();
    house.record("three");
    house.quit();
    // Puts the file back as a crash would leave it, after the entries were signed and before it
    // was removed.
    Files::write(house.path("held-unsigned.jsonl"), held);

    house.launch();
    house.record("four");
    QStringList actions;
    for (const auto& entry : await(house.ledger->entries())) actions += entry.action;
    EXPECT_EQ(actions, (QStringList{"one", "two", "three", "four"}));
    EXPECT_FALSE(QFileInfo::exists(house.path("held-unsigned.jsonl")));
}

TEST(AuditLedger, WhatCannotBeWrittenIsTriedAgain) {
    SafeHouse house;
    house.record("one");
    // A new day needs a new file, which is where the obstacle stands.
    house.clock.advance(24h);
    // Folders stand where its files belong.
    auto obstructed = {house.path("audit-2026-03-03.jsonl"), house.path("held-unsigned.jsonl")};
    for (const auto& path : obstructed) Files::makeFolder(path);
    EXPECT_THROW(house.record("two"), Error);
    EXPECT_THROW(house.record("three"), Error);
    // Neither file can be written, so both entries wait in memory and must still be counted.
    EXPECT_EQ(house.verify().heldCount, 2);
    for (const auto& path : obstructed) QDir().rmdir(path);
    // At the latest when Orvane quits.
    house.launch();
    // "two" and "three" took 1 and 2 when the house was launched anew.
    EXPECT_EQ(house.record("four").seq, 3u);
    EXPECT_EQ(house.verify(), (AuditLedger::Verification{4, {}, 0}));
}

TEST(AuditLedger, WithoutItsKeyTheChainEndsAndAMarkedOneBegins) {
    SafeHouse house;
    house.record("one");
    house.record("two");
    house.quit();
    auto file = house.files()[0];
    auto before = *Files::read(house.path(file));
    house.keychain.remove({"com.orvane.os.vault", "secrets"});

    house.launch();
    // The mark that opens the new chain has taken 0.
    EXPECT_EQ(house.record("three").seq, 1u);
    auto mark = await(house.ledger->entries())[0];
    EXPECT_EQ(mark.subject, "ledger");
    EXPECT_EQ(mark.action, "new_chain");
    // The mark holds the hash of the old file, which ties the set-aside chain to the new one
    // although its key is gone.
    EXPECT_EQ(mark.detail["sha256"], QString::fromLatin1(Crypto::sha256(before).toHex()));
    EXPECT_EQ(*Files::read(house.path(mark.detail["earlier"].stringValue().value() + "/" + file)), before);
    house.launch();
    auto earlier = mark.detail["earlier"].stringValue().value();
    EXPECT_EQ(house.verify(), (AuditLedger::Verification{2, {}, 0, {{earlier, true}}}));
    EXPECT_EQ(verifyFromOutside(house), 0);

    // The next loss takes the key to that mark with it.
    house.quit();
    house.keychain.remove({"com.orvane.os.vault", "secrets"});
    house.launch();
    EXPECT_EQ(house.verify().setAside.size(), 2u) << "before anything else is written";
    house.quit();
    // Keeps only the first line. That line is unharmed in itself, so the missing second one shows
    // by comparison with what was noted when the file was set aside.
    Files::write(house.path(earlier + "/" + file), before.first(before.indexOf('\n') + 1));
    EXPECT_EQ(verifyFromOutside(house), 1);
    house.launch();
    EXPECT_FALSE(house.verify().isIntact());
    // A set-aside chain that does not fit makes the whole not intact without being a break in the
    // present one.
    EXPECT_FALSE(house.verify().firstBreak) << "the chain itself is whole";
}

TEST(AuditLedger, ANewChainTakesInWhatWaitedForIt) {
    SafeHouse house;
    house.record("one");
    house.quit();
    house.keychain.remove({"com.orvane.os.vault", "secrets"});
    // Locked as well, the keychain cannot tell that the key is gone, so no new chain may begin yet
    // and "two" is held.
    house.keychain.lock();
    house.launch();
    EXPECT_ANY_THROW(house.record("two"));
    house.keychain.unlock();
    // Whoever looks first, the person or the next entry.
    EXPECT_EQ(house.verify().entriesChecked, 2);
    EXPECT_EQ(await(house.ledger->entries()).back().action, "two");
}

TEST(AuditLedger, AFactoryResetStartsAfresh) {
    SafeHouse house;
    house.record("one");
    EXPECT_TRUE(await(house.ledger->resetForFactoryReset()));
    EXPECT_FALSE(QFileInfo::exists(house.path()));
    // Unlike after a lost key, no mark comes first and the numbers begin at 0. An anchor left over
    // would report the old entries as missing.
    EXPECT_EQ(house.record("two").seq, 0u);
    EXPECT_TRUE(house.verify().isIntact());
}

} // namespace orvane
