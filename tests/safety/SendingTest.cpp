// What goes out: the draft that the person sees, and the memory of what was sent.
#include "base/Crypto.h"
#include "safety/PickedNames.h"
#include "safety/SendBook.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

static const OutboundDraft letter{.kind = SendKind::email,
                                  .recipients = {"lan@example.com", "Minh"},
                                  .subject = "Hẹn gặp",
                                  .body = "Chào Lan",
                                  .app = "Mail",
                                  .window = "New message",
                                  .area = QRectF(10.9, -3.2, 400.5, 300),
                                  .attachments = {"a.pdf", "b.pdf"}};

TEST(OutboundDraft, IsKnownByWhatIsSentAndNotByWhereItStands) {
    OutboundDraft message{.recipients = {"Lan"}, .body = "hi"};
    EXPECT_EQ(message.fingerprint(),
              QString::fromLatin1(Crypto::sha256("message\x1eLan\x1e\x1ehi\x1e").toHex()));

    auto moved = letter;
    moved.app = "Browser";
    moved.window = "Draft";
    moved.area = {};
    EXPECT_EQ(moved.fingerprint(), letter.fingerprint());
    std::swap(moved.recipients[0], moved.recipients[1]);
    EXPECT_NE(moved.fingerprint(), letter.fingerprint());
}

TEST(OutboundDraft, BecomesTheArgumentsOfTheSendTool) {
    EXPECT_EQ(letter.arguments(), (JsonObject{{"recipients", "lan@example.com, Minh"},
                                              {"body", "Chào Lan"},
                                              {"app", "Mail"},
                                              {"window", "New message"},
                                              {"fingerprint", letter.fingerprint()},
                                              {"kind", "email"},
                                              {"subject", "Hẹn gặp"},
                                              {"attachments", "a.pdf\nb.pdf"},
                                              {"area", "10,-3,400,300"}}));
    EXPECT_FALSE(OutboundDraft{}.arguments().contains("subject"));
}

TEST(OutboundDraft, SaysInASentenceWhatItIs) {
    auto say = [](const OutboundDraft& draft) { return draft.summary(AppLanguage::en); };
    auto mail = letter;
    mail.body = QString("ễ").repeated(140);
    EXPECT_EQ(say(mail), "To lan@example.com, Minh, with Mail: “" + mail.body + "”.");
    mail.body += "!";
    EXPECT_EQ(say(mail), "An email to lan@example.com, Minh is ready: “Hẹn gặp”.");
    mail.kind = SendKind::message;
    EXPECT_TRUE(say(mail).endsWith("ễ…”."));
    EXPECT_EQ(say({.kind = SendKind::call, .app = "Signal"}), "Shall I call … with Signal?");
}

struct SendBookTest : testing::Test {
    ManualClock clock;
    SendBook book{clock};
    RequestTrace trace;
    Request first{clock, trace, "first"}, second{clock, trace, "second"};
};

TEST_F(SendBookTest, RemembersASendForTenMinutes) {
    book.note(letter, first, SendBook::Outcome::verified);
    clock.advance(5min);
    book.note(letter, second, SendBook::Outcome::unconfirmed);
    auto sent = book.sent(letter);
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->request, "second");
    EXPECT_EQ(sent->outcome, SendBook::Outcome::unconfirmed);
    clock.advance(10min);
    EXPECT_TRUE(book.sent(letter));
    clock.advance(500ms);
    EXPECT_FALSE(book.sent(letter));
}

TEST_F(SendBookTest, OffersUndoOnceAndInTime) {
    auto press = [] { return [](bool pressed) -> Task<bool> { co_return pressed; }(true); };
    book.offerUndo(press, 8s);
    clock.advance(8s);
    auto undo = book.takeUndo();
    ASSERT_TRUE(undo);
    EXPECT_TRUE(await(undo()));
    EXPECT_FALSE(book.takeUndo());

    book.offerUndo(press, 8s);
    clock.advance(9s);
    EXPECT_FALSE(book.takeUndo());

    for (auto words : {"undo", "Undo.", "Hoàn tác!", "huỷ gửi", "hoan tac di", " undo that "}) {
        EXPECT_TRUE(SendBook::asksUndo(words)) << words;
    }
    for (auto words : {"undo the last two", "hoàn tác thư hôm qua", ""}) {
        EXPECT_FALSE(SendBook::asksUndo(words)) << words;
    }
}

TEST(PickedNames, LastAsLongAsTheRequest) {
    ManualClock clock;
    auto scope = RequestScope::background(clock);
    scope->part<PickedNames>().add("Bà Lan");
    EXPECT_TRUE(scope->part<PickedNames>().have({"ba lan"}));
    EXPECT_FALSE(scope->part<PickedNames>().have({"ba lan", "Minh"}));
    EXPECT_FALSE(scope->part<PickedNames>().have({}));
    EXPECT_FALSE(RequestScope::background(clock)->part<PickedNames>().have({"Bà Lan"}));
}

} // namespace orvane
