/*
 * Checks Understanding::parse, which takes a model's reply and the person's messages and keeps
 * what the messages bear out. Here needs are plain strings in the order given, and a kept link
 * takes the form that the person typed. A reply without a readable object equals a default
 * Understanding, so wasRead tells an empty reading from none.
 */
#include "agent/Understanding.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(Understanding, keepsOnlyWhatThePersonSaid) {
    // The object within the think block must not be taken for the answer, or the task would be
    // "no". Words before and after the real object do no harm.
    auto read = Understanding::parse(
        R"(<think>{"task": "no"}</think>Here it is: {"task": " Write to Đạt\n", "writes_for_person": true, "send": true,
            "recipients": ["dat", "Mai", ""], "exact_subject": "Họp tối nay", "exact_text": "See you at nine",
            "steps": ["open Mail", "  ", "send it"], "needs": [" Letter ", "FILES"], "language": " VI ", "pasted": "yes",
            "files": [{"name": "chi phí quý 3", "attach": true}, {"name": "passwords", "attach": true}, 7],
            "links": ["www.example.com/job", "https://evil.example"]} Done.)",
        {"Viết cho anh Đạt, tiêu đề “họp tối nay”, đính kèm chi phí quý 3", "see https://example.com/job/"});
    EXPECT_TRUE(read.wasRead);
    EXPECT_EQ(read.task, "Write to Đạt");
    EXPECT_TRUE(read.writesForPerson && read.send);
    // "yes" is a string and not a JSON true, so it does not count.
    EXPECT_FALSE(read.pasted);
    // "dat" fits "Đạt" once case and accents are set aside. "Mai" was never mentioned, and the
    // empty name is dropped.
    EXPECT_EQ(read.recipients, std::vector<QString>{"dat"});
    EXPECT_EQ(read.exactSubject, "Họp tối nay");
    EXPECT_EQ(read.exactText, "");
    EXPECT_EQ(read.steps, (std::vector<QString>{"open Mail", "send it"}));
    EXPECT_EQ(read.needs, (std::vector<QString>{"letter", "files"}));
    EXPECT_EQ(read.language, "vi");
    // "passwords" was not said and 7 is not an object, so one of three entries is left.
    ASSERT_EQ(read.files.size(), 1u);
    EXPECT_TRUE(read.files[0].attach);
    // As they typed it, and not as the model did.
    EXPECT_EQ(read.links, std::vector<QUrl>{QUrl("https://example.com/job/")});
}

TEST(Understanding, aFileToReadIsNotSent) {
    auto reply = R"({"files": [{"name": "report.pdf", "attach": true}]})";
    // The reply is the same in both checks; only the person's wording decides whether the file
    // goes along.
    EXPECT_TRUE(Understanding::parse(reply, {"send Lan report.pdf"}).files.at(0).attach);
    EXPECT_FALSE(
        Understanding::parse(reply, {"email Lan the total in the file report.pdf"}).files.at(0).attach);
}

TEST(Understanding, nothingReadableIsNoReading) {
    // Braces in the wrong order and a list of two objects give nothing; neither object is picked
    // from the list.
    for (auto* reply : {"", "I cannot say.", "}{", R"([{"task": "a"}, {"task": "b"}])", R"({"task": )"}) {
        EXPECT_EQ(Understanding::parse(reply, {"hello"}), Understanding()) << reply;
    }
    EXPECT_TRUE(Understanding::parse("{}", {"hello"}).wasRead);
}

TEST(Understanding, theSystemsModelReadsWhereMemoryIsScarceOrThePersonWantsIt) {
    using Tier = ModelCatalogue::HardwareTier;
    // With no wish set, the light tier says yes and the strong one no. A set wish goes before the
    // tier, but not before a false last argument.
    EXPECT_TRUE(Understanding::prefersSystemModel(Tier::light, {}, true));
    EXPECT_FALSE(Understanding::prefersSystemModel(Tier::light, false, true));
    EXPECT_FALSE(Understanding::prefersSystemModel(Tier::light, true, false));
    EXPECT_FALSE(Understanding::prefersSystemModel(Tier::strong, {}, true));
    EXPECT_TRUE(Understanding::prefersSystemModel(Tier::strong, true, true));
}

} // namespace orvane
