/*
 * Checks that a conversation is opened only with an address or number from the person's own words,
 * or with the one contact they named. The fixture calls the tool on a simulated desktop and gets
 * back a text that starts with OPENED or Failed. The tool judges by the words last given to
 * scope->context.begin, so these have to be set before the call. The last test checks the
 * comparison and the building of addresses alone.
 */
#include "people/ConversationTools.h"

#include "system/ToolBench.h"

namespace orvane {

using ConversationTools::Way;

struct ConversationToolsTest : ToolBench {
    FocusMemory focus{desktop.apps};

    QString start(const char* way, const char* to, const char* text = "") {
        return call(ConversationTools::startConversation(computer, desktop.clock, focus),
                    {{"way", way}, {"to", to}, {"text", text}});
    }
};

TEST_F(ConversationToolsTest, opensOnlyWhatThePersonGave) {
    desktop.apps.install({.name = "Thunderbird", .opens = {"mailto"}});
    scope->context.begin("viết cho lan@example.com: mai họp nhé");
    // The address is the tail of the one that was said, so finding it somewhere in the text is not
    // enough.
    EXPECT_TRUE(
        start("email", "an@example.com").startsWith("Failed: Not opened: an@example.com is not a number"));
    // In a mailto address, what follows the question mark would add another recipient.
    EXPECT_TRUE(start("email", "lan@example.com?cc=eve@example.com").startsWith("Failed: "));
    EXPECT_TRUE(desktop.apps.opened.empty());
    EXPECT_TRUE(start("email", "Lan@example.com", "họp & ăn?").startsWith("OPENED email to Lan@example.com"));
    ASSERT_EQ(desktop.apps.opened.size(), 1u);
    // The & and ? of the text are encoded, or they would be read as parts of the address.
    EXPECT_EQ(desktop.apps.opened[0].toEncoded(),
              "mailto:Lan@example.com?body=h%E1%BB%8Dp%20%26%20%C4%83n%3F");
    EXPECT_EQ(start("sms", "lan@example.com"), "Failed: way and to are required.");
}

TEST_F(ConversationToolsTest, findsTheOneNumberOfWhomThePersonNamed) {
    desktop.apps.install({.name = "Phone", .opens = {"tel"}});
    desktop.contacts.cards = {{.name = "Lan Nguyen", .phones = {"0901 111 222"}}};
    scope->context.begin("call Minh");
    EXPECT_TRUE(start("phone", "Lan").startsWith("Failed: Not opened")) << "nobody asked for her";
    scope->context.begin("call Lan");
    EXPECT_TRUE(start("phone", "Lan").startsWith("OPENED phone to 0901 111 222"));
    desktop.contacts.cards.push_back({.name = "Lan Tran", .phones = {"0902 333 444"}});
    EXPECT_TRUE(start("phone", "Lan").startsWith("Failed: Not opened")) << "which of the two?";
    desktop.contacts.cards = {{.name = "Alan Smith", .phones = {"0903 555 666"}}};
    EXPECT_TRUE(start("phone", "Lan").startsWith("Failed: Not opened")) << "Alan is somebody else";
    desktop.contacts.cards = {{.name = "Trần Hạ", .phones = {"0903 555 666"}}};
    scope->context.begin("gọi Hà");
    // Marks count when the person typed them; below, a plain "Ha" fits "Hạ".
    EXPECT_TRUE(start("phone", "Hà").startsWith("Failed: Not opened")) << "and so is Hạ";
    scope->context.begin("gọi Ha");
    EXPECT_TRUE(start("phone", "Ha").startsWith("OPENED phone"));
}

TEST_F(ConversationToolsTest, staysInTheAppThatThePersonNamed) {
    desktop.apps.install({.name = "Phone", .opens = {"sms", "tel"}});
    desktop.apps.open({.name = "WhatsApp"});
    scope->context.begin("nhắn cho 0912 345 678 trên WhatsApp");
    // Phone is what opens sms: here, so going ahead would leave the app that was asked for.
    EXPECT_TRUE(start("message", "0912345678")
                    .contains("asked for this in WhatsApp, and sms: would open Phone instead"));
    scope->context.begin("nhắn cho 0912 345 678");
    // +84 stands for the leading 0, and the new request names no app.
    EXPECT_TRUE(start("message", "+84 912 345 678").startsWith("OPENED"));
    EXPECT_EQ(start("facetime", "0912345678"), "Failed: No app on this computer opens facetime: addresses.");
}

TEST(Conversation, comparesWholeAddressesAndNumbers) {
    struct Case {
        const char* to;
        const char* said;
        bool named;
    };
    // Spaces and dots within a number are skipped, but two numbers side by side stay two. A piece
    // of a longer number does not count, nor does one as short as 12345, even when said exactly
    // so.
    for (const auto& one : {Case{"0912345678", "call 0912 345 678", true},
                            {"+84912345678", "call 0912.345.678 now", true},
                            {"0912345678", "0987654321 0912345678", true},
                            {"0912345678", "0987654321 hay 0912345679", false},
                            {"456789", "call 0912345678 9", false},
                            {"912345678", "order 5550912345678", false},
                            {"12345", "room 12345", false},
                            {"lan@x.vn", "an@x.vn", false},
                            {"an@x.vn", "lan@x.vn", false}}) {
        EXPECT_EQ(ConversationTools::named(one.to, {one.said}), one.named) << one.to << " in " << one.said;
    }
    // A call needs a number.
    EXPECT_FALSE(ConversationTools::url(Way::phone, "lan123456@example.com"));
    EXPECT_FALSE(ConversationTools::url(Way::email, "0912345678"));
    EXPECT_EQ(ConversationTools::url(Way::phone, "+84 912-345-678")->toString(), "tel:+84912345678");
    EXPECT_EQ(ConversationTools::url(Way::imessage, "lan@example.com")->toString(),
              "imessage:lan@example.com");
}

} // namespace orvane
