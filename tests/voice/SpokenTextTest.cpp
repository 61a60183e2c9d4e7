/*
 * Checks what recognised text is taken to mean before anything acts on it: a stop, a noise
 * mistaken for speech, Orvane's own voice, a command for the voice session, or a call by name.
 * These are plain functions on text in English and Vietnamese. Most cases come in near pairs, one
 * accepted and one refused, and the difference between the two is the rule.
 */
#include "voice/SpokenText.h"
#include "voice/LifecycleCommand.h"
#include "voice/WakeWord.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(SpokenText, hearsAStopAmongOtherWordsButOnlyAsWholeWords) {
    for (auto* text : {"Stop!", "dừng lại", "ok stop now", "hey orvane stop",
                       "could you stop talking about it", "please stop it, thanks", "Im đi!"})
        EXPECT_TRUE(SpokenText::isStop(text)) << text;
    // "phim điện" contains the letters of "im đi" across two words, and "stopping" those of
    // "stop", so a plain search for text would find a stop in both. The order of the words counts
    // as well, and so does what follows: "stop the music" is a request of its own.
    for (auto* text : {"stop the music and play jazz", "tối nay xem phim điện ảnh", "tìm đi chợ ở đâu",
                       "lại dừng", "stopping", ""})
        EXPECT_FALSE(SpokenText::isStop(text)) << text;
}

TEST(SpokenText, turnsAwayWhatNobodySaid) {
    for (auto* text : {"[Music]", "(laughs)", "♪ ♪", "...", "Thank you.", "Hãy subscribe cho kênh", ""})
        EXPECT_TRUE(SpokenText::isHallucination(text)) << text;
    // "Thank you." alone is what a recogniser tends to make of silence; with the name after it
    // somebody did speak.
    for (auto* text : {"thank you orvane", "hẹn gặp lại"})
        EXPECT_FALSE(SpokenText::isHallucination(text)) << text;

    // Lies exactly on both limits, 0.6 and -1, which still pass. The steps to 0.61 and -1.01 below
    // fall just outside.
    const SpeechModel::Heard request{
        .text = "Không", .language = "vi", .noSpeechProbability = 0.6f, .averageLogProbability = -1};
    EXPECT_TRUE(SpokenText::isPlausibleRequest(request));
    // Changes one member of a copy, so that each refusal has a single cause.
    auto changed = [&](auto member, auto value) {
        auto heard = request;
        heard.*member = value;
        return SpokenText::isPlausibleRequest(heard);
    };
    using Heard = SpeechModel::Heard;
    EXPECT_FALSE(changed(&Heard::language, "fr"));
    EXPECT_FALSE(changed(&Heard::noSpeechProbability, 0.61f));
    EXPECT_FALSE(changed(&Heard::averageLogProbability, -1.01f));
    // The language still says "vi", so it is the letters of the text that give it away.
    EXPECT_FALSE(changed(&Heard::text, "я хочу слушать музыку"));
    EXPECT_FALSE(changed(&Heard::text, "a"));
    // The scores are those of "Không", which passed: the longer the text, the less such a doubtful
    // sound is believed.
    EXPECT_FALSE(changed(&Heard::text, "Để không bỏ lỡ những video hấp dẫn")) << "so much out of a noise";
}

TEST(SpokenText, knowsItsOwnVoice) {
    // All six words occur in the sentence, though in another order, so an echo need not match word
    // for word.
    EXPECT_TRUE(
        SpokenText::isEcho("the meeting today is at noon", {"Today the meeting is at noon in room five"}));
    EXPECT_FALSE(SpokenText::isEcho("at noon", {"At noon"})) << "too little to tell";
    EXPECT_FALSE(SpokenText::isEcho("what is the weather like", {"The meeting is at noon"}));
    // Here one word is enough, unlike for an echo, but it has to be a whole one: "stopped" does
    // not contain "stop".
    EXPECT_TRUE(SpokenText::isPartOfWhatIsSaid("Stop.", {"Please stop the music when you are done."}));
    EXPECT_FALSE(SpokenText::isPartOfWhatIsSaid("stop", {"The bus stopped."}));
}

TEST(LifecycleCommand, isTheWholeTextOrNone) {
    using LifecycleCommand::match;
    using LifecycleCommand::Simple;
    EXPECT_EQ(match("Goodbye Orvane."), LifecycleCommand::Command(Simple::goodbye));
    EXPECT_EQ(match("Hey Orvane"), LifecycleCommand::Command(Simple::wake));
    // The full stop at the end is ignored, but the comma inside is not.
    EXPECT_EQ(match("Goodbye, Orvane."), std::nullopt);
    for (auto* text : {"English", "switch to English"})
        EXPECT_EQ(match(text), LifecycleCommand::Command(LifecycleCommand::SwitchLanguage{AppLanguage::en}))
            << text;
    for (auto* text : {"tiếng việt", "chuyển sang tiếng Việt"})
        EXPECT_EQ(match(text), LifecycleCommand::Command(LifecycleCommand::SwitchLanguage{AppLanguage::vi}))
            << text;
    EXPECT_EQ(match("English is hard"), std::nullopt);
    EXPECT_EQ(match("bật chế độ Phantom"), LifecycleCommand::Command(GestureCommand::on));
    EXPECT_EQ(match("turn off hand tracking"), LifecycleCommand::Command(GestureCommand::off));
    // The name alone switches to the other state. With a word for on or off it sets that state,
    // and with both, as in "bật tắt", it matches nothing.
    EXPECT_EQ(match("Phantom"), LifecycleCommand::Command(GestureCommand::toggle));
    for (auto* text : {"gestures", "open gesture settings", "phantom phantom", "bật tắt phantom"})
        EXPECT_EQ(match(text), std::nullopt) << text;
}

TEST(WakeWord, isANameThatSomebodyIsCalledBy) {
    struct Case {
        const char* said;
        // Empty means that nobody was called. An empty text means that the name was called without
        // a request.
        std::optional<const char*> request;
    };
    // Commas decide much here. "Orvane, open the door" is a call, while without the comma it needs
    // a greeting or "ơi". A name with one wrong letter passes after "hey" or before a comma:
    // "orvne" is one edit away, "orvna" two. At the end of a sentence the name also calls, but "i
    // like orvane" only talks about it.
    const Case cases[] = {
        {"Orvane", ""},
        {"Orvane ơi", ""},
        {"Orvane, open the door", "open the door"},
        {"orvane open the door", {}},
        {"Orvane - open the door", {}},
        {"Orvane ơi mở nhạc", "mở nhạc"},
        {"orvane ơi ơi open", "ơi open"},
        {"hey orvane open the door", "open the door"},
        {"hey orvan open the door", "open the door"},
        {"please, orvane open the door", "open the door"},
        {"please orvane, open the door", {}},
        {"please, orvan open the door", {}},
        {"open the door orvane", "open the door"},
        {"could you open the door, orvane?", "could you open the door"},
        {"open door orvane", ""},
        {"please open the door hey orvane", "please open the door"},
        {"A Orvane set an alarm", "set an alarm"},
        {"The Orvane, set an alarm", "set an alarm"},
        {"Orvane, turn it down to 30%.", "turn it down to 30%"},
        {"Orvane, I think. My brother uses it.", {}},
        {"Orvane, I think I need an alarm.", "I think I need an alarm"},
        {"the orvane is nice", {}},
        {"i like orvane", {}},
        {"I'm Orvane", {}},
        {"tell orvane to open the door", {}},
        {"orvne, open the door", "open the door"},
        {"orvna, open", {}},
        {"[music] Orvane, open the door", "open the door"},
        {"Orvane (laughs) open the door", {}},
        {"hey orvane orvane open the door", "orvane open the door"},
        {"", {}},
    };
    for (const auto& [said, request] : cases) {
        auto match = WakeWord::match(said);
        // Has to end the test on a difference, because the match is read below.
        ASSERT_EQ(match.has_value(), request.has_value()) << said;
        if (match) {
            EXPECT_EQ(match->request, *request) << said;
            // The coarser check must agree with every match. It may say yes more often, as with
            // "orvin" below, which is two edits from the name.
            EXPECT_TRUE(WakeWord::hasCandidate(said)) << said;
        }
    }
    EXPECT_TRUE(WakeWord::hasCandidate("orvin is here"));
    EXPECT_FALSE(WakeWord::hasCandidate("ovn"));
    // Two swapped letters count as two edits, not one.
    EXPECT_EQ(WakeWord::editDistance("orvane", "ovrane"), 2);
    // Three letters too many would be a distance of 3; 99 stands for too far apart to matter.
    EXPECT_EQ(WakeWord::editDistance("orvane", "orvaneeee"), 99);
}

} // namespace orvane
