/*
 * Checks how a written answer becomes text to be spoken: markup, links and code go, numbers, units
 * and dates turn into words of the language, and the result is kept short and cut into sentences.
 * The last test repeats this for an answer that is still growing, where sentences already spoken
 * cannot be taken back.
 */
#include "voice/SpeechScript.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(SpeechScript, readsWhatWasWrittenForTheScreen) {
    struct Case {
        const char* written;
        const char* english;
        // Where it differs.
        const char* vietnamese = nullptr;
    };
    // Some rows show a rule by where it ends. A month 13 makes no date, so its hyphens are read as
    // ranges; "kms" is not the unit "km"; and 5/3 becomes a date in Vietnamese after "từ" or
    // "ngày", but stays as it is in English.
    const Case cases[] = {
        {"", ""},
        {"<think>plan</think>Hello", "Hello"},
        {"<think>plan", ""},
        {"**Bold** and _this_", "Bold and this"},
        {"## Plan", "Plan"},
        {"- item", "item"},
        {"See [the page](https://example.com/a) [1], [2, 3].", "See the page."},
        {"Look at https://www.example.com/a/b?c=1.", "Look at example.com."},
        {"Run:\n```\nls\n```\nDone", "Run, (code on screen), Done", "Run, (đoạn mã trên màn hình), Done"},
        {R"({"tool": "final_answer"} Hi)", "Hi"},
        {"Done 🎉 ✅", "Done"},
        {"$5–$10", "5 to 10 dollars", "5 đến 10 đô la"},
        {"$1,250.50", "1,250.50 dollars", "1,250.50 đô la"},
        {"50%", "50 percent", "50 phần trăm"},
        {"5km, 5 kms", "5 kilometers, 5 kms", "5 ki-lô-mét, 5 kms"},
        {"30°C", "30 degrees Celsius", "30 độ C"},
        {"e.g. tea", "for example tea", "e.g. tea"},
        {"100.000đ", "100.000đ", "100.000 đồng"},
        {"TP.HCM, TP. Huế", "TP.HCM, TP. Huế", "Thành phố Hồ Chí Minh, thành phố Huế"},
        {"2024-03-05", "March 5, 2024", "ngày 5 tháng 3 năm 2024"},
        {"ngày 05/03/2024", "March 5, 2024", "ngày 5 tháng 3 năm 2024"},
        {"2024-13-05", "2024 to 13 to 05", "2024 đến 13 đến 05"},
        {"từ 5/3", "từ 5/3", "từ ngày 5 tháng 3"},
        {"Ngày 5/3", "Ngày 5/3", "Ngày 5 tháng 3"},
        {"a\n\nb\nc", "a. b, c"},
        {"Hello , world", "Hello, world"},
        {"Wait...", "Wait."},
    };
    for (const auto& [written, english, vietnamese] : cases) {
        EXPECT_EQ(SpeechScript::normalize(written, AppLanguage::en), english) << written;
        // A row without a third text expects the same in both languages.
        EXPECT_EQ(SpeechScript::normalize(written, AppLanguage::vi), vietnamese ? vietnamese : english)
            << written;
    }
}

TEST(SpeechScript, isNeverLong) {
    auto sentence = QString("word ").repeated(30).trimmed() + ". ";
    // A sentence with its space has 151 characters. Three make 452 without the last space, four
    // would make 603, so the cut falls after a whole sentence.
    auto spoken = SpeechScript::normalize(sentence.repeated(9), AppLanguage::en);
    EXPECT_LT(spoken.size(), 600);
    EXPECT_TRUE(spoken.endsWith("word."));
    // A thousand characters without a sentence end have to be cut anyway, here at 601.
    EXPECT_EQ(SpeechScript::normalize(QString("word ").repeated(200), AppLanguage::en).size(), 601);
}

TEST(SpeechScript, saysShortSentencesTogether) {
    using Sentences = std::vector<QString>;
    // A short sentence is joined to the next, so "Hi." is not spoken alone. A full stop ends a
    // sentence only with a space after it, which keeps 3.5 and "Stop.Go" whole.
    EXPECT_EQ(SpeechScript::split("Hi. How are you? Fine."), (Sentences{"Hi. How are you?", "Fine."}));
    EXPECT_EQ(SpeechScript::split("It costs 3.5 dollars. Ok"), Sentences{"It costs 3.5 dollars. Ok"});
    EXPECT_EQ(SpeechScript::split("Stop.Go"), Sentences{"Stop.Go"});
}

// What was said of an answer that is being written must not change when it goes on.
TEST(SpeechScript, growsAtItsEndAlone) {
    const QString answer =
        "Hi. I looked at the file, and it is **fine**. It has 3.5 pages! Ok. Anything else that you "
        "would like to know about it? See [the page](https://example.com).";
    auto whole = SpeechScript::sentences(answer, AppLanguage::en);
    // Tries every shorter beginning, also those that end inside the bold marks, the link or "3.5",
    // where "3." looks like the end of a sentence.
    for (qsizetype length = 1; length < answer.size(); ++length) {
        auto sentences = SpeechScript::sentences(answer.first(length), AppLanguage::en);
        // The last sentence may still grow, so it is left out; those before it must be final.
        if (!sentences.empty()) sentences.pop_back();
        // Must stop the test: `std::equal` gets no end for `whole` and would read past it.
        ASSERT_LE(sentences.size(), whole.size());
        EXPECT_TRUE(std::equal(sentences.begin(), sentences.end(), whole.begin()))
            << answer.first(length).toStdString();
    }
}

} // namespace orvane
