#include "request/RequestWords.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(RequestWords, nameAFileHoweverItIsSpelt) {
    const std::pair<const char*, const char*> named[] = {
        {"send the Q3 report to Lan", "Q3_Report.pdf"},
        {"gửi báo cáo cho sếp", "baocao.docx"},
        {"attach my cv", "CV.pdf"},
        {"the invoices from May", "invoice-may.xlsx"},
        {"mở baocao quý 3", "báo cáo quý 3.pdf"},
    };
    for (const auto& [words, file] : named) EXPECT_TRUE(RequestWords::nameFile(words, file)) << words;
    const std::pair<const char*, const char*> others[] = {
        {"đọc văn bản này", "cv"},      {"đọc văn bản này", "CV.pdf"}, {"open the report", "report 2025.pdf"},
        {"what is a fan vault?", "nv"}, {"send it", "passwords"},
    };
    for (const auto& [words, file] : others) EXPECT_FALSE(RequestWords::nameFile(words, file)) << words;
}

TEST(RequestWords, tellWhatIsToBeSentAndWhatIsOnlyToBeSaid) {
    for (auto* words : {"email Lan that I'm late", "nhắn cho mẹ là con về muộn", "write a reply and send it"})
        EXPECT_TRUE(RequestWords::asksToSend(words)) << words;
    for (auto* words : {"who sent me the latest email?", "email mới nhất của ai", "read my messages"})
        EXPECT_FALSE(RequestWords::asksToSend(words)) << words;
    for (auto* words : {"translate this into English", "dịch câu này giúp anh", "how do you say thank you?"})
        EXPECT_TRUE(RequestWords::asksForWords(words)) << words;
    for (auto* words : {"kiểm tra giao dịch hôm nay", "set an alarm", "gửi bài cho Lan"})
        EXPECT_FALSE(RequestWords::asksForWords(words)) << words;
}

} // namespace orvane
