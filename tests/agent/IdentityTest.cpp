/*
 * Checks that an answer counts as claiming a vendor's identity only if the question is about the
 * assistant and the answer is about itself. It also checks that talk of creators rests wholly on
 * the list of names passed with each call.
 */
#include "agent/Identity.h"

#include "agent/Answers.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(Identity, isCheckedOnlyWhereTheAssistantSpeaksOfItself) {
    for (const auto& claim : Answers::under("speaks of itself as a vendor's")) {
        EXPECT_TRUE(Identity::claimsBaseVendorIdentity(claim, "who are you?")) << qPrintable(claim);
        EXPECT_FALSE(Identity::claimsBaseVendorIdentity(claim, "what is Gemma?")) << qPrintable(claim);
    }
    for (const auto& fact : Answers::under("speaks of others"))
        EXPECT_FALSE(Identity::claimsBaseVendorIdentity(fact, "tell me about it")) << qPrintable(fact);
}

TEST(Identity, speaksOfCreatorsOnlyWhereABuildNamesThem) {
    Creators creators{{"Ánh Lê", "Ben Smith"}};
    EXPECT_TRUE(Identity::asksAboutCreator("Who made you?", creators));
    // "Anh" finds "Ánh Lê" by one part of the name, with the accent left out.
    EXPECT_TRUE(Identity::asksAboutCreator("kể về anh Anh đi", creators));
    // "benches" begins like "Ben" but is no match, since a name has to stand as a word.
    EXPECT_FALSE(Identity::asksAboutCreator("Tell me about benches", creators));
    EXPECT_FALSE(Identity::asksAboutCreator("Who made you?", {}));
    EXPECT_EQ(Identity::canonicalAnswer("ai tạo ra bạn", AppLanguage::vi, creators),
              "Mình là Orvane, trợ lý AI chạy ngay trên máy tính của bạn, được phát triển bởi Ánh Lê và Ben "
              "Smith.");
    EXPECT_EQ(Identity::canonicalAnswer("who made you", AppLanguage::en, {}),
              "I'm Orvane, a local AI assistant running on your own computer.");
}

} // namespace orvane
