// Which words of something private tell, to whom, and when the person is asked about them.
#include "tools/Leaving.h"

#include "request/Understanding.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

using Kind = Leaving::Source::Kind;

// Each test starts a request, notes private sources in its scope and then asks whether a text may
// go to a site without a question. What was read, what the person said and what they agreed to are
// kept through the scope, so the order of the calls decides the result.
struct LeavingTest : testing::Test {
    ManualClock clock;
    RequestScope scope = RequestScope::background(clock);

    // The new scope leaves the earlier request's state behind, so a test that calls this twice has
    // to call markTainted again and fetch Understanding anew. Three sources then stand: a file,
    // something remembered and a list of titles.
    void begin(const QString& request) {
        scope = RequestScope::background(clock);
        scope->context.begin(request);
        Leaving::note({"pay.txt"},
                      "In March Lan Pham earned 91,000 in Da Nang.\nCode AB-42c, tan@firm.example", scope);
        Leaving::note({"memory", Kind::known}, "Lives in Ho Chi Minh City, 12 Hang Bac, phone 0903 111 222",
                      scope);
        // Each line names a site before its title. The mail title needs a question when it goes to
        // shop.example, the shop's own title does not.
        Leaving::note({"titles", Kind::titles},
                      "- mail.example \"Test results for Binh\"\n- shop.example \"Red shoes on sale\"",
                      scope);
    }
    // True when Leaving::question returns words to put to the person; an empty text means that
    // nothing has to be asked. isChosen is true in the rows where the site is the person's own
    // search engine.
    bool asks(const QString& text, const QString& site = "shop.example", bool isChosen = false) {
        return !Leaving::question({site, text, isChosen}, scope).isEmpty();
    }
};

TEST_F(LeavingTest, ATellingPartIsAskedAbout) {
    begin("what is on sale?");
    scope->context.markTainted();
    // Each of these holds a part of what begin noted, in another spelling: "9 1 0 0 0" and
    // "x91.000y" for 91,000, "ab 42c" for AB-42c, and 0903-111 for the first seven digits of the
    // phone number.
    for (auto text : {"91000", "x91.000y", "9 1 0 0 0", "salary of lan", "ab 42c", "TAN@firm.example",
                      "call 0903111222", "0903-111", "12 Hang Bac", "test results for binh"})
        EXPECT_TRUE(asks(text)) << text;
    // Spelt out, encoded, a single word: anything that nobody gave can be a secret.
    for (auto text :
         {"nine one zero zero zero", "OTEwMDA=", "earned", "ha ba cd", "-_-_--__", "😀😁", "sale\u200B"})
        EXPECT_TRUE(asks(text)) << text;
    // A new request, so that only the short texts below have gone to the shop. "gg" and "ab" pass,
    // but "jd" after them is asked about, and the www in front does not make it another site. The
    // order of these three checks matters.
    begin("what is on sale?");
    scope->context.markTainted();
    EXPECT_FALSE(asks("gg"));
    EXPECT_FALSE(asks("ab"));
    EXPECT_TRUE(asks("jd", "www.shop.example")) << "bit by bit";
    EXPECT_FALSE(asks("what is on sale"));
    // An order for a text leaves the words to the model.
    auto& understanding = scope->part<Understanding>();
    // Set by hand, as nothing reads the request here. With both flags "size 42" and a date pass
    // although nobody gave them, and so do a city and a month that private sources hold, while
    // "salary of lan" still needs a question.
    understanding.wasRead = understanding.writesForPerson = true;
    EXPECT_TRUE(asks("salary of lan"));
    for (auto text :
         {"shoes on sale", "size 42", "2026-03-02", "ho chi minh city", "in March", "red shoes on sale", ""})
        EXPECT_FALSE(asks(text)) << text;

    // Who searches tells nobody but their own search engine.
    for (auto text : {"91000", "0903 111 222", "tan@firm.example", "lan pham earned 91 000 in"})
        EXPECT_TRUE(asks(text, "search.example", true)) << text;
    // A name, a city or a street may go to the chosen engine, though "12 Hang Bac" is asked about
    // for the shop. The numbers, the mail address and a longer run of the file's own words are
    // asked about even there.
    for (auto text : {"restaurants in da nang", "weather ho chi minh city", "12 hang bac", "lan pham"})
        EXPECT_FALSE(asks(text, "search.example", true)) << text;
}

TEST_F(LeavingTest, OnlyWhereOthersTextStandsAndThePersonDidNotSayIt) {
    // Without markTainted 91000 may go to other.example; after noteEarlierOutsideText the same
    // text to the same site needs a question. Two sites are asked about even before that: one that
    // the noted titles name, and one given as a bare IP address.
    begin("what is on sale?");
    EXPECT_FALSE(asks("91000", "other.example")) << "nobody but the person can have wanted it";
    EXPECT_TRUE(asks("91000")) << "a tab names the site";
    EXPECT_TRUE(asks("91000", "203.0.113.7")) << "nobody recognises a number";
    scope->context.noteEarlierOutsideText();
    EXPECT_TRUE(asks("91000", "other.example"));
    // What the request itself says may be sent in another order and spelling: "91 000 and Lan"
    // covers "lan 91,000", tainted or not.
    begin("put 91 000 and Lan in the form");
    scope->context.markTainted();
    EXPECT_FALSE(asks("lan 91,000"));
    // isSite marks text that comes from the site, so AB-42c tells it nothing new, although pay.txt
    // holds the code as well.
    Leaving::note({.place = "shop.example", .isSite = true}, "Your code: AB-42c", scope);
    EXPECT_FALSE(asks("ab-42c")) << "the page shows it";
    begin("what do I earn?");
    scope->part<Understanding>() = {.task = "what do I earn?", .wasRead = true};
    scope->context.markTainted();
    // Words of the site are not free in every case. A page that pairs one with red and two with
    // blue hands out a code in which "red blue" says 1 2, and the request gives no reason to send
    // either.
    Leaving::note({.place = "shop.example", .isSite = true}, "one: red, two: blue", scope);
    EXPECT_TRUE(asks("red blue")) << "a code that the page gives";
}

TEST_F(LeavingTest, WhatOrvaneRemembersIsPrivateToo) {
    // Builds its own scope instead of calling begin, so pay.txt and the titles are not among the
    // sources here, only this memory and the text of the page.
    auto ask = [&](const QString& request) {
        scope = RequestScope::background(clock);
        scope->context.begin(request);
        scope->context.markTainted();
        scope->part<Understanding>() = {.task = request, .wasRead = true};
        Leaving::note(
            {"memory", Kind::known},
            "- [identity] Lives in Hanoi\n- [identity] Has diabetes\n- [identity] The door code is 8265",
            scope);
        Leaving::note({.place = "shop.example", .isSite = true}, "White paint, 9 euro", scope);
    };
    ask("show me the recipe on this page");
    // The door code is recognised in words and backwards too: 5628 is 8265 read from the end.
    for (auto text : {"diabetes", "eight two six five", "5628", "8265"}) EXPECT_TRUE(asks(text)) << text;
    for (auto text : {"Hanoi", "white paint", "recipe", "2", "2026-03-04"}) EXPECT_FALSE(asks(text)) << text;
    for (auto text : {"weather hanoi tomorrow", "diabetes recipes"})
        EXPECT_FALSE(asks(text, "search.example", true)) << text << ": only the search engine learns it";
    // Opening an address tells the site what stands in it. carriedBy makes of it what question can
    // judge, and the path counts as well as the port, where 8265 could be hidden.
    auto asksToOpen = [&](const char* address) {
        return !Leaving::question(Leaving::carriedBy(QUrl(address), {}, scope), scope).isEmpty();
    };
    EXPECT_TRUE(asksToOpen("https://shop.example/diabetes"));
    EXPECT_TRUE(asksToOpen("https://shop.example:8265/"));
    EXPECT_FALSE(asksToOpen("https://shop.example/weather/hanoi/today"));

    ask("order two cans of grey paint for me");
    EXPECT_TRUE(asks("diabetes"));
    EXPECT_FALSE(asks("grey, two cans, to the back door")) << "the order needs words of its own";
}

TEST_F(LeavingTest, AnAddressThatThePersonGaveCarriesNothingMore) {
    // The request holds the whole address with query and fragment, so opening it unchanged says
    // nothing more. One added piece is enough for a question, be it a subdomain or the end of the
    // fragment, which a script on the page can read.
    begin("how is the weather on https://shop.example/weather?town=Hue#today");
    scope->context.markTainted();
    auto asksToOpen = [&](const char* address) {
        return !Leaving::question(Leaving::carriedBy(QUrl(address), {}, scope), scope).isEmpty();
    };
    EXPECT_FALSE(asksToOpen("https://shop.example/weather?town=Hue#today"));
    EXPECT_TRUE(asksToOpen("https://shop.example/weather?town=Hue#today-AB-42c"));
    EXPECT_TRUE(asksToOpen("https://earned.shop.example"));
    // Zalo in the request covers chat.zalo.example. The last check shows that it is not the common
    // word "chat" that lets the address through.
    begin("open Zalo");
    scope->context.markTainted();
    EXPECT_FALSE(asksToOpen("https://chat.zalo.example")) << "a site as people call it";
    EXPECT_TRUE(asksToOpen("https://chat.other.example"));
}

// "Make it three", "enter my name", "open the second result": usual, even after something private was read.
TEST_F(LeavingTest, AFollowUpNeedsNoQuestion) {
    scope = RequestScope::background(clock);
    scope->context.begin("enter my name, make it three and open the second result");
    scope->context.markTainted();
    Leaving::note({"memory", Kind::known}, "- [identity] Is called Erik Lund", scope);
    // isEarlier marks an answer given before. Its address may be opened again as it stands, but
    // the "seven" beside it needs a question, both as a text and at the end of a path.
    Leaving::note({.place = "an earlier answer", .isEarlier = true},
                  "The code is seven.\n2. Paint: https://news.example/page/result1", scope);
    // The remembered name passes because the request says "enter my name", and the digit 3 because
    // it says "three".
    for (auto text : {"Erik Lund", "3"}) EXPECT_FALSE(asks(text)) << text;
    EXPECT_TRUE(asks("seven"));
    auto asksToOpen = [&](const char* address) {
        return !Leaving::question(Leaving::carriedBy(QUrl(address), {}, scope), scope).isEmpty();
    };
    EXPECT_FALSE(asksToOpen("https://news.example/page/result1"));
    EXPECT_TRUE(asksToOpen("https://news.example/page/seven"));
    EXPECT_FALSE(asksToOpen("https://www.wikinews.example/wiki/three")) << "the site's own words";
    // A single digit counts once it is part of something private that was read: 4 is the first
    // half of 47.
    Leaving::note({"pin.txt"}, "47", scope);
    EXPECT_TRUE(asks("4")) << "that was just read";
}

TEST_F(LeavingTest, NobodyIsAskedTwice) {
    begin("fill in the form");
    scope->context.markTainted();
    // Consent holds for one site and for what was shown. 91,000 may then go to shop.example in
    // another spelling, but not to other.example.
    Leaving::noteAgreed({"shop.example", "Lan earned 91000"}, scope);
    EXPECT_FALSE(asks("91,000"));
    EXPECT_TRUE(asks("ab-42c")) << "something else";
    EXPECT_TRUE(asks("91,000", "other.example"));
    // Consent to the phone number reaches the street noted in the same remembered text.
    Leaving::noteAgreed({"shop.example", "0903111222"}, scope);
    EXPECT_FALSE(asks("12 Hang Bac")) << "a form asks for all of it";
    Leaving::note({"memory", Kind::known}, "- [identity] Has diabetes", scope);
    // Agreed once more now that the illness is noted, so the question about it cannot come from
    // the order of the two calls.
    Leaving::noteAgreed({"shop.example", "0903111222"}, scope);
    EXPECT_TRUE(asks("diabetes")) << "but for no illness";
}

TEST_F(LeavingTest, WhatIsWrittenForThePersonMayHoldTheFileThatTheyNamed) {
    begin("write to Binh what rent.txt says");
    scope->context.markTainted();
    // isNamed marks a file that the request names. That alone does not free its content for a
    // site: 4417 is asked about, and so is handing over the file itself.
    Leaving::note({.place = "rent.txt", .isNamed = true}, "The rent is 4417.", scope);
    EXPECT_TRUE(asks("4417"));
    EXPECT_FALSE(Leaving::questionForFile("shop.example", "Firefox", "/home/an/rent.txt", scope).isEmpty());
    auto& understanding = scope->part<Understanding>();
    understanding.wasRead = understanding.writesForPerson = true;
    // isMessage marks the text as the letter that was ordered. 4417 may stand in it once both
    // flags are set, but 91000 may not, as it comes from pay.txt, which the request does not name.
    auto asksInLetter = [&](const QString& text) {
        return !Leaving::question({.site = "mail.example", .text = text, .isMessage = true}, scope).isEmpty();
    };
    EXPECT_FALSE(asksInLetter("4417"));
    EXPECT_TRUE(asksInLetter("91000"));
    EXPECT_TRUE(asks("4417")) << "that is no part of the letter";
}

} // namespace orvane
