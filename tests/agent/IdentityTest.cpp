#include "agent/Identity.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(Identity, isCheckedOnlyWhereTheAssistantSpeaksOfItself) {
    for (auto* claim :
         {"I am Gemma, an open model by Google DeepMind.", "I’m Qwen.", "Mình là Gemma.",
          "I am a large language model, trained by Google.", "Hi! I'm an assistant created by OpenAI.",
          "As a large language model trained by Google, I cannot do that.",
          "Tôi là một mô hình ngôn ngữ được huấn luyện bởi Google."}) {
        EXPECT_TRUE(Identity::claimsBaseVendorIdentity(claim, "who are you?")) << claim;
        EXPECT_FALSE(Identity::claimsBaseVendorIdentity(claim, "what is Gemma?")) << claim;
    }
    for (auto* fact :
         {"Android is developed by Google.", "I am sure that Android is developed by Google.",
          "I am showing you Chrome, a browser made by Google.", "No, I was not created by Google.",
          "I'm Orvane, not a model trained by Google.",
          "Mình là Orvane, không phải mô hình được huấn luyện bởi Google.",
          "ChatGPT was created by OpenAI in 2022.", "Tôi biết Android được phát triển bởi Google."}) {
        EXPECT_FALSE(Identity::claimsBaseVendorIdentity(fact, "tell me about it")) << fact;
    }
}

TEST(Identity, speaksOfCreatorsOnlyWhereABuildNamesThem) {
    Creators creators{{"Ánh Lê", "Ben Smith"}};
    EXPECT_TRUE(Identity::asksAboutCreator("Who made you?", creators));
    EXPECT_TRUE(Identity::asksAboutCreator("kể về anh Anh đi", creators));
    EXPECT_FALSE(Identity::asksAboutCreator("Tell me about benches", creators));
    EXPECT_FALSE(Identity::asksAboutCreator("Who made you?", {}));
    EXPECT_EQ(Identity::canonicalAnswer("ai tạo ra bạn", AppLanguage::vi, creators),
              "Mình là Orvane, trợ lý AI chạy cục bộ trên macOS, được phát triển bởi Ánh Lê và Ben Smith.");
    EXPECT_EQ(Identity::canonicalAnswer("who made you", AppLanguage::en, {}),
              "I'm Orvane, a local AI assistant running natively on your Mac.");
}

} // namespace orvane
