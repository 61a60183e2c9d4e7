// The tabs of real browsers on a real desktop, while the person works in another app.
#include "base/Files.h"
#include "desktop/RealDesktop.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxBrowserTabs.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/ProcessRunner.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"
#include "web/SmallSite.h"

#include <QStandardPaths>

#include <gmock/gmock.h>

#include <unistd.h>

namespace orvane {

// The desktop is shared by the whole suite, while each test gets its own folder, site and tab
// service. Both tests start a browser with the extension from the unpacked archive and pass its
// app id to workIn, which expects one tab at the start and leaves that same tab at the end.
class BrowserTabsTest : public testing::Test {
protected:
    static void SetUpTestSuite() { s_desktop = std::make_unique<RealDesktop>(); }
    static void TearDownTestSuite() { s_desktop.reset(); }

    BrowserTabsTest() {
        tabs.introduceRelay();
        s_desktop->run("tar", {"xf", QCoreApplication::applicationDirPath() + "/orvane-tabs.tar", "-C",
                               folder.path("")});
    }

    // With nothing in front this gives an empty string, so a wait for "XTerm" keeps polling.
    QString inFront() const {
        auto app = computer.apps.frontmost();
        return app ? app->name : QString();
    }

    // Waits until the app is listed and its tabs can be reached, since a browser may be running
    // before access is granted. If the wait fails, the test is marked as failed but goes on with
    // an empty App, because a fatal assertion can't be used in a function that returns a value.
    App running(const QString& id) {
        std::optional<App> browser;
        EXPECT_TRUE(runUntil([&] {
            for (const auto& app : computer.apps.running()) {
                if (app.id == id) browser = app;
            }
            return browser && await(tabs.access(*browser)) == BrowserTabs::Access::granted;
        }));
        return browser.value_or(App());
    }
    // A listing that fails counts as no tabs, so callers wait for a size before they index.
    std::vector<BrowserTab> list(const App& browser) {
        return await(tabs.tabs(browser, {})).value_or(std::vector<BrowserTab>());
    }

    // Everything that Orvane does with tabs, in a browser that has one.
    void workIn(const QString& id) {
        auto browser = running(id);
        // The terminal starts after the browser so that it takes the front. The last check of this
        // method then shows that no tab work has taken it back.
        s_desktop->start("xterm", {"-title", "Where the person works"});
        ASSERT_TRUE(runUntil([&] { return inFront() == "XTerm"; }));
        auto list = [&] { return this->list(browser); };
        ASSERT_TRUE(runUntil([&] { return list().size() == 1; }));
        auto first = list().front();

        site.pages["/"] = {.body = "<title>Hello</title>"};
        auto opened =
            await(tabs.open(browser, site.url("127.0.0.1"), BrowserTabs::Place::tab, first.window, {}));
        ASSERT_TRUE(opened);
        // Indexes count from one: the new tab has index 2 and is now[1] in the list below.
        EXPECT_EQ(opened->tab.index, 2);
        EXPECT_EQ(opened->previous, first.id);
        // The tab exists before its page has loaded, so the title has to be waited for.
        EXPECT_TRUE(runUntil([&] {
            auto now = list();
            return now.size() == 2 && now[1].title == "Hello" && now[1].isCurrent;
        }));
        // Half a letter in a title, and far too many of them, hide no other tab.
        site.pages["/hostile"] = {
            .body = "<script>document.title = 'Half \\ud83d' + 'T'.repeat(3000000)</script>"};
        auto hostile = await(
            tabs.open(browser, site.url("127.0.0.1", "/hostile"), BrowserTabs::Place::tab, first.window, {}));
        ASSERT_TRUE(hostile);
        EXPECT_TRUE(runUntil([&] {
            auto now = list();
            return now.size() == 3 && now[2].title.startsWith("Half");
        }));
        // The result is the number of tabs closed, here one of one.
        EXPECT_EQ(await(tabs.close(browser, {hostile->tab.id}, {})), 1);
        EXPECT_TRUE(await(tabs.select(browser, first.id, {})));
        EXPECT_TRUE(list().at(0).isCurrent);
        EXPECT_FALSE(await(tabs.select(browser, 999'999, {})));

        auto window = await(tabs.open(browser, QUrl("about:blank"), BrowserTabs::Place::window, {}, {}));
        ASSERT_TRUE(window);
        EXPECT_NE(window->tab.window, first.window);
        // A new window hides no earlier tab of its own, unlike the tab opened above, which names
        // the first one.
        EXPECT_EQ(window->previous, std::nullopt);
        // The first tab, the "Hello" tab and the new window's tab remain.
        EXPECT_EQ(list().size(), 3u);
        // The unknown id is passed over and not counted: three ids, two closed.
        EXPECT_EQ(await(tabs.close(browser, {opened->tab.id, window->tab.id, 999'999}, {})), 2);
        EXPECT_EQ(list().size(), 1u);
        EXPECT_EQ(inFront(), "XTerm");
    }

    static std::unique_ptr<RealDesktop> s_desktop;
    TemporaryFolder folder;
    SmallSite site{QHostAddress::LocalHost};
    // Members are built in this order and destroyed in reverse, so the clock, secrets and
    // processes must stay above the objects that are constructed from them.
    SystemClock clock;
    MemorySecrets secrets;
    LinuxPlatform linux_{clock, secrets};
    Platform computer = linux_.ports();
    ProcessRunner processes{clock};
    LinuxBrowserTabs tabs{clock, processes, QCoreApplication::applicationDirPath()};
};
std::unique_ptr<RealDesktop> BrowserTabsTest::s_desktop;

TEST_F(BrowserTabsTest, Chromium) {
    if (QStandardPaths::findExecutable("chromium").isEmpty()) GTEST_SKIP() << "It is not installed.";
    QStringList options{"--no-first-run", "--disable-gpu", "--password-store=basic", "about:blank",
                        "--load-extension=" + folder.path("chromium/extensions/orvane")};
    // It refuses to run as root otherwise.
    if (::geteuid() == 0) options.push_back("--no-sandbox");
    auto& chromium = s_desktop->start("chromium", options);
    workIn("chromium");

    // Two people at one browser, or one with two accounts: each profile has its own tabs.
    auto browser = running("chromium");
    auto alone = list(browser);
    ASSERT_EQ(alone.size(), 1u);
    // The same options serve again, with just the profile added. The running Chromium takes over
    // this second launch, so the first process is the one to stop at the end.
    options.push_front("--profile-directory=Second");
    s_desktop->start("chromium", options);
    ASSERT_TRUE(runUntil([&] { return list(browser).size() == 2; }));
    auto both = list(browser);
    EXPECT_EQ(both[0].windowOrder, 1);
    EXPECT_EQ(both[1].windowOrder, 2);
    EXPECT_EQ(both[1].id, alone[0].id) << "the newest is in front";
    // Each window gets a second tab, then its old tab is selected again. That makes four tabs, so
    // closing the two old ones leaves one in each window.
    for (const auto& tab : both) {
        auto opened = await(tabs.open(browser, QUrl("about:blank"), BrowserTabs::Place::tab, tab.window, {}));
        ASSERT_TRUE(opened);
        EXPECT_EQ(opened->tab.window, tab.window);
        EXPECT_TRUE(await(tabs.select(browser, tab.id, {})));
    }
    EXPECT_EQ(await(tabs.close(browser, {both[0].id, both[1].id}, {})), 2);
    EXPECT_EQ(list(browser).size(), 2u);

    // This comes last because running() waits for access to be granted, which no longer holds
    // afterwards.
    EXPECT_TRUE(tabs.forget());
    EXPECT_TRUE(runUntil([&] { return await(tabs.access(browser)) == BrowserTabs::Access::notDetermined; }));
    chromium.terminate();
    // The browser must be gone before the fixture removes the folder that holds its extension.
    chromium.waitForFinished();
}

TEST_F(BrowserTabsTest, Firefox) {
    if (QStandardPaths::findExecutable("firefox-esr").isEmpty()) GTEST_SKIP() << "It is not installed.";
    auto extension =
        Files::read(folder.path("mozilla/extensions/{ec8030f7-c20a-464f-9b0e-13a3a9e97384}/tabs@orvane.xpi"));
    // Firefox looks in a profile for an extension file named after the extension's id. This and
    // user.js must be in place before the start, when both are read.
    Files::write(folder.path("profile/extensions/tabs@orvane.xpi"), extension.value());
    // What the system's folder for extensions does by itself.
    Files::write(folder.path("profile/user.js"),
                 "user_pref('xpinstall.signatures.required', false);\n"
                 "user_pref('extensions.autoDisableScopes', 0);\n"
                 "user_pref('browser.aboutwelcome.enabled', false);\n"
                 "user_pref('datareporting.policy.dataSubmissionEnabled', false);\n");
    auto& firefox = s_desktop->start("firefox-esr", {"--profile", folder.path("profile"), "about:blank"});
    workIn("firefox-esr");
    firefox.terminate();
    firefox.waitForFinished();
}

} // namespace orvane
