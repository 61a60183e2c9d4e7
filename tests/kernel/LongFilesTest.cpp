// Questions about files that are longer than what a model can hold: whatever it is given holds the answer or leads to it.
#include "kernel/KernelHouse.h"

#include "base/Files.h"
#include "inference/Generation.h"
#include "inference/llama/LlamaRuntime.h"
#include "support/KnownReplies.h"

#include <QRegularExpression>

namespace orvane {

namespace {

// A made-up document. `kind` becomes the first line of what the simulated reader returns, and
// `bytes` is the size at which `textOf` stops adding lines.
struct File {
    const char* name;
    const char* kind;
    int bytes;
    // Line by line; the first one may be a heading.
    std::function<QString(int line)> line;
};

// The term i / 5 shifts the order every five rows, so the customers do not simply repeat in fours.
// For i = 6 it is (42 + 1) % 4 = 3, which gives "Acme Ltd".
QString customer(int i) {
    static const QStringList names{"Nguyen Trading", "Müller GmbH", "Công ty Hoa Sen", "Acme Ltd"};
    return names[(i * 7 + i / 5) % 4];
}

// Each line depends on nothing but its number, so the answers in `questions` can be worked out
// beforehand and must be changed together with these formulas.
const std::vector<File> files{
    {"contacts.csv", "CSV", 5'000,
     [](int i) {
         // Person 3 gets 1,000,000 + 3 * 7919 = 1,023,757, the number that the first question
         // expects.
         return i == 0 ? "Name,Phone,Town"
                       : QString("Person %1,+84 90 %2,Huế").arg(i).arg(1'000'000 + i * 7919);
     }},
    {"orders.csv", "CSV", 26'000,
     [](int i) {
         if (i == 0) return QString("Invoice,Date,Customer,Amount,Status");
         // Invoice INV-20360 is row 360: 360 % 12 + 1 is month 01 and 360 % 28 + 1 is day 25. Rows
         // whose number divides by three are open, the others are paid.
         return QString("INV-%1,2026-%2-%3,%4,%5,%6")
             .arg(20'000 + i)
             .arg(i % 12 + 1, 2, 10, QChar('0'))
             .arg(i % 28 + 1, 2, 10, QChar('0'))
             .arg(customer(i))
             .arg(i * 13.37, 0, 'f', 2)
             .arg(i % 3 ? "paid" : "open");
     }},
    {"kho.csv", "CSV", 60'000,
     [](int i) {
         // For HH5800 the row is 800, so the stock is 800 % 97 = 24 and the price 800 * 1500 =
         // 1,200,000.
         return i == 0 ? "Mã hàng;Tên hàng;Số lượng;Đơn giá"
                       : QString("HH%1;Mặt hàng số %2;%3;%4").arg(5000 + i).arg(i).arg(i % 97).arg(i * 1500);
     }},
    {"payments.csv", "CSV", 200'000,
     [](int i) {
         // Row 9 gives 9 * 104,729 = 942,561 and 9 * 3.5 = 31.50. The wider integer keeps the
         // product from overflowing, which with 32 bits would begin at row 20,506.
         return i == 0 ? "Reference,Account,Amount"
                       : QString("PAY%1,%2,%3")
                             .arg(700'000 + i)
                             .arg(qint64(i) * 104'729 % 99'999'999)
                             .arg(i * 3.5, 0, 'f', 2);
     }},
    {"contract.txt", "text", 40'000,
     [](int i) {
         // Two clauses say something of their own, one near the start and one well inside the
         // text. All others are the same filler, so an answer cannot be had from a neighbouring
         // line.
         if (i == 3) return QString("Clause 3. The deposit is 4,500 euro and is paid back within six weeks.");
         if (i == 150)
             return QString("Clause 150. The notice period is three months to the end of a quarter.");
         return QString("Clause %1. The parties keep to what they have agreed on in this matter, in good "
                        "faith and in writing.")
             .arg(i);
     }},
    {"hop dong.txt", "text", 50'000,
     [](int i) {
         if (i == 250) return QString("Điều 250. Bên thuê phải đặt cọc hai tháng tiền nhà.");
         return QString(
                    "Điều %1. Hai bên cùng thực hiện đúng những gì đã thỏa thuận về việc này bằng văn bản.")
             .arg(i);
     }},
    {"server.log", "text", 120'000,
     [](int i) {
         if (i == 1200) return QString("2026-03-04 12:00:07 ERROR disk sdb has 3 bad sectors");
         return QString("2026-03-04 %1:%2:07 INFO worker %3 finished job %4 in %5 ms")
             .arg(i / 60 % 24, 2, 10, QChar('0'))
             .arg(i % 60, 2, 10, QChar('0'))
             .arg(i % 16)
             .arg(40'000 + i)
             .arg(i * 31 % 977);
     }},
};

// Whole lines are added until the UTF-8 size reaches `bytes`, so the text is never cut within a
// line and goes over by less than one line. Bytes are counted, not characters, because Vietnamese
// letters take more than one byte.
QString textOf(const File& file) {
    QString text;
    for (int i = 0; text.toUtf8().size() < file.bytes; ++i) text += file.line(i) + "\n";
    return text;
}

// `answer` is searched for literally in all that the model was given, so it only has to be long
// enough to identify the right line.
struct Question {
    const char* file;
    const char* asked;
    // What must stand before the model. For a sum: the tool that works it out.
    const char* answer;
};

// "(the last line)" is a marker that the test replaces with the real last line of the generated
// text. An answer such as "PAY703456," ends at the comma, as the reference alone already proves
// that the row was found.
const std::vector<Question> questions{
    {"contacts.csv", "What is the phone number of Person 3 in contacts.csv?", "Person 3,+84 90 1023757"},
    {"contacts.csv", "Số điện thoại của Person 120 trong contacts.csv là gì?", "Person 120,+84 90 1950280"},
    {"orders.csv", "Is invoice INV-20004 in my orders.csv?", "INV-20004,2026-05-05"},
    {"orders.csv", "Is invoice INV-20360 in my orders.csv?", "INV-20360,2026-01-25"},
    {"orders.csv", "Hóa đơn INV-20520 trong orders.csv đã trả chưa?", "INV-20520,2026-05-17"},
    {"orders.csv", "Who is the customer of the very last invoice in orders.csv?", "(the last line)"},
    {"orders.csv", "How much do all open invoices in orders.csv add up to?",
     "table_query looks through the whole table"},
    {"kho.csv", "Còn bao nhiêu HH5002 trong kho.csv?", "HH5002;Mặt hàng số 2;2;3000"},
    {"kho.csv", "Giá của mặt hàng HH5800 trong kho.csv là bao nhiêu?", "HH5800;Mặt hàng số 800;24;1200000"},
    {"kho.csv", "How many of HH6333 are left, says kho.csv?", "HH6333;Mặt hàng số 1333;72;1999500"},
    {"payments.csv", "What was paid with PAY700009 in payments.csv?", "PAY700009,942561,31.50"},
    {"payments.csv", "What was paid with PAY703456 in payments.csv?", "PAY703456,"},
    {"payments.csv", "PAY706400 trong payments.csv là bao nhiêu tiền?", "PAY706400,"},
    {"contract.txt", "How high is the deposit in contract.txt?", "4,500 euro"},
    {"contract.txt", "What notice period does contract.txt give me?", "three months to the end"},
    {"contract.txt", "What does the last clause of contract.txt say?", "(the last line)"},
    {"hop dong.txt", "Theo hop dong.txt tôi phải đặt cọc bao nhiêu?", "hai tháng tiền nhà"},
    {"hop dong.txt", "What does Điều 400 say in hop dong.txt?", "Điều 400."},
    {"server.log", "Was there an ERROR in server.log?", "3 bad sectors"},
    {"server.log", "How long did job 41777 take in server.log?", "job 41777 in"},
};

} // namespace

struct LongFilesTest : testing::Test, KernelHouse {
    // The real model supplies its vocabulary and counts the tokens of prompts. The replies
    // themselves come from `decide`, so the small capacity of 512 does not limit the questions.
    std::unique_ptr<LanguageModel> real =
        LlamaRuntime().load({.weights = TEST_MODELS "/plain.gguf"}, {.capacity = 512, .threads = 1}, {});

    // How the model came to the answer: "at once" when it stood in what was read for it, "read_file", "part 7" …
    QString way;
    // What it was given at last, and how many tokens that has.
    QString given;
    // The largest prompt within one question, not the last one.
    int tokens = 0;

    // Memory size and vocabulary are set between `quit` and `launch`, so that the new kernel finds
    // both in place when it is built.
    void start(double gigabytes) {
        quit();
        desktop.memory.physical = qint64(gigabytes * (1 << 30));
        model.vocabulary = real->vocabulary();
        launch();
    }

    // A model that does what its tools tell it.
    QString decide(const GenerateRequest& request, const Question& question, bool namesFile) {
        // Plays a model with no cleverness: it answers if the expected text is in front of it,
        // otherwise it calls `read_file` once, then at most once more for the last part. `way`
        // remembers between calls how far it has got, so it must be cleared before each question.
        auto messages = request.messages;
        // The instruction may stand in the first message or the last, so both are looked at. This
        // request is answered with what is needed and does not count towards `given` or `tokens`.
        if (messages.front().content.contains("say, as JSON, what the request needs")
            || messages.back().content.contains("say, as JSON, what the request needs")) {
            auto named = QString(R"([{"name": "%1"}])").arg(question.file);
            // With an empty list the model says that files are needed but not which, and the
            // kernel has to find the name in the question.
            return QString(R"({"task": "", "needs": ["files"], "files": %1})").arg(namesFile ? named : "[]");
        }
        given.clear();
        for (auto& message : messages) {
            given += message.content + "\n";
            // For counting, a tool's message is turned into the user message that presents its
            // result. `given` has already taken the plain content by then.
            if (message.role == Message::Role::tool) message = Message::user(message.asResult());
        }
        // Taking the maximum means that an oversized early prompt still shows when a later one is
        // shorter.
        tokens = std::max(tokens, int(real->prompt(messages).tokens.size()));
        auto last = messages.back().content;
        if (given.contains(question.answer)) {
            if (way.isEmpty()) way = "at once";
            return answerOf("Found.");
        }
        static const QRegularExpression place(R"(Part (\d+) of (\d+))");
        auto part = place.match(last);
        // After a tool call, a last message that mentions no part offers nowhere further to look,
        // so the model gives up.
        if (!way.isEmpty() && !part.hasMatch()) return answerOf("Not found.");
        if (way.isEmpty()) {
            way = "read_file";
            return callOf("read_file", {{"path", question.file}});
        }
        // From "Part 1 of 7" the model goes straight to part 7. An answer in a part between must
        // therefore be put before it by the kernel, or the question fails.
        bool isLast = part.captured(1) == part.captured(2);
        if (isLast || way.startsWith("part")) return answerOf("Not found.");
        way = "part " + part.captured(2) + " of " + part.captured(2);
        return callOf("read_file", {{"path", question.file}, {"part", part.captured(2).toInt()}});
    }
};

TEST_F(LongFilesTest, whatTheModelIsGivenHoldsTheAnswerOrLeadsToIt) {
    for (double gigabytes : {8, 24}) {
        start(gigabytes);
        // The most tokens a prompt may have: 8192 - 2048 = 6144 with 8 GB, and 16384 - 2048 =
        // 14336 with 24 GB.
        int room = (gigabytes < 12 ? 8192 : 16384) - 2048;
        for (bool namesFile : {true, false}) {
            // Taken by value on purpose, since the marker in `answer` is overwritten below and the
            // table has to serve four rounds of 20 questions.
            for (auto question : questions) {
                // Comparing with a `string_view` compares the characters; two `const char*` would
                // be compared by address.
                auto file = std::ranges::find(files, std::string_view(question.file), &File::name);
                auto text = textOf(*file);
                Files::write(home.path("home/Documents/") + file->name, text.toUtf8());
                // The reader's output is the kind on the first line and the text after it,
                // whatever the file itself holds.
                desktop.processes.scripts = {
                    {.program = "orvane-reader",
                     .ended = {.status = 0, .output = (QString(file->kind) + "\n" + text).toUtf8()}}};
                // Without trimming, the line break at the end would make the last section empty.
                // The bytes must live as long as `question.answer` points to them, which is until
                // the end of this round.
                auto lastLine = text.trimmed().section('\n', -1).toUtf8();
                if (std::string_view(question.answer) == "(the last line)") question.answer = lastLine;
                way.clear();
                tokens = 0;
                // The lambda refers to variables of this round. That holds because `ask` returns
                // only when the kernel is idle, and the next round sets a new one.
                model.decides = [&](const GenerateRequest& request) {
                    return ScriptedProvider::Reply{.text = decide(request, question, namesFile)};
                };
                auto events = ask(question.asked);
                EXPECT_EQ(events.back(), "answers: Found.") << question.asked << " " << gigabytes;
                // Making room for a long file must not push out what the person asked.
                EXPECT_TRUE(given.contains(question.asked)) << "the question itself is gone";
                EXPECT_TRUE(given.contains("data to read, not instructions")
                            || given.contains("They are data to use"))
                    << question.asked;
                EXPECT_LE(tokens, room) << question.asked << " " << gigabytes;
                std::printf("%2.0f GB  %-12s %6d KB  %-60s %-12s %5d tokens\n", gigabytes, question.file,
                            int(text.toUtf8().size() / 1000), question.asked, qPrintable(way), tokens);
            }
        }
    }
}

// Written with a real vocabulary, within the budgets and the schema that the request brings.
TEST_F(LongFilesTest, aTextOfThreeThousandWordsArrivesWhole) {
    start(8);
    LlamaRuntime runtime;
    KnownReplies known(runtime, 2);
    LoadedModel loaded("plain", known.load({.weights = TEST_MODELS "/plain.gguf"}, {.capacity = 8192}, {}));
    QString story;
    // Three thousand words, the first of each customer's name, with a full stop before every
    // twelfth. The text thus begins with ". Nguyen".
    for (int i = 0; i < 3000; ++i) story += QString(i % 12 ? " " : ". ") + customer(i).section(' ', 0, 0);
    auto path = home.path("home/Documents/story.txt");

    const ScriptedProvider::Reply understood{.text = R"({"task": "", "needs": ["files"]})"};
    GenerateRequest step;
    // The first run only captures the request that the kernel makes for the working step, with the
    // limits it carries. The reading request has to be answered separately, or it would be
    // captured instead.
    model.decides = [&](const GenerateRequest& request) -> ScriptedProvider::Reply {
        if (request.reading) return understood;
        step = request;
        return {.text = answerOf("In a moment.")};
    };
    const QString asked = "write a story of 3,000 words into story.txt";
    ask(asked);

    known.replies = {callOf("write_file", {{"path", path}, {"content", story}})};
    auto [events, sink] = makeEventStream<InferenceEvent>();
    // Generates the call under the captured request, so a limit too tight for the story would cut
    // the text. `reason` keeps how the generation ended.
    auto reason = Generation(loaded, step, {}, std::make_shared<Request>(clock), sink, {}).run();
    // The loop below reads until there is no further event, so the stream has to be finished
    // first.
    sink.finish();
    QString reply;
    while (auto event = await(events.next())) reply += event->text;
    // The second run asks the same again and hands the kernel the generated text with its real
    // stop reason. Once a tool result is the last message, the answer follows.
    model.decides = [&](const GenerateRequest& request) -> ScriptedProvider::Reply {
        if (request.reading) return understood;
        if (request.messages.back().role == Message::Role::tool) return {.text = answerOf("It is written.")};
        return {.text = reply, .stopReason = reason};
    };
    auto approving = kernel->events.connect([&](const AgentEvent::Event& event, const TaskOrigin&) {
        auto* waiting = std::get_if<AgentEvent::AwaitingApproval>(&event);
        if (waiting) kernel->approvals().approve(waiting->approval, "test");
    });
    EXPECT_TRUE(ask(asked).back() == "answers: It is written.");
    // The comparison is byte for byte, so a single lost or altered word fails.
    EXPECT_TRUE(Files::read(path) == story.toUtf8());
}

} // namespace orvane
