/*
 * Checks how pages are fetched: which hosts count as private, how redirects, limits, cancelling
 * and certificates are handled, and how bytes become text. The tests of Web fill the pages map of
 * a small local server, await a request, and then compare the text or look into the server's list
 * of requests. SmallSite::internet() is handed to Web so that the example names lead to these
 * servers. A refusal shows in the wording of the error and in a server that received nothing.
 */
#include "web/Web.h"

#include "SmallCertificate.h"
#include "SmallSite.h"
#include "support/Await.h"

#include <gmock/gmock.h>

namespace orvane {

TEST(PrivateHostsTest, KnowsEverySpellingOfAPrivateHost) {
    for (auto host : {"",
                      "LOCALHOST.",
                      "printer.local",
                      "a.localhost",
                      "[::1]",
                      "fe80::1%en0",
                      "::ffff:203.0.113.7",
                      "0:0:0:0:0:ffff:cb00:7107",
                      "fd12:3456::1",
                      "fc00::1",
                      "0x7f000001",
                      "0x7f.0.0.1",
                      "2130706433",
                      "3405803783",
                      "127.1",
                      "0177.0.0.1",
                      "10.0.0.1.nip.example",
                      "224.0.0.1",
                      "255.255.255.255",
                      "100.64.0.1",
                      "172.31.255.255",
                      "169.254.169.254",
                      "0.0.0.0",
                      "::",
                      "ff02::1",
                      "fec0::1",
                      "0:0:0:0:0:0:0:1",
                      "::7f00:1",
                      "64:ff9b::10.0.0.1",
                      "2002:7f00:1::",
                      "[FE80::1]"})
        EXPECT_TRUE(PrivateHosts::isPrivateOrLocalHost(host)) << host;
    for (auto host : {"example.com", "fc.example", "fdn.fr", "localhost.example", "203.0.113.7", "1.2.3.4.5",
                      "100.128.0.1", "172.32.0.1", "2001:db8::1", "64:ff9b::203.0.113.7", "99999999999"})
        EXPECT_FALSE(PrivateHosts::isPrivateOrLocalHost(host)) << host;
}

class WebTest : public testing::Test {
protected:
    // What came, or "Error: " with the reason.
    QString text(const QUrl& url) {
        try {
            return await(web.text(url, {}), clock);
        } catch (const Error& error) {
            return "Error: " + error.description;
        }
    }

    // Members are built in the order of declaration, so time exists before web receives it.
    SystemClock time;
    ManualClock clock;
    SmallSite site;
    SmallSite inside{QHostAddress::LocalHost};
    Web web{time, SmallSite::internet()};
};

TEST_F(WebTest, FetchesAsABrowserWouldWithoutCookies) {
    site.pages["/a"] = {.status = "302 Found", .headers = "Set-Cookie: id=1\r\nLocation: /b?x=%20#top\r\n"};
    // C3 A0 is the letter à in UTF-8, while FF is not valid there and becomes the replacement
    // character.
    site.pages["/b"] = {.body = "Xin ch\xC3\xA0o \xFF"};
    EXPECT_EQ(await(web.text(site.url("news.example", "/a#here"), {})), "Xin chào �");
    // Stops the test here if the count is wrong, because back() needs a request to exist.
    ASSERT_EQ(site.requests.size(), 2u);
    auto last = site.requests.back();
    EXPECT_TRUE(last.startsWith("GET /b?x=%20 HTTP/1.1\r\n")) << last.constData();
    EXPECT_TRUE(last.toLower().contains("\r\nhost: news.example:" + QByteArray::number(site.port()) + "\r\n"))
        << last.constData();
    EXPECT_TRUE(last.contains("Safari/605.1.15")) << last.constData();
    EXPECT_FALSE(last.toLower().contains("cookie")) << last.constData();
}

TEST_F(WebTest, NeverReachesThePersonsOwnNetwork) {
    inside.pages["/"] = {.body = "secret"};
    auto failure = "Error: A server with this name could not be found.";
    EXPECT_EQ(text(inside.url("127.0.0.1")), failure);
    EXPECT_EQ(text(inside.url("localhost")), failure);
    // One of its addresses is public.
    EXPECT_EQ(text(inside.url("inside.example")), failure);
    EXPECT_EQ(text(QUrl("file:///etc/passwd")), failure);
    EXPECT_EQ(text(QUrl("https:///path")), failure);
    // A redirect to a refused address is not followed; its own status, 302, is what gets reported.
    for (auto target : {inside.url("127.0.0.1"), inside.url("inside.example"), QUrl("file:///etc/passwd")}) {
        site.pages["/"] = {.status = "302 Found", .headers = "Location: " + target.toEncoded() + "\r\n"};
        EXPECT_EQ(text(site.url("news.example")), "Error: The server answered with error 302.")
            << qPrintable(target.toString());
    }
    // Must come before the next call, which does reach this server.
    EXPECT_TRUE(inside.requests.empty());
    // What the person set up themselves is theirs to choose.
    EXPECT_EQ(await(web.get(inside.url("127.0.0.1"), {}, Web::Target::chosenByPerson)).body, "secret");
}

TEST_F(WebTest, ReadsNoMoreThanItNeeds) {
    // The letter x is one byte and one character, so the expected size is the limit itself.
    site.pages["/long"] = {.body = QByteArray(3'000'000, 'x')};
    EXPECT_EQ(await(web.text(site.url("news.example", "/long"), {})).size(), 1'500'000);
    site.pages["/endless"] = {.body = "x", .stalls = true};
    Web impatient(clock, SmallSite::internet());
    EXPECT_THROW(await(impatient.text(site.url("news.example", "/endless"), {}), clock), Error);
    std::stop_source stop;
    auto endless = web.text(site.url("news.example", "/endless"), stop.get_token());
    stop.request_stop();
    EXPECT_THROW(await(std::move(endless)), Cancelled);
}

TEST_F(WebTest, ReadsOldPagesInTheirOwnLetters) {
    auto text = [&](const QByteArray& body, const QByteArray& charset = "utf-8") {
        // The helper's charset goes into the header; a page's own claim stands in its body.
        site.pages["/old"] = {.type = "text/html; charset=" + charset, .body = body};
        return await(web.text(site.url("news.example", "/old"), {}));
    };
    // E8 followed by m is invalid UTF-8, so the page's own charset is used, where E8 is è. The
    // next case has the same tag but valid UTF-8, and there the header holds.
    EXPECT_EQ(text("<meta charset=windows-1252>Cr\xE8me"), "<meta charset=windows-1252>Crème");
    EXPECT_EQ(text("<meta charset=windows-1252>Crème"), "<meta charset=windows-1252>Crème");
    EXPECT_EQ(text("Cr\xE8me"), "Crème") << "declared as Unicode, which it is not";
    // The server knows better than the page.
    EXPECT_EQ(text("<meta charset=utf-8>\x93\xFA\x96{", "\"Shift_JIS\""), "<meta charset=utf-8>日本");
    // Under this declared name, 93 and 94 are read as the curly quotes of windows-1252.
    EXPECT_EQ(text("\x93Yes\x94", "ISO-8859-1"), "“Yes”");
    EXPECT_EQ(text("<meta charset=windows-1252>Cr\xE8me", "nonsense"), "<meta charset=windows-1252>Crème");
    // FF FE marks little-endian UTF-16. The length is given because the text contains a zero byte,
    // at which a plain literal would end.
    EXPECT_EQ(text(QByteArray("\xFF\xFEH\0\xBF\x1E", 6)), "Hế");
}

TEST_F(WebTest, ReadsSeveralPagesAtOnceAndLeavesOutWhatSaysLittle) {
    // The limit lies between these two: 201 letters are kept, 200 are left out.
    site.pages["/one"] = {.body = "<p>" + QByteArray(201, 'a') + "</p>"};
    site.pages["/short"] = {.body = "<p>" + QByteArray(200, 'b') + "</p>"};
    site.pages["/two"] = {.body = "<nav>Home</nav>" + QByteArray(300, 'c')};
    site.pages["/paper"] = {.type = "application/pdf", .body = "%PDF-1.4\n" + QByteArray(300, 'd')};
    std::vector<QUrl> urls;
    for (auto path : {"/one", "/missing", "/short", "/two", "/paper"})
        urls.push_back(site.url("news.example", path));
    auto pages = await(web.readPages(urls, {}));
    EXPECT_EQ(pages,
              (std::vector<Web::ReadPage>{{urls[0], QString(201, 'a')}, {urls[3], QString(300, 'c')}}));
    EXPECT_TRUE(await(web.readPages({}, {})).empty());
}

// The connection goes to an address, and the certificate must be that of the name.
TEST_F(WebTest, ChecksCertificatesByTheNameOfTheSite) {
    SmallCertificate certificate("news.example");
    SmallSite secure(SmallSite::publicAddress(), certificate.server());
    secure.pages["/"] = {.body = "safe"};
    auto address = [&](const QString& host) {
        return QUrl("https://" + host + ":" + QString::number(secure.port()));
    };

    EXPECT_TRUE(text(address("news.example")).startsWith("Error: ")) << "nobody vouches for it";
    certificate.trust();
    // The fixture's web was built before trust() was called, this one after it.
    Web trustful(time, SmallSite::internet());
    EXPECT_EQ(await(trustful.text(address("news.example"), {})), "safe");
    // Same server and port as before; the name alone makes the certificate wrong.
    EXPECT_THROW(await(trustful.text(address("other.example"), {})), Error);
}

} // namespace orvane
