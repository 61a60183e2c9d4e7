#include "system/MediaTools.h"

#include "ToolBench.h"
#include "foundation/MusicSite.h"

namespace orvane {

using MediaToolsTest = ToolBench;

TEST_F(MediaToolsTest, FindsTheAddressOfTheMusicSite) {
    struct Case {
        const char* setting;
        const char* query;
        const char* address;
    };
    // A setting without a scheme gets https, blanks around it are dropped, and each {query} is
    // replaced. The query is encoded so that a&b=c stays one value: & becomes %26 and = becomes
    // %3D. Other schemes, a missing host and a blank inside the address give no address.
    const Case cases[] = {
        {"music.example/search?q={query}", "Sơn Tùng", "https://music.example/search?q=S%C6%A1n%20T%C3%B9ng"},
        {" http://music.example/{query}/{query} ", "a&b=c+d/e?f#g",
         "http://music.example/a%26b%3Dc%2Bd%2Fe%3Ff%23g/a%26b%3Dc%2Bd%2Fe%3Ff%23g"},
        {"https://music.example", "anything", "https://music.example"},
        {"music.example/a b", "x", ""},
        {"ftp://music.example/{query}", "x", ""},
        {"https:///{query}", "x", ""},
        {"file:///etc/passwd", "x", ""},
        {"", "x", ""},
    };
    for (const auto& one : cases) {
        Settings settings;
        settings.set(MusicSite::setting, one.setting);
        auto address = MusicSite::address(one.query, settings).value_or(QUrl());
        EXPECT_EQ(address.toString(QUrl::FullyEncoded), one.address) << one.setting;
        // The first character of an empty text is zero, so a case without an address must also
        // count as not configured.
        EXPECT_EQ(MusicSite::isConfigured(settings), *one.address != 0) << one.setting;
    }
}

// The coroutine takes url by value and so keeps its own copy while suspended. The list is a
// reference and must outlive the task.
static Task<ToolResult> opened(std::vector<QUrl>& urls, QUrl url) {
    urls.push_back(url);
    co_return url.host() == "broken.example" ? ToolResult::failed("It did not open.")
                                             : ToolResult::ok("Opened.");
}

TEST_F(MediaToolsTest, OpensMusic) {
    Settings settings;
    std::vector<QUrl> urls;
    auto music = MediaTools::playMusic(settings, [&](QUrl url, RequestScope) { return opened(urls, url); });
    EXPECT_TRUE(
        call(music, {{"query", "Lạc trôi"}}).startsWith("Failed: No default music site is configured."));
    settings.set(MusicSite::setting, "music.example/{query}");
    EXPECT_EQ(call(music, {{"query", "Lạc trôi"}}),
              "Opened music.example for \"Lạc trôi\". look_at_screen and press play on the first result.");
    // Without {query} the address cannot carry the search, so the answer tells the model to type
    // it on the page.
    settings.set(MusicSite::setting, "music.example");
    EXPECT_EQ(call(music, {{"query", "x"}}), "Opened music.example. look_at_screen, fill the search box with "
                                             "\"x\", press return, and press play on "
                                             "the first result.");
    settings.set(MusicSite::setting, "broken.example");
    EXPECT_EQ(call(music, {{"query", "x"}}), "Failed: It did not open.");
    // Four calls but three addresses: the first stopped before opening anything, as no site was
    // set.
    EXPECT_EQ(urls.size(), 3u);
}

TEST_F(MediaToolsTest, RunsTheShortcutThatIsMeant) {
    auto shortcut = MediaTools::runShortcut(computer.processes);
    auto run = [&](const QString& name) { return call(shortcut, {{"name", name}}); };
    EXPECT_EQ(run("Dark Mode"), "Failed: Shortcuts is not installed on this computer.");

    auto& scripts = desktop.processes.scripts;
    // An entry gives the program, its leading arguments and the result, so "run" alone also
    // answers for "run", "Dark Mode Off". The list has stray blanks and an empty line, which must
    // not end up in the names.
    scripts = {{"shortcuts",
                {"list"},
                {.status = 0, .output = "Dark Mode\n Dark Mode Off \n\nSend to Anna\nBroken\n"}},
               {"shortcuts", {"run", "Broken"}, {.status = 1}},
               {"shortcuts", {"run"}, {.status = 0}}};
    // This is also part of "Dark Mode Off", but a full match, whatever its case, wins over a
    // partial one.
    EXPECT_EQ(run("dark mode"), "Ran the shortcut \"Dark Mode\".");
    EXPECT_EQ(run("mode off"), "Ran the shortcut \"Dark Mode Off\".");
    EXPECT_EQ(desktop.processes.started.back().arguments, (std::vector<QString>{"run", "Dark Mode Off"}));
    // Part of a name is enough only when it fits a single shortcut. This fits two, so nothing runs
    // and the names are listed.
    EXPECT_EQ(run("mode"),
              "Failed: No shortcut of the person's is called \"mode\". Theirs: Dark Mode, Dark Mode Off, "
              "Send to Anna, Broken.");
    EXPECT_EQ(run("broken"), "Failed: The shortcut \"Broken\" did not finish.");
    // The name is found without doubt, yet a shortcut that sends is turned down before it runs.
    EXPECT_EQ(run("anna"),
              "Failed: Not run: \"Send to Anna\" sends or calls, and Orvane sends only through the "
              "preview. Do it with propose_send.");
}

} // namespace orvane
