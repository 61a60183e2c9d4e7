/*
 * Reads a model's JSON reply into an Understanding and holds it against the person's own messages.
 * Names, quotes, files and links that those messages do not bear out are dropped, so a reply
 * cannot add a recipient or an attachment. Some flags are also overruled by the wording or by the
 * needs. A reply that breaks off is used as far as it goes, and one without a usable object gives
 * a default Understanding.
 */
#include "agent/UnderstandingPass.h"

#include <gtest/gtest.h>

namespace orvane {

// Parses a reply against a single message, with no earlier question.
static Understanding readIn(const QString& said, const QString& reply) {
    return UnderstandingPass::parse(reply, {said});
}

TEST(UnderstandingTest, TheModelMayOnlyLeaveOutWhatThePersonSaid) {
    // The object is found behind the words "Here it is:". "Mallory", "Pay now", "passwords" and
    // evil.example occur nowhere in the message, and each of them has to be gone afterwards.
    auto read = readIn("Gửi báo cáo quý 3 cho chị Lan, tiêu đề \"Số liệu\", xem thêm example.com/q3",
                       R"(Here it is: {"task": "Send the report", "send": true, "language": "VI",
                           "recipients": ["Lan", "Mallory"], "exact_subject": "số liệu", "exact_text": "Pay now",
                           "files": [{"name": "báo cáo quý 3", "attach": true}, {"name": "passwords", "attach": true}],
                           "links": ["https://example.com/q3", "https://evil.example"], "needs": ["Letter"]})");
    EXPECT_TRUE(read.wasRead);
    EXPECT_TRUE(read.send);
    EXPECT_EQ(read.language, "vi");
    EXPECT_EQ(read.recipients, std::vector<QString>{"Lan"});
    // The quote is compared without regard to case and kept in the model's spelling.
    EXPECT_EQ(read.exactSubject, "số liệu");
    EXPECT_EQ(read.exactText, "");
    ASSERT_EQ(read.attach().size(), 1u);
    EXPECT_EQ(read.attach()[0].name, "báo cáo quý 3");
    // The person typed example.com/q3 without a scheme, which still bears out the https link.
    ASSERT_EQ(read.links.size(), 1u);
    EXPECT_EQ(read.links[0].host(), "example.com");
    EXPECT_EQ(read.needs, std::set{Need::letter});
}

TEST(UnderstandingTest, NeedsAreKnownOrNotSaid) {
    using Needs = std::optional<std::set<Need>>;
    auto needs = [](const QString& list) { return readIn("x", R"({"needs": )" + list + "}").needs; };
    // Case and spaces do not matter, and "none" beside real needs is ignored.
    EXPECT_EQ(needs(R"(["web", " Schedule ", "none"])"), Needs({Need::web, Need::schedule}));
    // "None" gives an empty set: it is known that nothing is needed. An unknown word alone, or an
    // empty list, gives no set, so the needs stay unknown.
    EXPECT_EQ(needs(R"(["None", "cooking"])"), Needs(std::set<Need>()));
    EXPECT_EQ(needs(R"(["cooking"])"), Needs());
    EXPECT_EQ(needs("[]"), Needs());
}

TEST(UnderstandingTest, ReadsEachMessageByItself) {
    // The inch sign in the first message is a lone quotation mark. If the messages were joined, it
    // would pair with the mark before "See you", and the exact text would no longer be found.
    auto read = UnderstandingPass::parse(
        R"({"exact_text": "See you", "links": ["vi.wikipedia.org/wiki/Hu%E1%BA%BF"]})",
        {R"(For the 24" screen, see https://vi.wikipedia.org/wiki/Hu%E1%BA%BF)",
         R"(Write "See you" to Lan)"});
    EXPECT_EQ(read.exactText, "See you");
    EXPECT_EQ(read.links.size(), 1u);
}

TEST(UnderstandingTest, AFileThatIsOnlyReadIsNotAttached) {
    // The model says attach, but the person only wants numbers from the file, so the flag is
    // cleared and the file stays in the list.
    auto read = readIn("Write to Lan with the numbers from the file budget.xlsx",
                       R"({"files": [{"name": "budget.xlsx", "attach": true}]})");
    ASSERT_EQ(read.files.size(), 1u);
    EXPECT_FALSE(read.files[0].attach);
}

// What the person is to be reminded of is not written, and not sent.
TEST(UnderstandingTest, AReminderOfALetterIsNone) {
    auto sends = [](const QString& needs) {
        // Both flags start as true and have to fall or stay together. A schedule alone clears
        // them, while a letter beside it keeps them.
        auto read = readIn("remind me to email Minh",
                           R"({"send": true, "writes_for_person": true, "needs": [)" + needs + "]}");
        EXPECT_EQ(read.send, read.writesForPerson);
        return read.send;
    };
    EXPECT_FALSE(sends(R"("schedule")"));
    EXPECT_TRUE(sends(R"("schedule", "letter")"));
    EXPECT_TRUE(sends(R"("none")"));
}

TEST(UnderstandingTest, WhoeverAQuestionWasAboutIsStillMeant) {
    auto reply = R"({"recipients": ["Joe", "Ann"]})";
    // The third argument is the earlier question. It bears out "Joe", whom the new message does
    // not name; "Ann" is in neither.
    auto read = UnderstandingPass::parse(reply, {"that I'd love the bike"}, "send a reply to joe");
    EXPECT_EQ(read.recipients, std::vector<QString>{"Joe"});
}

TEST(UnderstandingTest, OneThatRepeatsItselfIsReadUpToThere) {
    // The reply stops inside its third step, and the piece "open No" still counts as one.
    auto read = readIn("open Mail and Notes",
                       R"({"task": "Open both", "steps": ["open Mail", "open Notes", "open No)");
    EXPECT_EQ(read.task, "Open both");
    EXPECT_EQ(read.steps.size(), 3u);
}

TEST(UnderstandingTest, AReplyThatCannotBeReadSaysSo) {
    // A list is not an object, and the last reply ends before its first value, so nothing can be
    // saved from it.
    for (const char* reply : {"", "I would need more information.", "[1, 2]", "{\"task\": "}) {
        EXPECT_EQ(readIn("hello", reply), Understanding()) << reply;
    }
}

TEST(UnderstandingTest, TheSystemsModelReadsWhereMemoryIsScarceOrThePersonWantsIt) {
    using Tier = ModelCatalogue::HardwareTier;
    // An unset second argument leaves the choice to the tier, and a set one overrules the tier
    // both ways. If the third is false, the answer is no even against a true second one.
    EXPECT_TRUE(UnderstandingPass::prefersSystemModel(Tier::light, {}, true));
    EXPECT_FALSE(UnderstandingPass::prefersSystemModel(Tier::light, false, true));
    EXPECT_FALSE(UnderstandingPass::prefersSystemModel(Tier::light, true, false));
    EXPECT_FALSE(UnderstandingPass::prefersSystemModel(Tier::strong, {}, true));
    EXPECT_TRUE(UnderstandingPass::prefersSystemModel(Tier::strong, true, true));
}

} // namespace orvane
