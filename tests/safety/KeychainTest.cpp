// The keychain of a real desktop, GNOME Keyring, with a person at its windows.
#include "base/Files.h"
#include "base/Worker.h"
#include "desktop/RealDesktop.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/SecretServiceSecrets.h"
#include "support/Await.h"

#include <QDBusConnectionInterface>

#include <csignal>

#include <gtest/gtest.h>

namespace orvane {

using Failure = Secrets::Failure;

// The desktop comes first among the members, because the connection that follows needs its session
// bus. Calls to the keychain run on the worker, which leaves the test's own thread free to act as
// the person while a question is open.
struct KeychainTest : testing::Test {
    std::optional<RealDesktop> desktop{std::in_place};
    SecretServiceSecrets secrets{QDBusConnection::connectToBus(QDBusConnection::SessionBus, "keychain")};
    Worker worker{"keychain"};
    const Secrets::Item item{"com.orvane.os.vault", "secrets"};

    std::optional<QByteArray> read() {
        return await(worker.run([this] { return secrets.read(item); }));
    }
    void write(const QByteArray& secret) {
        // The secret is copied into the task, which runs on another thread.
        await(worker.run([this, secret] { secrets.write(item, secret); }));
    }
    // Who is asked and never answers keeps the worker busy for as long as there is a desktop.
    void TearDown() override { desktop.reset(); }

    // Hands back the task without waiting, so that the caller can answer the window; a refusal
    // becomes false.
    Task<bool> askToUnlock() {
        return worker.run([this] {
            try {
                secrets.unlock();
                return true;
            } catch (const Failure&) {
                return false;
            }
        });
    }
    // Asks to open it, and does in its window what a person would.
    bool unlock(std::initializer_list<QStringList> keys) {
        auto unlocked = askToUnlock();
        // Waits until the window is there and has the focus, or the keys would go elsewhere.
        desktop->run("xdotool", {"search", "--sync", "--onlyvisible", "--class", "gcr-prompter",
                                 "windowfocus", "--sync"});
        for (const auto& key : keys) desktop->run("xdotool", key);
        return await(std::move(unlocked));
    }
    template <class Work>
    Failure::Kind failure(Work work) {
        try {
            work();
        } catch (const Failure& failure) {
            return failure.kind;
        }
        // Notes the failure and goes on, so a kind has to be returned all the same.
        ADD_FAILURE() << "nothing was thrown";
        return Failure::Kind::failed;
    }
};

TEST_F(KeychainTest, OpensForThePersonAndForNobodyElse) {
    EXPECT_EQ(read(), std::nullopt);
    // Reading finds nothing, but writing needs a keychain, and only a person can have one made.
    EXPECT_EQ(failure([&] { write("too early"); }), Failure::Kind::needsPerson);

    const QStringList password{"type", "pass"}, next{"key", "Tab"}, enter{"key", "Return"},
        escape{"key", "Escape"};
    // The first time the person chooses a password. A window that has just opened may miss a key.
    const std::initializer_list<QStringList> choice{password, next, password, enter};
    ASSERT_TRUE(unlock(choice) || unlock(choice));
    write("one");
    write("two");
    EXPECT_EQ(read(), "two");
    EXPECT_EQ(desktop->run("secret-tool", {"lookup", "service", item.service, "account", item.account}),
              "two");

    desktop->run("secret-tool", {"lock"});
    EXPECT_EQ(failure([&] { read(); }), Failure::Kind::needsPerson);
    EXPECT_EQ(failure([&] { write("three"); }), Failure::Kind::needsPerson);
    EXPECT_FALSE(unlock({escape}));
    EXPECT_TRUE(unlock({password, enter}));
    EXPECT_EQ(read(), "two");

    await(worker.run([this] { secrets.remove(item); }));
    EXPECT_EQ(read(), std::nullopt);

    // One that hangs keeps the first waiting, and nobody else before the person wants it opened.
    auto bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "hanging");
    // A connection of its own and a patience of 100 ms, so that the stopped service is given up
    // quickly.
    SecretServiceSecrets hanging(bus, 100ms);
    // The process behind the bus name. Stopped by SIGSTOP it keeps the name and answers nothing.
    auto keeper = pid_t(bus.interface()->servicePid("org.freedesktop.secrets").value());
    ::kill(keeper, SIGSTOP);
    EXPECT_EQ(failure([&] { hanging.read(item); }), Failure::Kind::failed);
    ::kill(keeper, SIGCONT);
    // The service runs again, yet reading still fails: after a timeout it takes an unlock() to try
    // anew.
    EXPECT_EQ(failure([&] { hanging.read(item); }), Failure::Kind::failed);
    // Repeated because the service may need a moment to catch up. Nothing is found, since the item
    // was removed above.
    EXPECT_TRUE(runUntil([&] {
        try {
            hanging.unlock();
            return hanging.read(item) == std::nullopt;
        } catch (const Failure&) {
            return false;
        }
    }));

    desktop->run("secret-tool", {"lock"});
    auto unlocked = askToUnlock();
    // Only waits for the window, so that the question is certainly open when the desktop goes.
    desktop->run("xdotool", {"search", "--sync", "--onlyvisible", "--class", "gcr-prompter"});
    desktop.reset();
    EXPECT_FALSE(await(std::move(unlocked))) << "the session ends with the question still open";
}

TEST(FileSecrets, KeepsEachSecretInAPrivateFile) {
    TemporaryFolder folder;
    FileSecrets secrets(folder.path("secrets"));
    // Taken as a path, the second item would lead out of the folder. Both files must be found
    // inside it.
    const Secrets::Item item{"com.orvane.os.vault", "secrets"}, strange{"../..", "/etc/passwd"};
    EXPECT_EQ(secrets.read(item), std::nullopt);
    secrets.write(item, "one");
    secrets.write(strange, "two");
    EXPECT_EQ(secrets.read(item), "one");
    auto files = QDir(folder.path("secrets")).entryInfoList(QDir::Files | QDir::Hidden);
    ASSERT_EQ(files.size(), 2);
    // Nothing for group and others, and no execute bit for the user.
    for (const auto& file : files) EXPECT_EQ(file.permissions() & 0x0177, 0);
    // What a crash left goes too.
    Files::write(folder.path("secrets/.com.orvane.os.vault.secrets.orvane-tmp"), "one");
    secrets.remove(item);
    EXPECT_EQ(secrets.read(item), std::nullopt);
    EXPECT_EQ(secrets.read(strange), "two");
    // Hidden files are counted too, so a leftover would show; what remains is the file of the
    // strange item.
    EXPECT_EQ(QDir(folder.path("secrets")).entryList(QDir::Files | QDir::Hidden).size(), 1);
}

} // namespace orvane
