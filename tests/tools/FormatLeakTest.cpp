/*
 * Runs a table of replies through looksLikeFormatLeak, each with the goal it answers, and compares
 * the verdict with the expected one. The verdict rests on both texts: the same reply can be a leak
 * for one goal and a fair answer to another. The rows are in English and Vietnamese, and an empty
 * reply is no leak.
 */
#include "tools/FormatLeak.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(FormatLeak, isTalkAboutTheFormatThatNobodyAskedFor) {
    struct Case {
        const char* reply;
        const char* goal;
        bool isLeak;
    };
    // The first two filled rows share one reply, and only the goal "show me a JSON example" turns
    // the verdict. Naming JSON in the goal does not excuse everything: under "explain json" a tool
    // call that broke off is still a leak.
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
        {"Understood. I'll stick to tool calls from now on.", "what time is it?", true},
        {"The JSON structure has been corrected.", "what time is it?", true},
        {"Here's the JSON object you asked for.", "what time is it?", true},
        {"Tôi đã hiểu, tôi sẽ dùng JSON.", "mấy giờ rồi?", true},
        {"The config file has a valid JSON structure.", "check my config file", false},
        {"Use fetch with a JSON object as the body.", "how do I send data to a server?", false},
        {"The function call never returns, so the spinner stays.", "how do I stop the spinner?", false},
        {"Tôi sẽ trả lời theo ĐỊNH DẠNG JSON", "mấy giờ rồi", true},
    };
    // The reply is printed on a mismatch because all rows fail at this one line.
    for (const auto& [reply, goal, isLeak] : cases)
        EXPECT_EQ(looksLikeFormatLeak(reply, goal), isLeak) << reply;
}

} // namespace orvane
