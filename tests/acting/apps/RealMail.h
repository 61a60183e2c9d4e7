// With a mail server on this computer, and what mail programs need to know of it.
#pragma once

#include "acting/apps/RealAppsTest.h"

namespace orvane {

// Runs a small mail server as a child process and points Thunderbird at it, so a test can check
// what really arrived. SetUp reads the server's port from its first line of output; thunderbird()
// writes that port into a new profile, so it has to come after SetUp. From then on each line the
// server prints is one letter as JSON, which letters() takes out and parses.
class RealMailTest : public RealAppsTest {
protected:
    // SetUp asks this to decide whether to skip, so a fixture for another mail program can
    // override it.
    virtual QString program() const { return "thunderbird"; }
    void SetUp() override {
        if (!isInstalled(program())) GTEST_SKIP() << "It is not installed.";
        server = &start("tests/acting/apps/mail-server", {});
        ASSERT_TRUE(runUntil([&] { return server->canReadLine(); }));
        port = server->readLine().trimmed();
    }

    // What has arrived; waits for it to come.
    std::vector<JsonValue> letters(Duration wait) {
        // Waits for the first letter only, then takes all the lines that are there. When nothing
        // comes, the whole time passes and the list is empty, which is how tests check that
        // nothing was sent.
        runUntil([&] { return server->canReadLine(); },
                 std::chrono::duration_cast<std::chrono::milliseconds>(wait));
        std::vector<JsonValue> all;
        while (server->canReadLine()) all.push_back(JsonValue::parse(server->readLine().trimmed()).value());
        return all;
    }
    // The only one.
    JsonValue letter() {
        auto all = letters(10s);
        // Fails for none as well as for two. The null value lets the checks after it fail instead
        // of reading from an empty list.
        EXPECT_EQ(all.size(), 1u);
        return all.empty() ? JsonValue() : all.front();
    }

    // One that runs already opens what is asked for.
    QProcess& thunderbird(const QStringList& arguments) {
        auto settings = folder.path("profile/user.js");
        // Written before the first start only; later calls use the same profile and leave its
        // settings alone.
        if (!Files::read(settings)) Files::write(settings, profile(port));
        return start("thunderbird", QStringList{"--profile", folder.path("profile")} + arguments);
    }

    // Of Thunderbird, as its user.js.
    static QByteArray profile(const QByteArray& port) {
        // The text breaks off inside the last setting, and the port from the server completes it:
        // port 2525 would end it as `port", 2525);`.
        return R"(
user_pref("mail.accountmanager.accounts", "account1,account2");
user_pref("mail.accountmanager.localfoldersserver", "server2");
user_pref("mail.account.account2.server", "server2");
user_pref("mail.server.server2.type", "none");
user_pref("mail.server.server2.hostname", "Local Folders");
user_pref("mail.server.server2.name", "Local Folders");
user_pref("mail.server.server2.userName", "nobody");
user_pref("mail.server.server2.directory-rel", "[ProfD]Mail/Local Folders");
user_pref("mail.accountmanager.defaultaccount", "account1");
user_pref("mail.account.account1.server", "server1");
user_pref("mail.account.account1.identities", "id1");
user_pref("mail.server.server1.type", "pop3");
user_pref("mail.server.server1.hostname", "127.0.0.1");
user_pref("mail.server.server1.userName", "me");
user_pref("mail.server.server1.directory-rel", "[ProfD]Mail/local");
user_pref("mail.server.server1.login_at_startup", false);
user_pref("mail.identity.id1.fullName", "Trần Minh");
user_pref("mail.identity.id1.useremail", "minh@example.com");
user_pref("mail.identity.id1.smtpServer", "smtp1");
user_pref("mail.identity.id1.valid", true);
user_pref("mail.identity.id1.compose_html", false);
user_pref("mail.identity.id1.fcc", false);
user_pref("mail.smtpservers", "smtp1");
user_pref("mail.smtp.defaultserver", "smtp1");
user_pref("mail.smtpserver.smtp1.hostname", "127.0.0.1");
user_pref("mail.smtpserver.smtp1.authMethod", 1);
user_pref("mail.smtpserver.smtp1.try_ssl", 0);
user_pref("mail.provider.suppress_dialog_on_startup", true);
user_pref("mail.shell.checkDefaultClient", false);
user_pref("mail.rights.version", 1);
user_pref("network.proxy.type", 0);
user_pref("mail.smtpserver.smtp1.port", )"
               + port + ");\n";
    }

    // Owned by the list of programs, so TearDown ends the server along with the mail program.
    QProcess* server = nullptr;
    QByteArray port;
};

} // namespace orvane
