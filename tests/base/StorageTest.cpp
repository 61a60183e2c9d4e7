// Files, settings and the primitives that protect them.
#include "base/Crypto.h"
#include "base/Error.h"
#include "base/Files.h"
#include "base/FolderLock.h"
#include "base/NotificationCenter.h"
#include "base/Observable.h"
#include "base/Settings.h"

#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>
#include <QFileInfo>
#include <QThread>

#include <gtest/gtest.h>

#include <thread>

#include <sys/stat.h>

namespace orvane {

// Gives the permission bits alone, since the mask drops the file type, so a result compares
// directly with 0600. `info` starts zeroed: a path that cannot be read gives 0.
static int rightsOf(const QString& path) {
    struct stat info {};
    stat(QFile::encodeName(path), &info);
    return info.st_mode & 0777;
}

TEST(Files, replaceAFileWholeAndForTheOwnerOnly) {
    TemporaryFolder folder;
    auto path = folder.path("new/deep/file.json");
    Files::write(path, "one");
    Files::write(path, "two");
    EXPECT_EQ(Files::read(path), "two");
    EXPECT_EQ(rightsOf(path), 0600);
    EXPECT_EQ(rightsOf(folder.path("new")), 0700);
    EXPECT_EQ(QDir(folder.path("new/deep")).entryList(QDir::Files).size(), 1);
    // The parent is a file here, so no folder can be made on the way.
    EXPECT_THROW(Files::write(path + "/below-a-file", "x"), Error);
    // “ế” takes three bytes in UTF-8, so 85 of them make 255, the longest name that common file
    // systems accept. A temporary name made by adding to this one would not fit.
    auto longest = folder.path(QString("ế").repeated(85));
    Files::write(longest, "three");
    EXPECT_EQ(Files::read(longest), "three");
    EXPECT_EQ(Files::read(folder.path("none")), std::nullopt);
}

// Between the question and the yes, other programs go on saving.
TEST(Files, whatThePersonAgreedToReplaceNothingElse) {
    TemporaryFolder folder;
    auto path = folder.path("notes/report.txt");
    auto elsewhere = folder.path("elsewhere.txt");
    Files::write(elsewhere, "theirs");
    // One story in three steps: `before` prepares the place, then its stamp is taken, and
    // `meanwhile` is what another program does before the person's yes is carried out. `left` is
    // also the verdict: “ours” means that the write must succeed, anything else that it must throw
    // and leave that content.
    struct Case {
        const char* what;
        std::function<void()> before, meanwhile;
        // What reads there afterwards.
        QByteArray left;
    };
    // The function that is returned runs later, when the text passed in may be gone, so it holds
    // copies of text and path.
    auto save = [&](const QByteArray& text) { return [=] { Files::write(path, text); }; };
    auto nothing = [] {};
    const Case cases[] = {
        {"a new file", nothing, nothing, "ours"},
        {"one that is replaced", save("old"), nothing, "ours"},
        {"one that appeared", nothing, save("theirs"), "theirs"},
        {"one that was saved again", save("old"), save("new"), "new"},
        {"one that went", save("old"), [&] { Files::remove(path); }, ""},
        {"a link that appeared", nothing, [&] { QFile::link(elsewhere, path); }, "theirs"},
        {"a link in its place", save("old"),
         [&] {
             Files::remove(path);
             QFile::link(elsewhere, path);
         },
         "theirs"},
        {"a folder that became a link", save("old"),
         [&] {
             // The path still leads to the same file with the same bytes. The write is refused all
             // the same, because a folder on the way has become a link.
             QFile::rename(folder.path("notes"), folder.path("other"));
             QFile::link(folder.path("other"), folder.path("notes"));
         },
         "old"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        // Both names go, as a case may leave a folder under either, and each case must start from
        // an empty “notes”.
        for (auto* name : {"notes", "other"}) Files::remove(folder.path(name));
        Files::makeFolder(folder.path("notes"));
        test.before();
        // The stamp belongs between the two steps. Taken earlier, it would miss what `before`
        // saved; taken later, it would already include the change that has to be noticed.
        auto seen = Files::stamp(path);
        test.meanwhile();
        auto write = [&] { Files::writeForPerson(path, "ours", seen); };
        if (test.left == "ours") {
            EXPECT_NO_THROW(write());
        } else {
            EXPECT_THROW(write(), Error);
        }
        EXPECT_EQ(Files::read(path).value_or(""), test.left);
        // A write that followed one of the links would show up here.
        EXPECT_EQ(Files::read(elsewhere), "theirs");
        // Hidden files count too, so a temporary file left by a refused write is noticed. There
        // may be none at all, as in the case where the file went.
        EXPECT_LE(QDir(folder.path("notes")).entryList(QDir::Files | QDir::Hidden).size(), 1);
    }
}

TEST(Files, aLineStartsOnItsOwnAfterATornWrite) {
    TemporaryFolder folder;
    auto path = folder.path("log");
    Files::appendLine(path, "one");
    Files::appendLine(path, "two");
    // Leaves a last line without its line break, as a write cut short does. The next append has to
    // end that line first, or “tor” and “three” would run together.
    Files::write(path, *Files::read(path) + "tor");
    Files::appendLine(path, "three");
    EXPECT_EQ(Files::read(path), "one\ntwo\ntor\nthree\n");
}

TEST(Files, aSharedPlaceIsTrustedOnlyWhenItIsThePersonsOwn) {
    TemporaryFolder folder;
    EXPECT_TRUE(Files::makePrivate(folder.path("new")));
    EXPECT_TRUE(Files::makePrivate(folder.path("new"))) << "it is ours";
    // Root owns /usr, so the question has no meaning when root runs the tests; the second half of
    // the condition lets the check pass then.
    EXPECT_FALSE(Files::makePrivate("/usr") && ::getuid() != 0) << "it is somebody else's";

    Files::makeFolder(folder.path("home"));
    ASSERT_TRUE(QFile::link(folder.path("home"), folder.path("link")));
    EXPECT_FALSE(Files::makePrivate(folder.path("link"))) << "leads wherever its maker wanted";
    // Being the owner is not enough: the same folder that passed above is refused once everybody
    // may write to it.
    ASSERT_EQ(::chmod(QFile::encodeName(folder.path("new")), 0777), 0);
    EXPECT_FALSE(Files::makePrivate(folder.path("new"))) << "anybody may lay something there";
}

TEST(Files, twoThatWriteTheSameFileBothWriteItWhole) {
    TemporaryFolder folder;
    auto path = folder.path("alarms.json");
    // As a crash leaves it.
    Files::write(folder.path(".alarms.json.orvane-tmp"), "old");
    auto write = [&](char letter) {
        for (int i = 0; i < 100; ++i) Files::write(path, QByteArray(5000, letter));
    };
    // Two threads replace the same file a hundred times each. If they shared one temporary file,
    // their letters could mix or one could take the file away from the other.
    std::thread other(write, 'a');
    write('b');
    other.join();
    auto bytes = *Files::read(path);
    // Either thread may come last, so the first byte says which letter the other 4999 must have.
    EXPECT_EQ(bytes, QByteArray(5000, bytes[0]));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("alarms.json"));
}

TEST(FolderLock, letsOneProcessInAndTheNextWhenThatHasGone) {
    TemporaryFolder folder;
    auto first = std::make_unique<FolderLock>(folder.path("data"));
    // The lock holds within one process too: a second one on the same folder is refused while
    // `first` lives.
    EXPECT_THROW(FolderLock(folder.path("data")), FolderInUse);
    std::thread ending([&] {
        QThread::msleep(100);
        first.reset();
    });
    // The wait of up to 20 seconds leaves room for the other thread, which lets go after about 100
    // milliseconds.
    EXPECT_NO_THROW(FolderLock(folder.path("data"), 20s));
    ending.join();
    // A disk that nobody may write to keeps nobody out.
    EXPECT_NO_THROW(FolderLock("/proc/data"));
}

TEST(Settings, readTypedValuesAndSurviveARestart) {
    TemporaryFolder folder;
    auto path = folder.path("settings.json");
    {
        Settings settings(path);
        std::vector<QString> changes;
        auto watching = settings.observe([&](const QString& key) { changes.push_back(key); });
        settings.set("orvane.a", true);
        // The same value again is no change, so the observer hears of “orvane.a” once.
        settings.set("orvane.a", true);
        settings.set("orvane.b", "text");
        EXPECT_EQ(changes, (std::vector<QString>{"orvane.a", "orvane.b"}));
        settle();
        EXPECT_TRUE(Files::read(path)->contains("orvane.b"));
        // Neither settle nor flush follows, so the removal must have reached the disk by the end
        // of this block at the latest. The second Settings reads the file afresh.
        settings.remove("orvane.b");
    }
    Settings again(path);
    EXPECT_EQ(again.boolean("orvane.a"), true);
    // A value is not converted: a boolean asked for as text gives nothing.
    EXPECT_EQ(again.text("orvane.a"), std::nullopt);
    EXPECT_EQ(again.text("orvane.b"), std::nullopt);
}

TEST(Settings, aDamagedFileIsSetAside) {
    TemporaryFolder folder;
    auto path = folder.path("settings.json");
    Files::write(path, "{\"orvane.a\": tr");
    Settings settings(path);
    settings.set("orvane.a", 1);
    settings.flush();
    // The damaged bytes are kept beside the new file, so that saving a setting does not destroy
    // what could still be rescued.
    EXPECT_EQ(Files::read(path + ".damaged"), "{\"orvane.a\": tr");

    // Nobody can read a folder as a file.
    auto unreadable = folder.path("folder");
    Files::makeFolder(unreadable);
    Settings others(unreadable);
    others.set("orvane.a", 1);
    others.flush();
    EXPECT_TRUE(QFileInfo(unreadable).isFile());
    EXPECT_TRUE(QFileInfo(unreadable + ".damaged").isDir());
}

TEST(Settings, areWrittenOnceTheDiskTakesThemAgain) {
    TemporaryFolder folder;
    auto path = folder.path("settings.json");
    Settings settings(path);
    // A folder with something in it takes the place of the file, so the first save cannot succeed.
    Files::makeFolder(path + "/in-the-way");
    settings.set("orvane.a", 1);
    settle();
    Files::remove(path);
    // Saving “b” must bring “a” along, which was set while the disk refused. The check below opens
    // the file with a new Settings, so it sees only what was stored.
    settings.set("orvane.b", 2);
    settle();
    EXPECT_EQ(Settings(path).integer("orvane.a"), 1);
}

TEST(Observable, tellsOfChangesAfterTheyAreStored) {
    Observable<int> value(1);
    int seen = 0;
    // The sum proves three things at once. Setting 1 again is no change, the observer already
    // reads the new 5 from `value`, and after ending its own subscription it does not hear the 6.
    Subscription once = value.observe([&](int) {
        seen += value.get();
        once.end();
    });
    value.set(1);
    value.set(5);
    value.set(6);
    EXPECT_EQ(seen, 5);
}

TEST(NotificationCenter, reachesTheObserversOfThatName) {
    NotificationCenter center;
    QString heard;
    auto observing =
        center.observe("orvaneTest", [&](const JsonObject& details) { heard = *details["a"].stringValue(); });
    center.post("orvaneOther", {{"a", "no"}});
    center.post("orvaneTest", {{"a", "yes"}});
    EXPECT_EQ(heard, "yes");
}

// Fixed inputs with known results. Sealing and opening could agree with each other and still both
// be wrong; these would show it.
TEST(Crypto, agreesWithPublishedVectors) {
    EXPECT_EQ(Crypto::sha256("abc").toHex(),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(Crypto::hmacSha256("Jefe", "what do ya want for nothing?").toHex(),
              "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
    // The 42 bytes asked for are more than one SHA-256 result of 32, so the expansion has to go
    // through a second round.
    EXPECT_EQ(Crypto::hkdfSha256(QByteArray(22, 0x0b), QByteArray::fromHex("000102030405060708090a0b0c"),
                                 QByteArray::fromHex("f0f1f2f3f4f5f6f7f8f9"), 42)
                  .toHex(),
              "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865");
    EXPECT_TRUE(Crypto::ed25519Verifies(
        "",
        QByteArray::fromHex(
            "e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e065224901555fb8821590a33bacc61e"
            "39701cf9b46bd25bf5f0595bbe24655141438e7a100b"),
        QByteArray::fromHex("d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a")));
}

TEST(Crypto, aSealedTextOpensOnlyUnchanged) {
    auto key = Crypto::randomBytes(32);
    // The third argument is bound to the sealed text without being the secret: opening needs the
    // same one, which keeps a text from being passed off as another entry.
    auto sealed = Crypto::seal("secret", key, "entry 1");
    EXPECT_EQ(Crypto::open(sealed, key, "entry 1"), "secret");
    EXPECT_EQ(Crypto::open(sealed, key, "entry 2"), std::nullopt);
    EXPECT_EQ(Crypto::open(sealed, Crypto::randomBytes(32), "entry 1"), std::nullopt);
    // One flipped bit is enough to refuse the whole text; no partly changed plaintext comes out.
    sealed[14] = char(sealed[14] ^ 1);
    EXPECT_EQ(Crypto::open(sealed, key, "entry 1"), std::nullopt);
    EXPECT_EQ(Crypto::open("short", key), std::nullopt);
}

} // namespace orvane
