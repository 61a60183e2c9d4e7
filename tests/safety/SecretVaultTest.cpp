#include "safety/SafeHouse.h"

namespace orvane {

using State = SecretVault::State;
using Backend = SecretVault::StorageBackend;

// A keychain that a desktop does not have, or that fails.
struct NoSecrets : Secrets {
    Failure::Kind kind = Failure::Kind::missing;
    std::optional<QByteArray> read(const Item&) override { throw Failure(kind, "no"); }
    void write(const Item&, const QByteArray&) override { throw Failure(kind, "no"); }
    void remove(const Item&) override { throw Failure(kind, "no"); }
    void unlock() override { throw Failure(kind, "no"); }
};

struct SecretVaultTest : testing::Test {
    const Secrets::Item item{"com.orvane.os.vault", "secrets"};
    MemorySecrets keychain, file;
    Settings settings;
    std::optional<SecretVault> vault;

    void SetUp() override { launch(keychain); }
    void launch(Secrets& keychain) { vault.emplace(keychain, file, settings); }
    SecretVault::Status status() {
        settle();
        return vault->status();
    }
};

TEST_F(SecretVaultTest, KeepsAMapThatOtherProgramsCanRead) {
    vault->set("audit.chain-key", QByteArray("\xff\xfe\xfd", 3));
    vault->set("b", "text");
    EXPECT_EQ(keychain.read(item), R"({"audit.chain-key":"\/\/79","b":"dGV4dA=="})");
    vault->set("b", {});
    launch(keychain);
    EXPECT_EQ(vault->data("b"), std::nullopt);
    EXPECT_EQ(vault->data("audit.chain-key")->size(), 3);
}

TEST_F(SecretVaultTest, ADamagedMapIsSetAsideAndKeepsTheVaultFromNothing) {
    int number = 0;
    auto copy = [&](int number) {
        return Secrets::Item{item.service, "secrets.damaged-" + QString::number(number)};
    };
    for (QByteArray damaged : {"{\"a\":\"dGV4", "[]", "", "{\"a\":\"dGV4dA==\",\"b\":\"?\"}"}) {
        keychain.write(item, damaged);
        launch(keychain);
        EXPECT_EQ(await(vault->open()), State::open) << damaged.constData();
        EXPECT_TRUE(status().wasDamaged);
        EXPECT_EQ(keychain.read(copy(++number)), damaged);
        vault->set("c", "text");
    }
    EXPECT_EQ(vault->data("a"), "text") << "what can be read stays";
    launch(keychain);
    EXPECT_EQ(vault->data("c"), "text");
    EXPECT_FALSE(status().wasDamaged);
    EXPECT_TRUE(await(vault->resetForFactoryReset()));
    for (; number > 0; --number) EXPECT_EQ(keychain.read(copy(number)), std::nullopt);
}

TEST_F(SecretVaultTest, OpensALockedKeychainOnlyForThePerson) {
    vault->set("a", "1");
    keychain.lock();
    launch(keychain);
    std::vector<State> seen;
    auto watching = vault->observe([&](const SecretVault::Status& status) { seen.push_back(status.state); });
    EXPECT_EQ(await(vault->open()), State::needsPermission);
    EXPECT_THROW(vault->data("a"), Secrets::Failure);
    EXPECT_EQ(await(vault->openAskingPerson()), State::open);
    EXPECT_EQ(vault->data("a"), "1");
    settle();
    EXPECT_EQ(seen, (std::vector{State::needsPermission, State::open}));

    // Locked again meanwhile: what was read stays usable, a write tells.
    keychain.lock();
    EXPECT_EQ(vault->data("a"), "1");
    EXPECT_THROW(vault->set("a", "2"), Secrets::Failure);
    EXPECT_EQ(status().state, State::needsPermission);
}

TEST_F(SecretVaultTest, AFullDiskIsToldOnce) {
    struct : MemorySecrets {
        bool isFull = false;
        void write(const Item& item, const QByteArray& secret) override {
            if (isFull) throw Failure(Failure::Kind::failed, "full");
            MemorySecrets::write(item, secret);
        }
    } disk;
    launch(disk);
    await(vault->open());
    std::vector<State> seen;
    auto watching = vault->observe([&](const SecretVault::Status& status) { seen.push_back(status.state); });
    disk.isFull = true;
    EXPECT_THROW(vault->set("a", "1"), Secrets::Failure);
    EXPECT_THROW(vault->set("a", "1"), Secrets::Failure);
    disk.isFull = false;
    vault->set("a", "1");
    settle();
    EXPECT_EQ(seen, (std::vector{State::failed, State::open}));
}

TEST_F(SecretVaultTest, SecretsMoveWithTheBackEnd) {
    vault->set("audit.chain-key", "key");
    EXPECT_EQ(await(vault->useLocalFileVaultFallback()), State::open);
    EXPECT_EQ(vault->data("audit.chain-key"), "key");
    EXPECT_EQ(settings.boolean("orvane.vault.useLocalFileVault"), true);
    vault->set("audit.chain-anchor", "newer");

    launch(keychain);
    EXPECT_EQ(vault->data("audit.chain-anchor"), "newer") << "the file is remembered";
    EXPECT_EQ(await(vault->useKeychainPrimary()), State::open);
    EXPECT_EQ(vault->data("audit.chain-anchor"), "newer");
    EXPECT_EQ(file.read(item), std::nullopt) << "no copy stays in the clear";
    EXPECT_EQ(settings.boolean("orvane.vault.useLocalFileVault"), false);
}

TEST_F(SecretVaultTest, AnotherKeyInTheKeychainIsKept) {
    keychain.write(item, R"({"audit.chain-key":"b2xk"})");
    settings.set("orvane.vault.useLocalFileVault", true);
    launch(keychain);
    vault->set("audit.chain-key", "new");
    await(vault->useKeychainPrimary());
    EXPECT_EQ(vault->data("audit.chain-key"), "new");
    EXPECT_EQ(vault->data("audit.chain-key.replaced"), "old");
}

TEST_F(SecretVaultTest, AKeychainThatDoesNotOpenLeavesTheFileInUse) {
    NoSecrets refusing;
    refusing.kind = Secrets::Failure::Kind::needsPerson;
    launch(refusing);
    EXPECT_EQ(await(vault->useLocalFileVaultFallback()), State::open);
    vault->set("a", "1");
    EXPECT_EQ(await(vault->useKeychainPrimary()), State::open);
    EXPECT_EQ(status(), (SecretVault::Status{State::open, Backend::localFileVault, {}}));
    EXPECT_EQ(vault->data("a"), "1");
}

TEST_F(SecretVaultTest, ADesktopWithoutAKeychainGetsTheFileAtItsFirstStart) {
    NoSecrets none;
    launch(none);
    EXPECT_EQ(await(vault->open()), State::open);
    EXPECT_EQ(status().backend, Backend::localFileVault);

    // One that had a keychain does not lose its secrets to an empty file.
    settings.set("orvane.vault.useLocalFileVault", false);
    launch(none);
    EXPECT_EQ(await(vault->open()), State::failed);
    EXPECT_EQ(status(), (SecretVault::Status{State::failed, Backend::keychain, "no"}));
}

TEST_F(SecretVaultTest, AFactoryResetDeletesEverythingOrSaysSo) {
    vault->set("a", "1");
    EXPECT_TRUE(await(vault->resetForFactoryReset()));
    EXPECT_EQ(keychain.read(item), std::nullopt);
    EXPECT_EQ(settings.value("orvane.vault.useLocalFileVault"), std::nullopt);
    EXPECT_EQ(status(), SecretVault::Status{});

    vault->set("a", "1");
    keychain.lock();
    EXPECT_FALSE(await(vault->resetForFactoryReset()));
}

} // namespace orvane
