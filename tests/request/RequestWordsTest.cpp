/*
 * Checks that asksToSend accepts orders to send something, in English or Vietnamese, and rejects
 * questions and requests that merely mention mail or messages.
 */
#include "request/RequestWords.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(RequestWords, tellWhatIsToBeSent) {
    for (auto* words : {"email Lan that I'm late", "nhắn cho mẹ là con về muộn", "write a reply and send it"})
        EXPECT_TRUE(RequestWords::asksToSend(words)) << words;
    for (auto* words : {"who sent me the latest email?", "email mới nhất của ai", "read my messages"})
        EXPECT_FALSE(RequestWords::asksToSend(words)) << words;
}

} // namespace orvane
