// Measures how long a person waits for an answer right after a start, without a graphics card: three whole requests with
// a model of real size, beside the bare runtime with only the unavoidable tokens.
//
//     ./bench first-answer                        Qwen 3.5 4B on 4 threads
//     ./bench first-answer gemma-e4b 8
#include "base/Files.h"
#include "inference/llama/LlamaRuntime.h"
#include "kernel/PromptPieces.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxMemory.h"
#include "shell/OrvaneCore.h"

#include "desktop/SimulatedDesktop.h"
#include "support/Await.h"
#include "support/BareLoop.h"
#include "support/Comparison.h"
#include "support/Finished.h"
#include "support/KnownReplies.h"

#include <QDirIterator>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <cstdio>
#include <map>

using namespace orvane;

namespace {

// One request on its way through the benchmark: cases() fills in the request and the replies,
// House::ask adds the calls and the time, and unavoidable() replays those calls on the bare
// runtime.
struct Case {
    QString request;
    // One reply for each expected model call, in order. ask() demands that none is left over.
    std::deque<QString> replies;
    // The prompt and the reply of each model call.
    std::vector<KnownReplies::Asked> asked = {};
    // Zero means that no answer has come yet.
    Duration time{0};
};

// Builds the reply to the first model call of a request. Nothing is escaped, so the texts must not
// contain quotation marks. The steps go in as raw JSON, so an empty string gives an empty list,
// and writes sets the language to "en" besides its own flag.
QString understood(const QString& task, const QString& steps, const QString& need, bool writes = false) {
    return QString(
               R"({"task": "%1", "writes_for_person": %2, "send": false, "recipients": [], )"
               R"("exact_subject": "", "exact_text": "", "steps": [%3], "needs": ["%4"], "language": "%5", )"
               R"("files": [], "links": [], "pasted": false})")
        .arg(task, writes ? "true" : "false", steps, need, writes ? "en" : "");
}
// The arguments are JSON members without their braces: call("get_time", "") gives {"tool":
// "get_time", "arguments": {}}.
QString call(const QString& tool, const QString& arguments) {
    return R"({"tool": ")" + tool + R"(", "arguments": {)" + arguments + "}}";
}

// The answers fit this desktop: an answer that no tool supports would be sent back.
std::vector<Case> cases() {
    // Taken from today's date, because the second request asks about tomorrow and the replies must
    // name the same day.
    auto tomorrow = QDate::currentDate().addDays(1).toString(Qt::ISODate);
    auto day = R"("from": ")" + tomorrow + R"(", "to": ")" + tomorrow + "\"";
    // The long text makes the third case measure mainly the writing, where nearly every token is
    // the model's own choice.
    QString letter =
        "Dear Ms Nguyen, I am writing to ask for leave from Monday 12 May to Friday 16 May. My sister is "
        "getting married in Hue, and I would like to help my parents with the preparations and travel with "
        "our guests. Before I go I will finish the report on the second quarter and hand the open questions "
        "of our customers over to Minh, who knows all of them and has agreed to stand in for me. I will "
        "leave him my notes, the passwords of the shared mailbox stay with you. On Wednesday evening I can "
        "look at my messages once, should something urgent come up, and from Saturday on I can be reached by "
        "telephone as usual. Please let me know by the end of this week whether these days suit you, so that "
        "I can book the train in time. Thank you very much for your understanding and for the good wishes "
        "that you sent to my family. Kind regards, Lan";
    // Each list begins with the understanding of the request and ends with the final answer, with
    // one reply for every call between. If Orvane makes more or fewer model calls, the lists must
    // change with it.
    return {
        {"what time is it?",
         {understood("Say what time it is", "", "none"), call("get_time", ""),
          call("final_answer", R"("text": "It is early in the morning, before the sun.")")}},
        {"what do I have to do tomorrow?",
         {understood("Read tomorrow's events and reminders", "", "schedule"), call("list_events", day),
          call("list_reminders", day),
          call("final_answer",
               R"("text": "There is nothing in your calendar tomorrow, and no reminder either.")")}},
        {"write a letter to my manager Ms Nguyen and ask for leave from 12 to 16 May, my sister is getting "
         "married",
         // This letter is read in the chat; one to be sent would be written into a mail program.
         {understood("Write a letter asking for leave from 12 to 16 May", "", "none", true),
          R"({"facts": ["to Ms Nguyen, the manager", "leave from 12 to 16 May", "the sister is getting married"], "missing": ""})",
          call("final_answer", R"("text": ")" + letter + "\"")}},
    };
}

// Marks the bytes of a call that the model chooses: values, and where a list ends. All others follow from the schema.
std::vector<bool> chosenBytes(const QByteArray& json) {
    // In {"tool": "get_time", "arguments": {}} the bytes of get_time and its closing quotation
    // mark are marked; the braces, the keys and the punctuation are not. Texts must hold no
    // escaped quotation mark, since the first mark ends a text here.
    std::vector<bool> chosen;
    bool isInText = false, isKey = false;
    char last = 0;
    // The brackets that are still open, innermost last. They tell whether a quotation mark stands
    // in an object or in a list.
    QByteArray open;
    for (qsizetype i = 0; i < json.size(); ++i) {
        char byte = json[i];
        if (isInText) {
            // Comes before the test for the end, so the closing mark of a value counts as chosen:
            // the model could have gone on writing. In a key it does not count.
            chosen.push_back(!isKey);
            isInText = byte != '"';
            if (!isInText) last = isKey ? 'k' : 'v';
            continue;
        }
        if (byte == '"') {
            isInText = true;
            // In an object a text is a key unless a colon came just before it.
            isKey = open.endsWith('{') && last != ':';
            // In a list, an opening mark is a choice, because the list could have ended there
            // instead.
            chosen.push_back(open.endsWith('['));
            continue;
        }
        // Outside texts, letters belong to true, false or null, which are values. A closing
        // bracket means that the model chose to add nothing more.
        chosen.push_back(byte == ']' || (byte >= 'a' && byte <= 'z'));
        if (byte == '{' || byte == '[') open += byte;
        if (byte == '}' || byte == ']') open.chop(1);
        // Spaces are passed over, so the colon in "tool": "x" is still the last byte when the
        // value begins.
        if (byte != ' ') last = byte;
    }
    return chosen;
}

// Turns the shutdown into a task that yields a bool, which ~House can wait for with finished().
Task<bool> shutDown(OrvaneKernel& kernel) { co_return co_await kernel.shutDown(); }

// A whole Orvane that uses the given model file.
class House {
public:
    House(const QString& home, const QString& file, int threads)
        : m_runtime(m_llama, threads), m_secrets(home + "/secrets") {
        m_runtime.readAhead = {"Hello", PromptPieces::contextHeading};
        OrvaneCore::Options options{
            .paths = OrvanePaths::below(home), .hubCache = {home + "/hub"}, .runtime = &m_runtime};
        // Lays out a model cache by hand: refs/main holds the name "1", and snapshots/1 holds the
        // model file. The manifest below asks for revision main of local/model and so arrives at
        // the given file.
        auto repository = options.hubCache.repositoryFolder("local/model");
        Files::makeFolder(repository + "/refs");
        Files::write(repository + "/refs/main", "1");
        Files::makeFolder(repository + "/snapshots/1");
        // The target must be absolute, since a relative one would be looked up from the link's own
        // folder. A later House in the same home finds the link there already; link() then fails
        // without changing it.
        QFile::link(QFileInfo(file).absoluteFilePath(), repository + "/snapshots/1/model.gguf");
        auto model = ModelCatalogue::compactText().id;
        options.manifest = ModelManifest({{model, "local/model", "main", {{"model.gguf", ""}}}});
        options.kernel.warmsUp = true;
        // Written before the core is built, because the core is given the same settings file.
        Settings(options.paths.settingsFile).set("orvane.model.preferLight", true);
        // Starts after the folders and settings are written, so loading covers the building of the
        // core and the wait for the model.
        auto start = m_clock.steady();
        core.emplace(m_clock, m_desktop.ports(), m_secrets, std::move(options));
        using Kind = ModelStatus::Phase::Kind;
        auto phase = [this] { return core->models.state().phase.kind; };
        // A failed load ends the wait as well, and the next line then stops the benchmark with the
        // model's own message.
        runUntil([&] { return phase() == Kind::ready || phase() == Kind::failed; }, 10min);
        if (phase() == Kind::failed) qFatal("%s", qPrintable(core->models.state().phase.message));
        loading = m_clock.steady() - start;
    }
    // The kernel is shut down while the runtime and the desktop still exist; the members are
    // destroyed after this.
    ~House() { finished(shutDown(*core->kernel)); }

    // Waits until the model has read ahead all that it can, or for three minutes on a busy computer. The model begins
    // with the texts that the requests below need.
    Duration readAhead() {
        // Done means one quiet second, but that second is not part of the result. If the last work
        // is seen after 40 s, the wait ends at about 41 s and the result is 40 s. With no work at
        // all it is zero.
        auto start = m_clock.steady(), lastBusy = start;
        auto isDone = [&] {
            if (GPUGate::isAnyBusy()) lastBusy = m_clock.steady();
            return m_clock.steady() - lastBusy > 1s;
        };
        runUntil(isDone, 3min);
        return lastBusy - start;
    }
    // Plays one request through the whole kernel with the prepared replies, then stores what was
    // asked of the model and how long the answer took.
    void ask(Case& asked) {
        m_runtime.replies = asked.replies;
        m_runtime.asked.clear();
        // Reset here, so the counts printed below belong to this request alone and leave out the
        // reading ahead.
        m_runtime.work = {};
        auto start = m_clock.steady();
        // The time is taken when the answer arrives, not when the kernel becomes idle, because a
        // person no longer waits after that.
        auto watching = core->kernel->events.connect([&](const AgentEvent::Event& event, auto&) {
            if (std::holds_alternative<AgentEvent::Answer>(event)) asked.time = m_clock.steady() - start;
        });
        core->kernel->ask(asked.request, RequestChannel::typed);
        runUntil([this] { return !core->kernel->isBusy(); }, 10min);
        asked.asked = m_runtime.asked;
        // Replies left over mean that the kernel made fewer calls than planned, and the bare loop
        // would then be given different work.
        if (asked.time == 0s || !m_runtime.replies.empty())
            qFatal("%s: no answer", qPrintable(asked.request));
        if (auto record = core->trace.last())
            std::printf("    %s\n", qPrintable(record->summary(AppLanguage::en)));
        // These counts do not depend on the computer's load.
        std::printf("    read %d tokens in %d goes\n", m_runtime.work.tokens, m_runtime.work.goes);
    }

    std::shared_ptr<const Vocabulary> vocabulary() const { return m_runtime.vocabulary; }

    Duration loading{0};

private:
    // The order matters: m_runtime is built from m_llama, and the members are destroyed in
    // reverse.
    SystemClock m_clock;
    LlamaRuntime m_llama;
    KnownReplies m_runtime;
    FileSecrets m_secrets;
    // Simulated, so that other programs' need for memory does not end the measurement.
    SimulatedDesktop m_desktop;

public:
    // Declared last and therefore destroyed first, before the clock, runtime, secrets and desktop
    // that it was given.
    std::optional<OrvaneCore> core;
};

// The bare runtime's state after the system texts, by their length.
using SystemTexts = std::map<int, std::vector<uint8_t>>;

// The time of a bare loop for the same tokens. It already knows the system texts, except the short one with the task.
Duration unavoidable(BareLoop& bare, SystemTexts& before, const Case& asked, const Vocabulary& vocabulary) {
    // For each call, the bare runtime is brought to the point that a perfect memory would have
    // reached. From there it reads the rest of the prompt and then the reply, and only this second
    // part is timed.
    Duration time{0};
    int tokens = 0, goes = 0;
    // The prompts and replies of this request's earlier calls. The list starts empty for each
    // case, so nothing is taken as known from another request.
    std::vector<std::vector<int>> known;
    for (const auto& [prompt, reply] : asked.asked) {
        // A system text of more than 256 tokens counts as read before the start. A shorter one
        // counts as unread and begins at zero.
        auto shared = size_t(prompt.systemText > 256 ? prompt.systemText : 0);
        // The longest common beginning with any earlier call wins. With a system text of 2,000
        // tokens and an earlier call that agrees for 3,010, only the tokens after 3,010 are timed.
        for (const auto& earlier : known)
            shared = std::max(
                shared, size_t(std::ranges::mismatch(prompt.tokens, earlier).in1 - prompt.tokens.begin()));
        known.push_back(prompt.tokens);
        // The reply belongs to what is known, since the model has read its own tokens and a later
        // prompt may repeat them.
        known.back().insert(known.back().end(), reply.begin(), reply.end());

        // Put together from the tokens' own bytes, so that the positions in chosen match the token
        // borders below.
        QByteArray json;
        for (int token : reply) json += vocabulary.piece(token);
        auto chosen = chosenBytes(json);
        // Each token that was chosen, with those that follow from it.
        std::vector<std::vector<int>> pieces;
        qsizetype at = 0;
        for (int token : reply) {
            auto end = at + vocabulary.piece(token).size();
            // A token may cover several bytes, and one chosen byte among them is enough to make it
            // a choice.
            bool isChosen =
                std::find(chosen.begin() + at, chosen.begin() + end, true) != chosen.begin() + end;
            // Tokens that follow from the schema join the piece before them, as they can be read
            // in the same go. Those at the very beginning have no piece yet and open one.
            if (isChosen || pieces.empty()) pieces.emplace_back();
            pieces.back().push_back(token);
            at = end;
        }
        // Starts after the system texts, because attention to earlier tokens takes time, too.
        auto systemText = prompt.tokens.begin() + (prompt.systemText > 256 ? prompt.systemText : 0);
        // The states outlive the single case, so each system text is read once. The length is the
        // only key, so two different system texts must not have the same length.
        auto& state = before[int(systemText - prompt.tokens.begin())];
        if (state.empty()) {
            bare.forget();
            bare.read({prompt.tokens.begin(), systemText});
            state = bare.state();
        }
        bare.restore(state);
        // The known part after the system text is read before the clock starts. shared is never
        // less than the system text's length, so this range is valid, though it may be empty.
        bare.read({systemText, prompt.tokens.begin() + long(shared)});
        auto start = std::chrono::steady_clock::now();
        bare.read({prompt.tokens.begin() + long(shared), prompt.tokens.end()});
        // One read for each piece, because the next choice can be made only after the piece before
        // it has been read.
        for (const auto& piece : pieces) bare.read(piece);
        time += std::chrono::steady_clock::now() - start;
        // With a prompt of 3,050 tokens, 3,000 of them shared, and a reply of 40 tokens in 25
        // pieces, this adds 90 tokens and 26 goes.
        tokens += int(prompt.tokens.size() - shared + reply.size());
        goes += 1 + int(pieces.size());
    }
    std::printf("    the bare runtime read %d tokens in %d goes\n", tokens, goes);
    return time;
}

// Counts the files directly in the folder, without subfolders. A missing folder gives zero.
qint64 sizeOf(const QString& folder) {
    qint64 size = 0;
    QDirIterator files(folder, QDir::Files);
    while (files.hasNext()) size += QFileInfo(files.next()).size();
    return size;
}

} // namespace

int main(int argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    auto arguments = application.arguments();
    auto kind = arguments.value(1, "qwen-4b");
    int threads = arguments.value(2, "4").toInt();
    auto file = QString(TEST_MODELS "/%1.gguf").arg(kind);
    QTemporaryDir home;
    SystemClock clock;
    // Shows each line as soon as it is written, even through a pipe, since the steps can take
    // minutes.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);

    Comparison bench(kind + ", " + QString::number(threads)
                     + " threads; the reference is the bare runtime for the tokens that cannot be avoided");
    // The qualified name is needed, because the new variable already hides the function here.
    auto cases = ::cases();
    std::shared_ptr<const Vocabulary> vocabulary;
    {
        // The block ends this first House before the next one opens the same home, so what it has
        // kept on the disk is complete for the later starts.
        House first(home.path(), file, threads);
        auto reading = first.readAhead();
        std::printf("the first start ever: loading %.1f s, then reading ahead %.0f s\n",
                    seconds(first.loading), seconds(reading));
    }
    auto kept = home.path() + "/data/read-before";
    std::printf("kept on the disk: %lld MB in %lld files\n", sizeOf(kept) >> 20,
                qint64(QDir(kept).entryList(QDir::Files).size()));
    // A new House for each case makes every request the first after a start. The reference is
    // needed because ask() writes its results into the case.
    for (auto& asked : cases) {
        House house(home.path(), file, threads);
        std::printf("a start: loading %.1f s, memory then %lld MB\n", seconds(house.loading),
                    LinuxMemory(clock, "/dev/null").footprintBytes().value_or(0) >> 20);
        house.ask(asked);
        vocabulary = house.vocabulary();
    }

    // Loaded after the last House is gone, so the two runtimes do not share memory or threads
    // while they are measured.
    BareLoop bare(file, threads);
    SystemTexts before;
    for (const auto& asked : cases) {
        // Compares addresses, so the loop must go by reference. The first request alone has a
        // limit in seconds; each must also be no slower than the bare runtime.
        bool isFirst = &asked == &cases.front();
        bench.row(asked.request.left(50), asked.time, unavoidable(bare, before, asked, *vocabulary),
                  {.atMost = isFirst ? std::optional<Duration>(5s) : std::nullopt, .ratioAtMost = 1});
    }
    return bench.exitCode();
}
