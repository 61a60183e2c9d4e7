// Vault and ledger over secrets in memory and files in a folder of the test's own. Both can be started again,
// as the next launch does.
#pragma once

#include "safety/AuditLedger.h"
#include "safety/SecretVault.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include "base/Files.h"
#include "platform/MemorySecrets.h"

#include <QDir>

#include <gtest/gtest.h>

namespace orvane {

using Outcome = AuditLedger::Outcome;

struct SafeHouse {
    TemporaryFolder folder;
    ManualClock clock;
    MemorySecrets keychain, localFile;
    Settings settings;
    std::optional<SecretVault> vault;
    std::optional<AuditLedger> ledger;

    explicit SafeHouse(bool locked = false) : keychain(locked) { launch(); }
    ~SafeHouse() { quit(); }

    void quit() {
        ledger.reset();
        vault.reset();
    }
    void launch() {
        quit();
        vault.emplace(keychain, localFile, settings);
        ledger.emplace(clock, *vault, path());
    }

    QString path(const QString& name = {}) const { return folder.path("audit") + "/" + name; }
    QStringList files() const { return QDir(path()).entryList({"audit-*"}, QDir::Files, QDir::Name); }
    QList<QByteArray> lines(const QString& file) const {
        auto lines = Files::read(path(file)).value_or("").split('\n');
        lines.removeAll(QByteArray());
        return lines;
    }
    void setLines(const QString& file, const QList<QByteArray>& lines) const {
        Files::write(path(file), lines.join('\n') + '\n');
    }

    AuditLedger::Entry record(const QString& action, JsonObject detail = {}) {
        return await(ledger->record("kernel", action, std::move(detail), Outcome::succeeded));
    }
    AuditLedger::Verification verify() { return await(ledger->verify()); }
};

} // namespace orvane
