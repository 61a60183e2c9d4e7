// Calls of tools beside the person's own words. A right one is carried out at the first try, whatever words they chose. One
// that errs is held back once, shown to the person, or plain from its result.
#include "KernelHouse.h"

#include "base/Files.h"

#include <QDir>

namespace orvane {

// Notes in front, Firefox with three tabs behind it, the sound at 40%.
struct Desk : KernelHouse {
    RequestScope scope;
    TabEnding::Done done;
    // What the last call gave, and what the person read before it.
    ToolResult last;
    QString shown;
    bool wasAsked = false;

    // The words serve both as the text of the request and as what was asked.
    explicit Desk(const QString& words) {
        desktop.sound.output = Sound::State{.level = 0.4};
        // These are installed but not open, unlike Firefox and Notes below.
        for (auto* app : {"Calculator", "Rhythmbox", "Thunderbird", "GIMP"})
            desktop.apps.install({.name = app});
        // Opened before Notes, because the app in front at the start has to be Notes.
        desktop.apps.open({.name = "Firefox", .opens = {"https", "http"}, .firstWindow = "News"});
        desktop.tabs.of("firefox") = {
            {.window = 1, .id = 1, .isCurrent = true, .url = "https://news.example/", .title = "Headlines"},
            {.window = 1, .id = 2, .index = 2, .url = "https://shop.example/cart", .title = "Cart - Shop"},
            {.window = 1, .id = 3, .index = 3, .url = "https://mail.example/", .title = "Inbox - Mail"}};
        desktop.apps.open({.name = "Notes"});
        for (auto* folder : {"Desktop", "Documents"}) QDir().mkpath(file(folder));
        scope.request = std::make_shared<Request>(clock, trace, "1", PersonFolders::below(home.path("home")));
        scope->context.begin(words);
        scope->context.asked = words;
    }

    QString file(const QString& path) const { return home.path("home/") + path; }

    // Jumps to the next timer of the simulated clock, and does nothing if there is none. Awaiting
    // with it lets a task that sleeps on that clock go on, as nothing else here moves the time.
    void pass() {
        if (auto next = clock.nextTimer()) clock.advance(*next);
    }
    template <class T>
    T result(Task<T> task) {
        return await(std::move(task), [this] { pass(); });
    }
    void look() { result(kernel->tools().tool("look_at_screen")->run({}, scope)); }

    // "read FILE": with the request, before any call. "text NAME=…": a field of Notes, which has the keyboard.
    void prepare(const QString& given) {
        // The kind ends at the first space and the name at the first "=", so "text Note=a=b" gives
        // the kind "text", the name "Note" and the text "a=b". A written \n or \0 becomes the real
        // character, which a line of the table could not hold.
        auto kind = given.section(' ', 0, 0), rest = given.section(' ', 1), name = rest.section('=', 0, 0);
        auto text = rest.section('=', 1).replace("\\n", "\n").replace("\\0", QChar(0));
        if (kind == "muted") desktop.sound.output->muted = true;
        if (kind == "wifi") desktop.wifi.on = rest == "on";
        if (kind == "file") Files::write(file(name), text.toUtf8());
        // Only names the file as material. Its content has to come from a "file" entry.
        if (kind == "read")
            scope->part<Understanding>().material.push_back({.name = name, .path = file(name)});
        // Replaces the whole set, so of several such entries the last one counts.
        if (kind == "need") scope->part<Understanding>().needs = std::set{*need(rest)};
        if (kind == "routine") kernel->routines().save(name, {text});
        if (kind == "email") {
            desktop.apps.open({.name = "Thunderbird"}).window().elements = {
                {.role = Role::textField, .title = "To"},
                {.role = Role::textField, .title = "Subject"},
                {.role = Role::textArea, .title = "Message"},
                {.role = Role::button, .title = "Send"}};
            // Opening Thunderbird would otherwise leave it in front, and the calls are written for
            // a desk with Notes there.
            desktop.apps.bringToFront(&desktop.apps["Notes"]);
        }
        // All kinds but "text" are finished here.
        if (kind != "text") return;
        auto& window = desktop.apps["Notes"].window();
        window.elements = {{.role = Role::textArea, .title = name, .value = text}};
        // Elements have an id once somebody has looked.
        look();
        window.focused = desktop.apps["Notes"][name].id;
    }

    // As the agent loop does, with a person who agrees. A field is called by its name.
    void use(const QString& line) {
        auto tool = kernel->tools().tool(line.section(' ', 0, 0));
        auto parsed = JsonValue::parse(line.section(' ', 1).toUtf8());
        ASSERT_TRUE(tool && parsed && parsed->object()) << line.toStdString();
        auto arguments = *parsed->object();
        // A field's label is exchanged for its index after a fresh look, so the table does not
        // depend on how elements are numbered. If no label matches, the string reaches the tool as
        // it is. If several do, the last one wins.
        if (auto field = arguments["element"].stringValue()) {
            look();
            for (const auto& one : scope->part<ScreenTask>().shown->elements) {
                if (one.label() == *field) arguments.set("element", one.index);
            }
        }
        // A refused call never gets as far as the question, so an earlier call's answer would
        // otherwise still stand.
        wasAsked = false;
        try {
            auto prepared =
                tool->prepare ? result(tool->prepare(arguments, scope)) : Tool::Preparation::ready(arguments);
            // Neither kind of refusal runs the tool. One that says things are so already counts as
            // a success, any other as a failure.
            if (prepared.refusal) {
                last = prepared.isSoAlready ? ToolResult::ok(*prepared.refusal)
                                            : ToolResult::failed(*prepared.refusal);
            } else {
                // Preparing may change the arguments. The tier, the text that is shown and the run
                // all have to use the changed ones, or the person would agree to something else
                // than what is done.
                arguments = prepared.arguments;
                wasAsked = requiresApproval(tool->effectiveTier(scope, arguments));
                shown = arguments["summary"].stringValue().value_or(JsonValue(arguments).toJson());
                last = result(tool->run(arguments, scope));
            }
        } catch (const Error& error) {
            last = ToolResult::failed(error.description);
        }
        // Adds up over the calls of a desk: one successful action is enough, and a later failure
        // does not take it back.
        done.acted |= last.succeeded() && tool->nature.changesSomething && tool->nature.isAction;
    }

    // Comes after the last call, since both steps go by what the calls have left in done.
    void end() {
        auto words = scope->context.currentWords();
        result(kernel->tabs().finish(words, done, scope));
        result(kernel->tabs().showWhatWasAskedFor(words, done, scope));
    }

    // What is so now, in the words of the table.
    QString state(const QString& wanted) {
        // Returns the wanted text itself when it holds and a description of what is there when it
        // does not, so a failed comparison shows both. With the sound at 0.4, "sound 50" gives
        // "sound 40".
        auto kind = wanted.section(' ', 0, 0), rest = wanted.section(' ', 1), name = rest.section('=', 0, 0);
        // Undoes what prepare does to line breaks, so that both columns are written alike.
        auto inTable = [](QString text) { return text.replace("\n", "\\n"); };
        const auto& sound = *desktop.sound.output;
        // Being muted hides the level: "sound 40" does not hold for a muted output, even at 40%.
        if (kind == "sound" || kind == "muted")
            return sound.muted ? "muted" : "sound " + QString::number(std::lround(sound.level * 100));
        if (kind == "wifi") return desktop.wifi.on ? "wifi on" : "wifi off";
        if (kind == "front") return "front " + desktop.apps.frontmost().value_or(App()).name;
        if (kind == "pressed") {
            static const std::map<MediaKey, QString> names{
                {MediaKey::playPause, "play"}, {MediaKey::next, "next"}, {MediaKey::previous, "previous"}};
            const auto& pressed = desktop.input.pressed;
            // Looks at the last key alone. One that is not among the three names makes at() throw.
            return "pressed " + (pressed.empty() ? "nothing" : names.at(pressed.back()));
        }
        // Lists the ids in their present order. An untouched desk gives "tabs 1 2 3".
        if (kind == "tabs") {
            for (const auto& tab : desktop.tabs.of("firefox")) kind += " " + QString::number(tab.id);
            return kind;
        }
        // A file that cannot be read looks like an empty one, so "file a.txt=" also holds when
        // there is none.
        if (kind == "file")
            return "file " + name + "=" + inTable(QString::fromUtf8(Files::read(file(name)).value_or("")));
        if (kind == "text")
            return "text " + name + "=" + inTable(desktop.apps["Notes"][name].value.value_or(""));
        // Counts the steps of the last routine in the list, so there has to be at least one.
        if (kind == "steps")
            return "steps " + QString::number(kernel->routines().routines().get().back().steps.size());
        if (kind == "runs") {
            auto routine = kernel->routines().match(scope->context.currentWords());
            return "runs " + (routine ? routine->name : "nothing");
        }
        if (kind == "unasked") return wasAsked ? "asked " + shown : wanted;
        if (kind == "asked") return wasAsked && shown.contains(rest) ? wanted : "not asked so: " + shown;
        // What remains is "says" and "held". Both want the text in the last output, but "held"
        // also wants the call to have failed.
        bool isSaid = last.output.contains(rest) && (kind == "says" || !last.succeeded());
        return isSaid ? wanted : "says " + last.output;
    }
};

struct Line {
    QString words;
    QStringList given, calls, after;
    bool errs = false;
};

// The columns are what is given, the words, the calls and what is so afterwards. A "!" in front
// marks a call that errs, and sliced(errs) drops just that one character. Any other number of
// columns throws, so " | " cannot be part of a call.
static std::vector<Line> table() {
    std::vector<Line> lines;
    for (auto line : QString::fromUtf8(*Files::read(TEST_DATA "/calls.txt")).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        bool errs = line.startsWith('!');
        auto parts = line.sliced(errs).split(" | ");
        if (parts.size() != 4) throw Error("not four columns: " + line);
        lines.push_back({parts[1], parts[0].split("; ", Qt::SkipEmptyParts),
                         parts[2].split(" && ", Qt::SkipEmptyParts), parts[3].split("; "), errs});
    }
    return lines;
}

TEST(Calls, ARightOneIsCarriedOutAtOnce) {
    for (const auto& line : table()) {
        if (line.errs) continue;
        // Every line gets a desk of its own, so nothing carries over from the line before.
        Desk desk(line.words);
        for (const auto& given : line.given) desk.prepare(given);
        for (const auto& call : line.calls) {
            desk.use(call);
            EXPECT_TRUE(desk.last.succeeded()) << qPrintable(line.words + ": " + desk.last.output);
        }
        desk.end();
        for (const auto& wanted : line.after) EXPECT_EQ(desk.state(wanted), wanted) << qPrintable(line.words);
    }
}

TEST(Calls, OneThatErrsIsHeldOnceOrPlain) {
    for (const auto& line : table()) {
        if (!line.errs) continue;
        Desk desk(line.words);
        for (const auto& given : line.given) desk.prepare(given);
        // Only the first call of the line is used, and the request is not ended, so the tabs are
        // as the call left them.
        desk.use(line.calls.front());
        for (const auto& wanted : line.after) {
            EXPECT_EQ(desk.state(wanted), wanted) << qPrintable(line.words);
            if (!wanted.startsWith("held ")) continue;
            // The very same call has to pass the second time, on the same desk. From here on the
            // remaining wanted states of the line are judged after this second call: in "held x;
            // sound 50" the sound is read once the repeated call has run.
            desk.use(line.calls.front());
            EXPECT_TRUE(desk.last.succeeded()) << qPrintable(line.words + ": " + desk.last.output);
        }
    }
}

} // namespace orvane
