#include "request/RequestWords.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(RequestWords, tellWhatIsToBeSentAndWhatIsOnlyToBeSaid) {
    for (auto* words : {"email Lan that I'm late", "nhắn cho mẹ là con về muộn", "write a reply and send it"})
        EXPECT_TRUE(RequestWords::asksToSend(words)) << words;
    for (auto* words : {"who sent me the latest email?", "email mới nhất của ai", "read my messages"})
        EXPECT_FALSE(RequestWords::asksToSend(words)) << words;
    for (auto* words : {"translate this into English", "dịch câu này giúp anh", "how do you say thank you?"})
        EXPECT_TRUE(RequestWords::asksForWords(words)) << words;
    for (auto* words : {"kiểm tra giao dịch hôm nay", "set an alarm", "gửi bài cho Lan"})
        EXPECT_FALSE(RequestWords::asksForWords(words)) << words;
    for (auto* words : {"has my bill been paid?", "ok, is the meeting moved", "em trả tiền điện chưa?"})
        EXPECT_TRUE(RequestWords::asksWhetherDone(words)) << words;
    for (auto* words : {"can you pay my bill?", "how about opening Spotify?", "trả tiền điện giúp anh"})
        EXPECT_FALSE(RequestWords::asksWhetherDone(words)) << words;
}

} // namespace orvane
