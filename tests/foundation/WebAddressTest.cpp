/*
 * Checks how typed text is sorted into addresses, searches and the rest, and how a host is shown
 * to the person. The first test walks a table of inputs with one expected word each; the second
 * compares shown hosts with what they should look like.
 */
#include "foundation/WebAddress.h"

#include <gtest/gtest.h>

namespace orvane {

// What Firefox and Chromium make of a text in their address bars: a host, "search", or "other".
TEST(WebAddress, KnowsWhatABrowserWouldOpen) {
    // What stands before "@" is not the host, but a backslash counts as a slash and ends the host
    // first, so the row with "\@" still opens example.com. Line breaks are removed before the
    // scheme is read, which makes "fi\nle:" a file address. A single word is a search unless it is
    // localhost or a path or query follows. A space after the colon makes "define:" a search, but
    // not "javascript:".
    const std::pair<QString, QString> cases[] = {
        {"example.com", "example.com"},
        {"https://example.com/a b?c=d e", "example.com"},
        {"example.com/a b", "example.com"},
        {"HTTP:example.com", "example.com"},
        {"https:/example.com", "example.com"},
        {"https:////example.com", "example.com"},
        {"https:\\\\example.com\\@shop.example", "example.com"},
        {"exa\nmple.com", "example.com"},
        {"example。com", "example.com"},
        {"an@example.com", "example.com"},
        {"shop.example@example.com", "example.com"},
        {"example.com:8080/x", "example.com"},
        {"localhost:8080", "localhost"},
        {"localhost", "localhost"},
        {"intranet/secret", "intranet"},
        {"intranet?secret", "intranet"},
        {"[::1]", "::1"},

        {"gold price today", "search"},
        {"giá vàng", "search"},
        {"weather", "search"},
        {"what is 1/2 of 3?", "search"},
        {"example.com reviews", "search"},
        {"define: entropy", "search"},
        {"recipe: rice with beans", "search"},
        {"", "search"},

        {"file:///home/an/.ssh/id_ed25519", "other"},
        {"FILE:/etc/passwd", "other"},
        {"fi\nle:///etc/passwd", "other"},
        {" file :///etc/passwd", "other"},
        {"/etc/passwd", "other"},
        {"~/.ssh", "other"},
        {"//example.com", "other"},
        {"javascript:alert(1)", "other"},
        {"javascript: alert(1)", "other"},
        {"data:text/html,<script>", "other"},
        {"steam: //run", "other"},
        {"view-source:https://example.com", "other"},
        {"about:config", "other"},
        {"chrome://settings", "other"},
        {"ftp://example.com", "other"},
        {"mailto:an@example.com", "other"},
        {"https://", "other"},
    };
    using Kind = WebAddress::Typed::Kind;
    for (const auto& [text, expected] : cases) {
        auto typed = WebAddress::typed(text);
        // Folds the result into one text for the table: the host for an address, otherwise the
        // name of the kind. The host of "[::1]" comes without its brackets.
        auto found = typed.kind == Kind::address  ? typed.url.host()
                     : typed.kind == Kind::search ? QString("search")
                                                  : QString("other");
        EXPECT_EQ(found, expected) << text.toStdString();
    }
}

TEST(WebAddress, AHostThatOnlyLooksKnownIsWrittenOut) {
    for (auto [address, shown] : std::map<QString, QString>{
             {"https://Example.com/a", "example.com"},
             {"https://tiếngviệt.vn", "tiếngviệt.vn"},
             {"https://p\u0430yp\u0430l.org/pay", "xn--pypl-53dc.org"},
             {"https://xn--80ak6aa92e.com", "xn--80ak6aa92e.com"},
         })
        EXPECT_EQ(WebAddress::shownHost(QUrl(address)), shown);
}

} // namespace orvane
