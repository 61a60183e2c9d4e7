#include "tools/FormatLeak.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(FormatLeak, isTalkAboutTheFormatThatNobodyAskedFor) {
    struct Case {
        const char* reply;
        const char* goal;
        bool isLeak;
    };
    const Case cases[] = {
        {"", "", false},
        {"Sure! I will format my response as JSON.", "what time is it", true},
        {"Sure! I will format my response as JSON.", "show me a JSON example", false},
        {"That was not a tool call.", "explain json", true},
        {R"({"tool": "final_answer", )", "explain json", true},
        {"The file holds a single JSON object.", "what does a JSON file look like?", false},
        {"The JSON file has 3 entries.", "", false},
        {"Here is the output in JSON", "", true},
        {"I will respond only with a valid tool call.", "what time is it", true},
        {"My next reply will follow the required structure.", "what time is it", true},
        {"Mình sẽ trả lời đúng định dạng yêu cầu.", "mấy giờ rồi", true},
        {"It returns a single JSON object with the price.", "what does the price page give?", false},
        {"The form has a schema of five fields.", "what is in the form?", false},
        {"Tôi sẽ trả lời theo ĐỊNH DẠNG JSON", "mấy giờ rồi", true},
    };
    for (const auto& [reply, goal, isLeak] : cases)
        EXPECT_EQ(looksLikeFormatLeak(reply, goal), isLeak) << reply;
}

} // namespace orvane
