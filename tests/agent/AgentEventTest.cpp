/*
 * Checks which Vietnamese chat line a failed run becomes: the kind of failure and certain words in
 * the raw reason choose the sentence, and the technical English reason appears in none of the
 * expected lines.
 */
#include "agent/AgentEvent.h"

#include "foundation/UserFacingError.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(AgentEvent, theConversationSaysInThePersonsLanguageWhyOrvaneGaveUp) {
    using UserFacingError::Category;
    using Kind = AgentEvent::Failed::Kind;
    auto line = [](const QString& reason, Kind kind) {
        return AgentEvent::chatLine({reason, kind}, AppLanguage::vi);
    };
    auto text = [](Category category) {
        return "⚠️ " + UserFacingError::localizedMessage(category, AppLanguage::vi);
    };
    EXPECT_EQ(
        line("The model did not answer: llama_decode gave -3", Kind::noAnswer),
        "⚠️ Mô hình không đưa ra được câu trả lời dùng được. Bạn thử lại nhé.");
    // The kind is the same as in the case before, but "out of memory" in the reason wins over the
    // kind's own sentence.
    EXPECT_EQ(line("The model did not answer: out of memory", Kind::noAnswer),
              text(Category::memoryPressure));
    EXPECT_EQ(
        line("Stopped after repeating click 4 times without progress.", Kind::noProgress),
        "⚠️ Mình không làm tiếp được nên đã dừng. Bạn thử chia nhỏ yêu cầu nhé.");
    // With a step given, the line quotes that label; the tool name open_app stays inside the
    // reason.
    EXPECT_EQ(AgentEvent::chatLine({.reason = "Stopped after repeating open_app 4 times without progress.",
                                    .kind = Kind::noProgress,
                                    .step = "Mở ứng dụng: Photoshop"},
                                   AppLanguage::vi),
              "⚠️ “Mở ứng dụng: Photoshop” không làm được nên mình đã dừng.");
    EXPECT_EQ(line("The request broke off: bad cast", Kind::broken), text(Category::generic));
    // Only the part before the blank line is translated; the progress behind it is carried over
    // unchanged.
    EXPECT_EQ(line("Ran out of time after 9 steps.\n\nĐã xong 1/3 bước.", Kind::other),
              text(Category::timeout) + "\n\nĐã xong 1/3 bước.");
}

} // namespace orvane
