// What models write, and the call that is read from it.
#include "tools/ToolCallParser.h"
#include "tools/ReplyCleaner.h"

#include <gtest/gtest.h>

namespace orvane {

// The call as JSON, or why there is none.
static QString read(const QString& reply) {
    ToolCallParser::ParseError error;
    if (auto call = ToolCallParser::parse(reply, &error)) {
        // The arguments are written out anew, so the expected texts have the spacing and escapes
        // of toJson and not those of the reply.
        return call->name + " " + QString::fromUtf8(JsonValue(call->arguments).toJson());
    }
    // An object without a usable name is told apart from no object at all. A "tool" that is the
    // number 5 is not rescued by a good "name" beside it.
    return error == ToolCallParser::ParseError::missingToolName ? "names no tool" : "no object";
}

TEST(ToolCallParser, readsWhatModelsWrite) {
    struct Case {
        const char* reply;
        const char* call;
    };
    // The name may stand under "tool" or "name" and the arguments under "arguments" or "args". For
    // final_answer a bare string becomes its text, while a list gives no arguments. Stray
    // quotation marks are repaired only where it is clear how far the text goes: in "a "b" c"
    // followed by another field it is not, and that reply gives no call.
    for (auto [reply, call] : std::vector<Case>{
             {R"({"tool":"open_app","arguments":{"name":"Mail"}})", R"(open_app {"name":"Mail"})"},
             {"Sure!\n```json\n{\"tool\":\"open_app\",\"arguments\":{\"name\":\"Mail\"}}\n```\nDone. {}",
              R"(open_app {"name":"Mail"})"},
             {R"({"name":"get_time"})", "get_time {}"},
             {R"({"tool":"get_time","args":{"zone":"{}"}})", R"(get_time {"zone":"{}"})"},
             {R"({"tool":"final_answer","arguments":"Hello"})", R"(final_answer {"text":"Hello"})"},
             {R"({"tool":"final_answer","arguments":[1]})", "final_answer {}"},
             {"{\"tool\":\"final_answer\",\"arguments\":{\"text\":\"a\r\n\tb\"}}",
              R"(final_answer {"text":"a\n\tb"})"},
             {R"({"tool":5,"name":"get_time"})", "names no tool"},
             {R"({"tool":""})", "names no tool"},
             {"{}", "names no tool"},
             {"[1, 2]", "no object"},
             {"I cannot do that.", "no object"},
             {R"(} {"tool":"get_time"})", "no object"},
             {"\"}}\n{\"tool\":\"final_answer\",\"arguments\":{\"text\":\"It is nine.\"}}",
              R"(final_answer {"text":"It is nine."})"},
             // Quotation marks in a text that should have been escaped.
             {R"({"tool":"final_answer","arguments":{"text":"The book "Emma" is by Austen."}})",
              R"(final_answer {"text":"The book \"Emma\" is by Austen."})"},
             {R"({"arguments" : {"text":"He said "no" }"} , "tool":"type_text"})",
              R"(type_text {"text":"He said \"no\" }"})"},
             // The first of several calls counts, and nothing of the others gets into its text.
             {"{\"tool\":\"open_app\",\"arguments\":{\"name\":\"Mail\"}}\n{\"tool\":\"get_time\"}",
              R"(open_app {"name":"Mail"})"},
             {"{\"tool\":\"final_answer\",\"arguments\":{\"text\":\"He said \"no\".\"}}\n```\n```json\n"
              "{\"tool\":\"final_answer\",\"arguments\":{\"text\":\"Done.\"}}\n```",
              R"(final_answer {"text":"He said \"no\"."})"},
             {R"({"tool":"fill","arguments":{"text":"a "b" c","element":"3"}})", "no object"},
             {R"({"tool":"fill","arguments":{"name":"a "b" c"}})", "no object"},
             // An apostrophe needs no escape in JSON, and many models write one.
             {R"({"tool":"fill","arguments":{"element":3,"text":"It\'s C:\\'"}})",
              R"(fill {"element":3,"text":"It's C:\\'"})"},
             {R"({"tool":"final_answer","arguments":{"text":"It\'s "Emma"."}})",
              R"(final_answer {"text":"It's \"Emma\"."})"},
             // What is no JSON and cannot be read safely is no call: the model is asked again.
             {R"({'tool': 'open_app', 'arguments': {'name': 'Mail'}})", "no object"},
             {R"({"tool": "scroll", "arguments": {"down": True,}})", "no object"},
             {R"({"tool": "write_file", "arguments": {"path": "a.txt")", "no object"},
             // Escapes are read once, and both halves of a character together.
             {R"({"tool":"t","arguments":{"path":"the "C:\\new\\table" \ud83d\ude00 \u1ebf \ud83d \d"}})",
              "t {\"path\":\"the \\\"C:\\\\new\\\\table\\\" 😀 ế � \\\\d\"}"},
         }) {
        EXPECT_EQ(read(reply), call) << reply;
    }
}

TEST(ToolCallParser, keepsAnAnswerThatWasCutOff) {
    // The reply up to the first character of the answer; each check adds what came before the
    // model stopped.
    const QString opening = R"({"tool":"final_answer","arguments":{"text":")";
    const QString sentence = "The meeting with Lan is at nine o'clock, a";
    auto answer = [&](const QString& text) {
        auto call = ToolCallParser::cutOffAnswer(opening + text);
        return call ? *call->arguments["text"].stringValue() : "nothing";
    };
    // The comma is the 40th character of the sentence. With 39 too little was said to be kept,
    // with 40 it is, and an ellipsis shows that more was to come.
    EXPECT_EQ(answer(sentence.first(39)), "nothing");
    EXPECT_EQ(answer(sentence.first(40)), sentence.first(40) + " …");
    // The first escape is a backslash followed by an n, the second a line break. The lone
    // backslash at the end is half an escape and is dropped, together with the space before it.
    EXPECT_EQ(answer(sentence + R"(\\n\n\"b\" \)"), sentence + "\\n\n\"b\" …");
    // Only a brace is missing.
    EXPECT_EQ(answer(sentence + "\"}"), sentence);
    // The closing quotation mark came, so the text is whole and gets no ellipsis, even with a
    // brace missing and a fence behind it.
    EXPECT_EQ(answer(sentence + "\"}\n```"), sentence);
    // Only an answer is kept. Another tool would act on half a text.
    EXPECT_FALSE(ToolCallParser::cutOffAnswer(R"({"tool":"fill","arguments":{"text":")" + sentence));
}

TEST(ToolCallParser, showsAnAnswerWhileItComes) {
    struct Case {
        const char* reply;
        const char* answer;
    };
    for (auto [reply, answer] : std::vector<Case>{
             {R"({"tool":"final_answer","arguments":{"text":")", ""},
             {R"({"tool":"final_answer","arguments":{"text":" Hello\)", "Hello"},
             {R"({ "name" : "final_answer" , "args" : { "answer" : "a\nb \"c\" C:\\new"}}, more)",
              "a\nb \"c\" C:\\new"},
             {R"({"tool":"final_answer","arguments":{"text":"Hello \u1e)", "Hello"},
             {R"({"tool":"final_answer","arguments":{"text":"Hello \ud83d)", "Hello"},
             {R"({"tool":"final_answer","arguments":{"text":"Hello \ud83d\ude00)", "Hello 😀"},
             {R"("}} {"tool":"final_answer","arguments":{"text":"Hello)", "Hello"},
             {R"({"tool":"open_app","arguments":{"text":"Mail")", ""},
         }) {
        // No answer and an empty one both read as "" here, so the open_app row does not tell which
        // of them comes back.
        EXPECT_EQ(ToolCallParser::partialAnswer(reply).value_or(""), answer) << reply;
    }
    EXPECT_TRUE(ToolCallParser::isAnswerCall(R"({"tool":"final_answer","arguments":{"text":")"));
    // The call has to begin near the front of the reply: behind 400 spaces it is not taken for an
    // answer.
    EXPECT_FALSE(
        ToolCallParser::isAnswerCall(QString(400, ' ') + R"({"tool":"final_answer","arguments":{"text":")"));
}

TEST(ReplyCleaner, knowsARutFromATable) {
    // The second text is what stays when the reply is cut where the rut begins, with one round of
    // it kept: two hundred times "no " leave "Yes. no". Of an unbroken run of one digit nothing
    // stays. Empty means that no rut was found: tables repeat themselves by nature, also with
    // their line breaks still escaped, and twenty times "ha" or four equal sentences are too few.
    for (const auto& [reply, before] : std::vector<std::pair<QString, QString>>{
             {"Yes. " + QString("no ").repeated(200), "Yes. no"},
             {"One, " + QString("two three, ").repeated(40) + "two th", "One, two three,"},
             {"You have " + QString("2").repeated(400), "You have"},
             {"It is " + QString("8 ").repeated(200), "It is 8"},
             {"| a | b |\n|" + QString("---|").repeated(200), {}},
             {R"(| a | b |\n)" + QString(R"(|   |   |\n)").repeated(60), {}},
             {QString("ha ").repeated(20), {}},
             {QString("A long sentence that is said a few times, as a chorus is.\n").repeated(4), {}},
         }) {
        auto rut = ReplyCleaner::beforeRut(reply);
        EXPECT_EQ(rut ? reply.first(*rut) : QString(), before);
    }
}

TEST(ReplyCleaner, takesThinkingOut) {
    struct Case {
        const char* reply;
        const char* cleaned;
        bool isInside;
    };
    // A closing marker without an opening one drops all before it, since the opening may have
    // stood in the prompt. An opening one that is never closed drops the rest, and only then is
    // the reply inside thinking. Where taking out a pair joins its surroundings into a new marker,
    // that goes too. Markers within a JSON string stay, even if the string is still open, but
    // count again once the object has closed.
    for (auto [reply, cleaned, isInside] : std::vector<Case>{
             {"<think>Hm {\"tool\"}</think>\n{}", "{}", false},
             {"a<thought>b</thought>c<thought>d", "ac", true},
             {"prompted thought</think> {}", "{}", false},
             {"<|channel>x<channel|><think>y</think>z", "z", false},
             {"<thi<think>a</think>nk>b</think>c", "c", false},
             {"<think>", "", true},
             {"plain", "plain", false},
             // In the words of a call markers are words.
             {R"({"text": "Type <think> and </think> \"<think>"})",
              R"({"text": "Type <think> and </think> \"<think>"})", false},
             {R"({"text": "Type <think> a)", R"({"text": "Type <think> a)", false},
             {R"({"a": 1}<think>Hm)", R"({"a": 1})", true},
             {R"({"a": 1} thought</think>{"b": 2})", R"({"b": 2})", false},
         }) {
        EXPECT_EQ(ReplyCleaner::withoutThinking(reply), cleaned) << reply;
        // Checked on the same reply, as both have to agree on which markers are real and which are
        // words.
        EXPECT_EQ(ReplyCleaner::isInsideThinking(reply), isInside) << reply;
    }
}

} // namespace orvane
