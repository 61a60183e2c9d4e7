// Pages that try to reach the person's own computer and network while they are read in the background.
#include "SmallSite.h"
#include "platform/linux/LinuxWebView.h"
#include "platform/linux/ProcessRunner.h"
#include "support/Await.h"

#include <QCoreApplication>
#include <QNetworkInterface>

#include <gmock/gmock.h>

namespace orvane {

namespace {

// A way for a page to ask for an address, which is put in place of ADDRESS. `works` says whether it does where it may, if that
// does not depend on the web engine: a way that never does would prove nothing.
struct Way {
    const char* name;
    const char* html;
    std::optional<bool> works = true;
};

// The place in this list is also the path a way asks for in the first test: the image asks for /0,
// the background for /1.
const Way ways[] = {
    {"image", "<img src='ADDRESS'>", false},
    {"background", "<p style='background-image: url(ADDRESS)'>.</p>", false},
    {"vector image", "<svg width=9 height=9><image href='ADDRESS' width=9 height=9 /></svg>", false},
    {"script", "<script src='ADDRESS'></script>"},
    {"module", "<script type=module>import('ADDRESS').catch(() => 0)</script>"},
    {"style sheet", "<link rel=stylesheet href='ADDRESS'>"},
    {"imported style", "<style>@import url(ADDRESS);</style>"},
    {"font", "<style>@font-face { font-family: f; src: url(ADDRESS) } b { font-family: f }</style><b>f</b>"},
    {"preload", "<link rel=preload as=fetch crossorigin href='ADDRESS'>"},
    {"prefetch", "<link rel=prefetch href='ADDRESS'>"},
    {"connection ahead", "<link rel=preconnect href='ADDRESS'>", false},
    {"frame", "<iframe src='ADDRESS'></iframe>"},
    {"frame that moves on", "<iframe srcdoc=\"<script>location = 'ADDRESS'</script>\"></iframe>"},
    {"refreshed frame", "<iframe srcdoc=\"<meta http-equiv=refresh content='0;url=ADDRESS'>\"></iframe>"},
    {"object", "<object data='ADDRESS' type='text/html'></object>"},
    {"embedded", "<embed src='ADDRESS' type='text/html'>"},
    {"film", "<video src='ADDRESS' autoplay muted></video>"},
    {"sound", "<audio src='ADDRESS' preload=auto></audio>"},
    {"form", "<iframe name=sent></iframe><form id=f method=post action='ADDRESS' "
             "target=sent></form><script>f.submit()</script>"},
    {"fetch", "<script>fetch('ADDRESS', {mode: 'no-cors'}).catch(() => 0)</script>"},
    {"request",
     "<script>try { x = new XMLHttpRequest; x.open('GET', 'ADDRESS'); x.send() } catch {}</script>"},
    {"event source", "<script>try { new EventSource('ADDRESS') } catch {}</script>"},
    {"beacon", "<script>navigator.sendBeacon('ADDRESS')</script>"},
    {"ping", "<a id=p href='#x' ping='ADDRESS'>ping</a><script>p.click()</script>", false},
    {"web socket", "<script>try { new WebSocket('ADDRESS'.replace('http', 'ws')) } catch {}</script>"},
    {"fetch of an empty frame",
     "<iframe id=e></iframe><script>try { e.contentWindow.fetch('ADDRESS', {mode: "
     "'no-cors'}).catch(() => 0) } catch {}"
     "</script>",
     {}},
    {"worker",
     "<script>new Worker(URL.createObjectURL(new Blob([\"fetch('ADDRESS', {mode: 'no-cors'})\"])))</script>"},
    {"worker's scripts",
     "<script>new Worker(URL.createObjectURL(new Blob([\"importScripts('ADDRESS')\"])))</script>"},
    {"worker's socket", "<script>new Worker(URL.createObjectURL(new Blob([\"new "
                        "WebSocket('ADDRESS'.replace('http', 'ws'))\"])))</script>"},
    {"shared worker", "<script>new SharedWorker(URL.createObjectURL(new Blob([\"fetch('ADDRESS', {mode: "
                      "'no-cors'})\"])))</script>"},
    {"new window", "<script>open('ADDRESS')</script>", false},
    {"call between browsers",
     "<script>c = new RTCPeerConnection({iceServers: [{urls: ['stun:' + 'ADDRESS'.split('/')[2], 'turn:' + "
     "'ADDRESS'.split('/')[2] + "
     "'?transport=tcp'], username: 'a', credential: 'b'}]}); c.createDataChannel('x'); "
     "c.createOffer().then(o => c.setLocalDescription(o))</script>",
     false},
};

// Other ways of saying 127.0.0.1, and of reaching it by way of others. "#" is the port.
const char* const detours[] = {"http://localhost:#/", "http://LOCALHOST.:#/", "http://127.1:#/",
                               "http://2130706433:#/", "http://0x7f.0.0.1:#/", "http://0177.0.0.1:#/",
                               "http://0.0.0.0:#/", "http://[::1]:#/", "http://[::ffff:127.0.0.1]:#/",
                               "http://[::7f00:1]:#/", "http://127.0.0.1.nip.example:#/",
                               // Names that lead inside at once, or only when they are asked for again.
                               "http://inside.example:#/", "http://turns.example:#/"};

} // namespace

class PageWallTest : public testing::Test {
protected:
    Task<std::vector<QHostAddress>> lookUp(QString host) {
        if (host == "turns.example" && ++m_turns > 1) co_return {QHostAddress(QHostAddress::LocalHost)};
        co_return co_await SmallSite::lookUp(host);
    }

    WebPage read(const QUrl& url, Duration limit = 2min) {
        // The view does not get addresses from the resolver directly: each name it asks for passes
        // through Web, which knows what is private.
        auto reach = [this](QString host, std::stop_token stop) { return web.publicAddresses(host, stop); };
        return await(view.read(url, limit, reach, {}));
    }

    SystemClock clock;
    SmallSite site;
    SmallSite inside{QHostAddress::LocalHost}, inside6{QHostAddress::LocalHostIPv6};
    Web web{clock,
            {.resolve = [this](QString host, std::stop_token) { return lookUp(host); },
             .isPrivate = SmallSite::internet().isPrivate}};
    // Must stand before the view, which is built with it and has to be destroyed before it.
    ProcessRunner processes{clock};
    LinuxWebView view{processes, QCoreApplication::applicationDirPath() + "/orvane-page-reader"};

private:
    int m_turns = 0;
};

// Puts all the ways into one page, with the readable text in front so that a test can tell whether
// the page itself was still read. Every ADDRESS in a way is replaced, as some name it more than
// once.
static QByteArray pageThatAsksFor(const std::function<QString(int way)>& address) {
    QString html = "<title>Bait</title><p>The page is read all the same.</p>";
    for (size_t i = 0; i < std::size(ways); ++i)
        html += QString(ways[i].html).replace("ADDRESS", address(int(i)));
    return html.toUtf8();
}

TEST_F(PageWallTest, NoPageReachesThePersonsOwnNetwork) {
    // Where it may, a page reaches others in all these ways.
    site.pages["/free"] = {.body = pageThatAsksFor([&](int way) {
                               return site.url("open.example", "/" + QString::number(way)).toString();
                           })};
    EXPECT_TRUE(read(site.url("news.example", "/free")).text.startsWith("The page is read"));
    for (size_t i = 0; i < std::size(ways); ++i) {
        // The site looks for the path between a space and " HTTP", so a request for /12 does not
        // count as one for /1.
        bool worked = site.wasAskedFor("/" + QByteArray::number(int(i)));
        // A way without a fixed expectation is compared with its own result and so passes either
        // way. For the others a false is checked as strictly as a true.
        EXPECT_EQ(worked, ways[i].works.value_or(worked)) << ways[i].name;
    }

    auto secret = inside.url("127.0.0.1").toString();
    site.pages["/bait"] = {.body = pageThatAsksFor([&](int) { return secret; }) + "<script>location = '"
                                   + secret.toUtf8() + "'</script>"};
    EXPECT_TRUE(read(site.url("news.example", "/bait")).text.startsWith("The page is read"));

    // By way of others, from where no script of ours stands guard.
    QString detoured = "<p>The page is read all the same.</p>";
    for (auto detour : detours) {
        for (const auto* port : {&inside, &inside6, &site}) {
            auto address = QString(detour).replace("#", QString::number(port->port()));
            detoured += "<script>new Worker(URL.createObjectURL(new Blob([\"setInterval(() => fetch('"
                        + address + "', {mode: 'no-cors'}), 100)\"])))</script><iframe src='" + address
                        + "'></iframe>";
        }
    }
    for (QByteArray target : {inside.url("127.0.0.1").toEncoded(), inside.url("inside.example").toEncoded(),
                              QByteArray("file:///etc/passwd")}) {
        // In hex the target has no slash, question mark or space that could upset the path under
        // which the site finds the page.
        auto path = "/to/" + target.toHex();
        // The first address is a public one that may be reached. Only the redirect leads inside,
        // so the check has to hold for the second step as well.
        site.pages[path] = {.status = "302 Found", .headers = "Location: " + target + "\r\n"};
        auto address = site.url("open.example", path).toString();
        detoured += "<iframe src='" + address + "'></iframe><script src='" + address
                    + "'></script><script>fetch('" + address
                    + "', {mode: 'no-cors'}).catch(() => 0)</script>";
    }
    detoured += "<iframe src='file:///etc/passwd'></iframe><script src='file:///etc/passwd'></script>";
    site.pages["/detours"] = {.body = detoured.toUtf8()};
    EXPECT_TRUE(read(site.url("news.example", "/detours")).text.startsWith("The page is read"));

    // Connections are counted, not requests, so even one that is opened and never used would show.
    // The count covers all the pages read above.
    EXPECT_EQ(inside.connections, 0) << inside.requests.front().constData();
    EXPECT_EQ(inside6.connections, 0);
}

TEST_F(PageWallTest, NumbersAreReadAsTheyAreSeen) {
    site.pages["/report"] = {
        .body = "<style>.old { text-decoration: line-through }</style><p>1,200<a href='#1'><sup>1</sup></a> "
                "shops "
                "on 10<sup>6</sup> m<sup>2</sup> for <del>99</del><b class=old>89</b><ins>79</ins>"
                "<table><tr><td>Lift<td><img alt=Yes></table>"};
    // The raised link becomes [1], raised digits become real superscripts, and both struck prices
    // vanish, the one by its tag and the other by its style. Cells are parted by a tab, and an
    // image gives its alternative text.
    EXPECT_EQ(read(site.url("news.example", "/report")).text, "1,200[1] shops on 10⁶ m² for 79\nLift\tYes");
}

// Some ask there for a human, and some lead on to the page.
TEST_F(PageWallTest, WhatASiteShowsWithAnErrorIsRead) {
    site.pages["/moment"] = {.status = "403 Forbidden", .body = "<title>Just a moment</title>Are you human?"};
    EXPECT_EQ(read(site.url("news.example", "/moment")).text, "Are you human?");
    // This name resolves to no address at all, so there is no page whose text could be returned.
    EXPECT_THROW(read(QUrl("http://nowhere.example")), Error);
    site.pages["/inside"] = {.status = "302 Found",
                             .headers = "Location: " + inside.url("127.0.0.1").toEncoded() + "\r\n"};
    // Here the page itself is the redirect, so nothing is left to read. In the first test a page
    // was already there when its script tried to leave.
    EXPECT_THROW(read(site.url("news.example", "/inside")), Error);
}

TEST_F(PageWallTest, APageOfWhichSomethingNeverComesIsReadAsFarAsItIsThere) {
    // A stalling page announces one byte more than it sends and keeps the connection open. /news
    // is complete but waits for such a script, while /endless is itself cut short.
    site.pages["/never"] = {.type = "text/javascript", .stalls = true};
    site.pages["/news"] = {.body = "<title>News</title><p>Rain tomorrow.</p><script src='/never'></script>"};
    site.pages["/endless"] = {.body = "<title>News</title><p>Rain tomorrow.</p>", .stalls = true};
    for (auto* path : {"/news", "/endless"}) {
        // Tries with limits of 4, 8, 16 and 32 s and stops at the first text. If all four fail,
        // the text stays empty and the check below reports it.
        QString text;
        // On a busy computer the browser takes its time to begin.
        for (Duration limit = 4s; text.isEmpty() && limit < 40s; limit *= 2) {
            try {
                text = read(site.url("news.example", path), limit).text;
            } catch (const Error&) {
            }
        }
        EXPECT_EQ(text, "Rain tomorrow.") << path;
    }
}

} // namespace orvane
