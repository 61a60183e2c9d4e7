/*
 * Checks the decisions about browser tabs with plain tables and lists, without a browser. They
 * follow the life of a tab: how a request wants a page opened, which open tab or window serves for
 * it, what becomes of the tab afterwards, and how the open tabs are described to the model. The
 * tab lists are written out by hand, and each expectation rests on their order, their current tabs
 * and their titles or addresses.
 */
#include "web/TabChoice.h"

#include "web/TabInventory.h"

#include <gmock/gmock.h>

namespace orvane {

using Verdict = TabEnding::Verdict;

TEST(TabChoiceTest, ReadsFromTheRequestHowAPageIsToBeOpened) {
    struct Case {
        const char* request;
        OpenIntent intent;
        bool newTab = false, newWindow = false;
    };
    // The two flags decide only when the request is empty or blank, and then a new window wins
    // over a new tab. Words are judged in context: "what's new" asks for no new tab, and "how
    // much" is no lookup when something is to be bought.
    const Case cases[] = {
        {"mở tab mới giúp tôi", OpenIntent::newTab},
        {"open it in a new window, not a new tab", OpenIntent::newWindow},
        {" ", OpenIntent::newWindow, true, true},
        {"", OpenIntent::newTab, true, false},
        // What the model adds does not count beside the person's own words.
        {"the news site", OpenIntent::reuse, true, true},
        {"what is the exchange rate?", OpenIntent::lookup},
        {"Giá vàng hôm nay", OpenIntent::lookup},
        {"show me the weather", OpenIntent::reuse},
        {"how much does it cost to buy one", OpenIntent::reuse},
        {"what's new", OpenIntent::reuse},
        {"xem phim gì hay?", OpenIntent::reuse},
    };
    for (const auto& one : cases)
        EXPECT_EQ(TabChoice::resolvedIntent(one.request, one.newTab, one.newWindow), one.intent)
            << one.request;
}

TEST(TabChoiceTest, KnowsWhatBecomesOfATabInTheEnd) {
    struct Case {
        const char* request;
        TabEnding::Done done;
        Verdict verdict;
    };
    // Where several signs meet, the table fixes which one wins. Text left in the page brings the
    // tab forward, but not once it was sent. A request to watch something brings it forward even
    // after sending.
    const Case cases[] = {
        {"what is the weather in the capital?", {}, Verdict::close},
        {"open the news site", {}, Verdict::bringForward},
        {"find the cheapest flight and book it", {}, Verdict::close},
        {"play some jazz", {}, Verdict::keep},
        {"something quiet", {.playsMusic = true}, Verdict::keep},
        {"watch the trailer", {.sent = true}, Verdict::bringForward},
        {"write to Lan", {.sent = true}, Verdict::close},
        {"write to Lan", {.sendNotMade = true}, Verdict::keep},
        {"write to Lan", {.leavesText = true}, Verdict::bringForward},
        {"write to Lan", {.sent = true, .leavesText = true}, Verdict::close},
        {"mở trang báo và gửi cho Lan", {}, Verdict::close},
    };
    for (const auto& one : cases)
        EXPECT_EQ(TabEnding::of(one.request, one.done).verdict, one.verdict) << one.request;
}

// Reduces the chosen tab to its id, so that a case can compare it with a number or with nothing.
static std::optional<qint64> chosen(const char* url, const std::vector<BrowserTab>& tabs,
                                    OpenIntent intent = OpenIntent::reuse) {
    auto tab = TabChoice::selectExisting(QUrl(url), tabs, intent);
    return tab ? std::optional(tab->id) : std::nullopt;
}

TEST(TabChoiceTest, FindsTheTabThatShowsThePage) {
    // Window 1 is in front and shows a call. Tabs 2 and 4 hold the same page but for the closing
    // slash, and only 4 is already visible. Tab 3 is the shop's front page but lies behind the
    // call, so tab 5 in window 2 is chosen although it shows the cart.
    const std::vector<BrowserTab> tabs{
        {.window = 1,
         .id = 1,
         .windowOrder = 1,
         .index = 1,
         .isCurrent = true,
         .url = "https://meet.example/call"},
        {.window = 1, .id = 2, .windowOrder = 1, .index = 2, .url = "https://news.example/today/"},
        {.window = 1, .id = 3, .windowOrder = 1, .index = 3, .url = "https://www.shop.example/"},
        {.window = 2,
         .id = 4,
         .windowOrder = 2,
         .index = 1,
         .isCurrent = true,
         .url = "https://news.example/today"},
        {.window = 2, .id = 5, .windowOrder = 2, .index = 2, .url = "https://shop.example/cart"}};
    // One that is visible hides nothing.
    EXPECT_EQ(chosen("https://news.example/today", tabs), 4);
    EXPECT_EQ(chosen("https://news.example/today", tabs, OpenIntent::lookup), 4);
    EXPECT_EQ(chosen("https://news.example/today", tabs, OpenIntent::newTab), std::nullopt);
    // The path is compared with its case, unlike the slash at its end.
    EXPECT_EQ(chosen("https://news.example/Today", tabs), std::nullopt);
    // For the front page of a site the site will do, and no tab comes before a call.
    EXPECT_EQ(chosen("https://shop.example", tabs), 5);
    EXPECT_EQ(chosen("https://www.shop.example/#top", tabs), 5);
    // With a query it is no longer the front page, so another page of the same site will not do.
    EXPECT_EQ(chosen("https://shop.example/?q=1", tabs), std::nullopt);
    // A lookup needs the page itself. It is content with tab 4 above, but not with a tab that
    // merely shows the same site.
    EXPECT_EQ(chosen("https://shop.example", tabs, OpenIntent::lookup), std::nullopt);
    EXPECT_EQ(chosen("mailto:lan@shop.example", tabs), std::nullopt);

    // Window 1 is in front but shows the call, so window 2 is preferred. When the call's window is
    // the only one, it is taken after all.
    EXPECT_EQ(TabChoice::preferredWindow(tabs, false), 2);
    EXPECT_EQ(TabChoice::preferredWindow({tabs[0]}, true), 1);
    EXPECT_EQ(TabChoice::preferredWindow({tabs[1], tabs[3]}, false), 1);
    EXPECT_EQ(TabChoice::preferredWindow({tabs[1], tabs[3]}, true), 2);
    EXPECT_EQ(TabChoice::preferredWindow({}, true), std::nullopt);
}

TEST(TabChoiceTest, DescribesTabsForTheModel) {
    std::vector<BrowserTab> many(10, BrowserTab{.url = "https://a.example/"});
    std::vector<BrowserTab> tabs{
        {.windowOrder = 1, .index = 1, .url = "https://News.example/x", .title = QString(49, 'n')},
        {.windowOrder = 2,
         .index = 1,
         .isCurrent = true,
         .url = "https://b.example",
         .title = "Cuộc gọi với Lan"},
        {.windowOrder = 1, .index = 2, .isCurrent = true, .url = "about:blank", .title = " Meeting notes "},
        {.windowOrder = 2, .index = 2}};
    // Tabs that are current come first, whatever their order in the list. The title about a call
    // marks one as busy. Hosts are put in small letters, titles are trimmed and cut after 48
    // characters, and a tab without an address is called empty.
    EXPECT_THAT(TabInventory::lines({{"Chromium", true, tabs}}),
                testing::ElementsAre("Chromium tabs:", "- [ACTIVE] w1#2 about:blank \"Meeting notes\"",
                                     "- [SHOWN][BUSY] w2#1 b.example \"Cuộc gọi với Lan\"",
                                     "- [BG] w1#1 news.example \"" + QString(48, 'n') + "…\"",
                                     "- [BG] w2#2 empty"));
    auto lines = TabInventory::lines(
        {{"One", true, many}, {"None", false, {}}, {"Two", false, many}, {"Three", false, many}});
    // The first browser fills 11 lines, a heading and ten tabs. The one without tabs gets no
    // heading, so "Two" follows at index 11. Only six lines remain for the last two browsers,
    // whose 20 tabs are therefore not all listed.
    EXPECT_EQ(lines.size(), 17u);
    EXPECT_EQ(lines[11], "Two tabs:");
}

} // namespace orvane
