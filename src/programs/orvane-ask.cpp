// orvane-ask [--home FOLDER] [--model FILE | --script FILE [--real-time]] "text": one request through the whole
// kernel. Prints what happens, asks for approvals on the terminal, and ends with 0 when it was answered.
//
//     --home FOLDER    keep data, logs and settings below this folder, and leave the person's own alone
//     --model FILE     run this GGUF file in place of the chosen model
//     --script FILE    a scripted model, with the tools of its conversations. Without a text all of them are played.
//     --real-time      for scripts whose tools work in real apps, which do not hurry
#include "agent/ConversationScript.h"
#include "base/Files.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"
#include "shell/OrvaneCore.h"

#include <QCommandLineParser>
#include <QEventLoop>
#include <QFileInfo>
#include <QGuiApplication>
#include <QTemporaryDir>
#include <QTextStream>

using namespace orvane;

namespace {

QTextStream out(stdout);

// A script's minutes pass in seconds, for the model, the tools and every time limit alike.
class QuickClock : public Clock {
public:
    Duration steady() const override { return m_real.steady() * speed; }
    QDateTime now() const override { return m_begin.addMSecs((steady() - m_started) / 1ms); }
    QDateTime localNow() const override { return now().toLocalTime(); }
    Subscription after(Duration delay, std::function<void()> function) override {
        return m_real.after(delay / speed, std::move(function));
    }

private:
    static constexpr int speed = 40;
    SystemClock m_real;
    QDateTime m_begin = m_real.now();
    Duration m_started = steady();
};

// Reads one line without stopping everything else.
Task<bool> personSaysYes() {
    static Worker terminal("terminal");
    auto read = [] { return QTextStream(stdin).readLine(); };
    auto answer = co_await terminal.run(read);
    co_return answer.trimmed().startsWith('y', Qt::CaseInsensitive);
}

Task<> askPerson(OrvaneKernel& kernel, QUuid id) {
    out << "Allow it? [y/N] " << Qt::flush;
    bool yes = co_await personSaysYes();
    if (!yes || !kernel.approvals().approve(id, "terminal"))
        kernel.approvals().deny(id, "not allowed on the terminal");
}

// True when the request was answered.
bool ask(OrvaneKernel& kernel, const QString& request, const Conversation* script) {
    std::deque<Conversation::Decision> decisions;
    if (script) decisions.assign(script->decisions.begin(), script->decisions.end());
    bool answered = false;
    auto watching = kernel.events.connect([&](const AgentEvent::Event& event) {
        auto text = describe(event);
        if (!text.isEmpty()) out << "- " << text << Qt::endl;
        answered |= std::holds_alternative<AgentEvent::Answer>(event);
        if (script && !text.isEmpty() && text == script->stopsAt) return kernel.cancel();
        auto* waiting = std::get_if<AgentEvent::AwaitingApproval>(&event);
        if (!waiting) return;
        if (!script) return spawn(askPerson(kernel, waiting->approval), "Approval");
        using Kind = Conversation::Decision::Kind;
        auto decision = decisions.empty() ? Conversation::Decision{.kind = Kind::refuses} : decisions.front();
        if (!decisions.empty()) decisions.pop_front();
        if (decision.kind == Kind::approves) kernel.approvals().approve(waiting->approval, "script");
        if (decision.kind == Kind::refuses) kernel.approvals().deny(waiting->approval, decision.reason);
    });
    QEventLoop loop;
    auto idle = kernel.state().observe([&](const OrvaneKernel::State& state) {
        if (state == OrvaneKernel::State::idle) loop.quit();
    });
    if (!kernel.ask(request, RequestChannel::typed)) return false;
    // One that needs to wait for nothing has ended by now.
    if (kernel.isBusy()) loop.exec();
    return answered;
}

// The file stands in for every model of the catalogue, as if it had been downloaded.
void useModel(OrvaneCore::Options& options, const QString& file, const QString& cache) {
    options.hubCache = {cache};
    auto repository = options.hubCache.repositoryFolder("local/model");
    Files::makeFolder(repository + "/refs");
    Files::write(repository + "/refs/main", "1");
    Files::makeFolder(repository + "/snapshots/1");
    QFile::link(QFileInfo(file).absoluteFilePath(), repository + "/snapshots/1/model.gguf");
    std::vector<ModelManifest::Entry> entries;
    for (const auto& choice : ModelCatalogue::selectable())
        entries.push_back({choice.id, "local/model", "main", {{"model.gguf", ""}}});
    options.manifest = ModelManifest(std::move(entries));
}

Task<> shutDown(OrvaneKernel& kernel, QEventLoop& loop) {
    co_await nextTurn();
    co_await kernel.shutDown();
    loop.quit();
}

} // namespace

int main(int argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
    }
    QGuiApplication application(argc, argv);
    QCommandLineParser parser;
    parser.addHelpOption();
    parser.addOptions({{"home", "Keep everything below this folder.", "folder"},
                       {"model", "Run this model.", "file"},
                       {"script", "Play the conversations of this file.", "file"},
                       {"real-time", "Play them as slowly as real apps need it."}});
    parser.addPositionalArgument("text", "The request.");
    parser.process(application);
    auto words = parser.positionalArguments().join(' ');

    std::vector<Conversation> conversations;
    if (parser.isSet("script")) {
        auto script = Files::read(parser.value("script"));
        if (!script) qFatal("There is no such script.");
        conversations = Conversation::read(QString::fromUtf8(*script));
    } else if (words.isEmpty()) {
        parser.showHelp(2);
    }

    SystemClock usual;
    QuickClock quick;
    bool hurries = parser.isSet("script") && !parser.isSet("real-time");
    Clock& clock = hurries ? static_cast<Clock&>(quick) : usual;
    ScriptedProvider script(clock);
    OrvaneCore::Options options{.provider = parser.isSet("script") ? &script : nullptr};
    options.kernel.approvalDeliberation = 0s;
    QTemporaryDir modelCache;
    if (parser.isSet("model")) useModel(options, parser.value("model"), modelCache.path());
    if (parser.isSet("home")) options.paths = OrvanePaths::below(parser.value("home"));
    // The person's own ledger goes on only under its key.
    SecretServiceSecrets keychain;
    FileSecrets secrets(options.paths.secretsFolder);
    LinuxPlatform platform(clock, parser.isSet("home") ? static_cast<Secrets&>(secrets) : keychain);
    OrvaneCore core(clock, platform.ports(), secrets, std::move(options));

    bool allAnswered = true;
    if (!words.isEmpty() && !conversations.empty()) conversations.resize(1);
    if (conversations.empty()) allAnswered = ask(*core.kernel, words, nullptr);
    for (const auto& conversation : conversations) {
        out << "== " << conversation.title << Qt::endl;
        script.replace({conversation.understanding()});
        for (const auto& reply : conversation.model) script.add(reply);
        for (auto& tool : conversation.tools(clock)) core.kernel->tools().replaceOrRegister(std::move(tool));
        core.kernel->languageMode().set(conversation.language.value_or(AppLanguage::en));
        auto request = words.isEmpty() ? conversation.person : words;
        allAnswered &= ask(*core.kernel, request, &conversation);
    }

    QEventLoop ending;
    spawn(shutDown(*core.kernel, ending), "Shutting down");
    ending.exec();
    return allAnswered ? 0 : 1;
}
