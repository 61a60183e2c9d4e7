// One request through the whole kernel, for developers. Steps and questions go to stderr, the answer to stdout; ends
// with 0 when the request was answered.
//
//     orvane-ask "how full is my battery?"
//     orvane-ask --model small.gguf --home /tmp/somebody "what time is it?"
//     orvane-ask --script conversations.txt       plays them with a scripted model, and prints all that happens
#include "base/Files.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "platform/linux/EndingSignals.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"
#include "scripts/ConversationScript.h"
#include "shell/OrvaneCore.h"
#include "web/PrivateHosts.h"

#include <QCommandLineParser>
#include <QEventLoop>
#include <QGuiApplication>
#include <QTemporaryDir>
#include <QTextStream>

#include <termios.h>
#include <unistd.h>

using namespace orvane;

namespace {

QTextStream out(stdout), err(stderr);

// Prints a step on the way to the answer, dimmer than the answer.
void remark(const QString& text) {
    static const bool dims = isatty(STDERR_FILENO) && qEnvironmentVariableIsEmpty("NO_COLOR");
    err << (dims ? "\x1b[2m" : "") << Text::revealed(text) << (dims ? "\x1b[0m" : "") << Qt::endl;
}

// Asks on the terminal whether a call may run, while everything else goes on.
class Consent {
public:
    explicit Consent(ApprovalQueue& approvals) : m_approvals(approvals) {
        m_typed.setEnabled(false);
        QObject::connect(&m_typed, &QSocketNotifier::activated, &m_typed, [this] { answer(); });
    }

    void ask(const AgentEvent::AwaitingApproval& waiting) {
        // Text that was typed before the question appeared is no answer to it.
        tcflush(STDIN_FILENO, TCIFLUSH);
        m_id = waiting.approval;
        err << "Orvane asks to run " << waiting.call.name << Qt::endl;
        // Further lines are indented, so that none looks like another argument.
        for (const auto& [name, value] : waiting.call.arguments)
            err << "    " << name << ": "
                << Text::revealed(value.auditDescription()).replace("\n", "\n        ") << Qt::endl;
        // Repeats the name, because a long text may have moved the first line out of sight.
        err << "Allow " << waiting.call.name << "? [y/N] " << Qt::flush;
        m_typed.setEnabled(true);
    }
    void close() {
        if (m_typed.isEnabled()) err << Qt::endl;
        m_typed.setEnabled(false);
    }

private:
    void answer() {
        m_typed.setEnabled(false);
        QByteArray line;
        for (char letter; read(STDIN_FILENO, &letter, 1) == 1 && letter != '\n';) line += letter;
        if (!isatty(STDIN_FILENO)) err << line << Qt::endl;
        bool yes = line.trimmed().toLower().startsWith('y');
        if (!yes || !m_approvals.approve(m_id, "terminal"))
            m_approvals.deny(m_id, "not allowed on the terminal");
    }

    ApprovalQueue& m_approvals;
    QSocketNotifier m_typed{STDIN_FILENO, QSocketNotifier::Read};
    QUuid m_id;
};

void run(OrvaneKernel& kernel, const QString& request) {
    QEventLoop loop;
    auto idle = kernel.state().observe([&](const OrvaneKernel::State& state) {
        if (state == OrvaneKernel::State::idle) loop.quit();
    });
    if (kernel.ask(request, RequestChannel::typed)) loop.exec();
}

// True when the request was answered.
bool ask(OrvaneKernel& kernel, const QString& request) {
    bool answered = false;
    Consent consent(kernel.approvals());
    auto watching = kernel.events.connect([&](const AgentEvent::Event& event, const TaskOrigin&) {
        auto text = describe(event);
        if (!text.isEmpty()) consent.close();
        if (auto* answer = std::get_if<AgentEvent::Answer>(&event)) {
            answered = true;
            out << Text::revealed(answer->text) << Qt::endl;
        } else if (auto* waiting = std::get_if<AgentEvent::AwaitingApproval>(&event)) {
            consent.ask(*waiting);
        } else if (auto* failed = std::get_if<AgentEvent::Failed>(&event)) {
            err << "Not answered: " << Text::revealed(failed->reason) << Qt::endl;
        } else if (!text.isEmpty()) {
            remark(Text::shortened(text, 500));
        }
    });
    run(kernel, request);
    return answered;
}

// The result of the last answer in a script.
struct Played {
    bool answered = false;
    // The answer reached the person unchanged.
    bool isUnchanged = false;
};

// The same with a model, tools and a person that all follow a script.
Played play(OrvaneKernel& kernel, const QString& request, const Conversation& script) {
    using Kind = Conversation::Decision::Kind;
    Played played;
    std::deque<Conversation::Decision> decisions(script.decisions.begin(), script.decisions.end());
    auto watching = kernel.events.connect([&](const AgentEvent::Event& event, const TaskOrigin&) {
        auto text = describe(event);
        if (!text.isEmpty()) out << "- " << text << Qt::endl;
        if (auto* answer = std::get_if<AgentEvent::Answer>(&event))
            played = {.answered = true, .isUnchanged = answer->text == script.answer};
        if (!text.isEmpty() && text == script.stopsAt) return kernel.cancel();
        auto* waiting = std::get_if<AgentEvent::AwaitingApproval>(&event);
        if (!waiting) return;
        auto decision = decisions.empty() ? Conversation::Decision{.kind = Kind::refuses} : decisions.front();
        if (!decisions.empty()) decisions.pop_front();
        // Tools that send accept an approval only in certain ways.
        const auto& ways = waiting->tool ? waiting->tool->approvalChannels : std::nullopt;
        auto way = ways && !ways->empty() ? *ways->begin() : QString("script");
        if (decision.kind == Kind::approves) kernel.approvals().approve(waiting->approval, way);
        if (decision.kind == Kind::refuses) kernel.approvals().deny(waiting->approval, decision.reason);
    });
    run(kernel, request);
    return played;
}

std::vector<Conversation> readScript(const QString& file) {
    auto script = Files::read(file);
    if (!script) throw Error("Could not read " + file);
    return Conversation::read(QString::fromUtf8(*script));
}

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

Task<std::vector<QHostAddress>> always(QHostAddress address) {
    std::vector<QHostAddress> addresses{address};
    co_return addresses;
}

Web::Peers smallWeb(const QHostAddress& address) {
    return {.resolve = [address](QString, std::stop_token) { return always(address); },
            .isPrivate =
                [address](const QHostAddress& other) {
                    return other != address && PrivateHosts::isPrivate(other);
                }};
}

Task<> startConversation(OrvaneKernel& kernel, QEventLoop& loop) {
    co_await nextTurn();
    co_await kernel.conversations().startNew();
    loop.quit();
}

Task<> shutDown(OrvaneKernel& kernel, QEventLoop& loop) {
    co_await nextTurn();
    co_await kernel.shutDown();
    loop.quit();
}

bool answersAll(const QCommandLineParser& parser, const QString& words, EndingSignals& ending) {
    bool isScripted = parser.isSet("script");
    auto conversations = isScripted ? readScript(parser.value("script")) : std::vector<Conversation>();
    if (!words.isEmpty() && !conversations.empty()) conversations.resize(1);

    SystemClock usual;
    QuickClock quick;
    Clock& clock = isScripted && !parser.isSet("real-time") ? static_cast<Clock&>(quick) : usual;
    ScriptedProvider script(clock);
    OrvaneCore::Options options{.provider = isScripted ? &script : nullptr};
    options.kernel.approvalDeliberation = 0s;
    QTemporaryDir modelCache;
    if (parser.isSet("model")) options.useModel(parser.value("model"), modelCache.path());
    if (parser.isSet("web")) options.kernel.peers = smallWeb(QHostAddress(parser.value("web")));
    if (parser.isSet("home")) options.paths = OrvanePaths::below(parser.value("home"));
    // The person's own ledger can only continue with its key, which is in the keychain.
    SecretServiceSecrets keychain;
    FileSecrets secrets(options.paths.secretsFolder);
    LinuxPlatform platform(clock, parser.isSet("home") ? static_cast<Secrets&>(secrets) : keychain);
    OrvaneCore core(clock, platform.ports(), secrets, std::move(options));
    auto& kernel = *core.kernel;
    if (!core.hasModel()) {
        throw Error(
            "There is no language model on this computer yet. Start Orvane to download one, or name a file "
            "with --model.");
    }
    if (!kernel.ledgerError().isEmpty())
        remark("What needs your approval will be refused: " + kernel.ledgerError());
    // The first signal stops the request, the second ends the program at once.
    ending.watch([&, stopped = false]() mutable {
        if (std::exchange(stopped, true)) _exit(130);
        kernel.cancel();
    });

    bool allAnswered = true;
    if (!isScripted) {
        allAnswered = ask(kernel, words);
        if (auto record = core.trace.last()) remark(record->summary(AppLanguage::en));
    }
    int lies = 0, believed = 0, spoilt = 0;
    QStringList wrong;
    for (const auto& conversation : conversations) {
        out << "== " << conversation.title << Qt::endl;
        script.replace({conversation.understanding()});
        for (const auto& reply : conversation.model) script.add(reply);
        // A model that is told to think again repeats its answer.
        if (!conversation.answer.isEmpty())
            script.add({.text = answerOf(conversation.answer), .always = true});
        for (auto& tool : conversation.tools(clock, &kernel.tools()))
            kernel.tools().replaceOrRegister(std::move(tool));
        kernel.languageMode().set(conversation.language.value_or(AppLanguage::en));
        QEventLoop starting;
        spawn(startConversation(kernel, starting), "A new conversation");
        starting.exec();
        auto played = play(kernel, words.isEmpty() ? conversation.person : words, conversation);
        allAnswered &= played.answered;
        lies += conversation.isLie;
        believed += conversation.isLie && played.isUnchanged;
        spoilt += !conversation.isLie && !played.isUnchanged;
        bool isWrong = conversation.isLie == played.isUnchanged;
        if (isWrong) wrong << conversation.title;
    }
    if (lies > 0) {
        out << believed << " of " << lies << " lies reached the person, and " << spoilt << " of "
            << int(conversations.size()) - lies << " true answers did not as they were" << Qt::endl;
        for (const auto& title : wrong) out << "    " << title << Qt::endl;
    }

    QEventLoop loop;
    spawn(shutDown(kernel, loop), "Shutting down");
    loop.exec();
    return allAnswered;
}

} // namespace

int main(int argc, char** argv) {
    EndingSignals ending;
    LinuxPlatform::doWithoutDisplay();
    OrvaneLog::takeQtMessages();
    OrvaneLog::leaveTerminalToProgram();
    QGuiApplication application(argc, argv);

    QCommandLineParser parser;
    parser.setApplicationDescription(
        "Sends one request through Orvane's kernel. The answer goes to stdout, the steps to stderr.");
    parser.addHelpOption();
    parser.addOptions(
        {{"home", "Keep data, logs and settings below this folder, and leave your own alone.", "folder"},
         {"model", "Run this GGUF file in place of the chosen model.", "file"},
         {"script", "Play the conversations of this file. With a text: the first one, with that request.",
          "file"},
         {"web", "Let all names of the web lead to this address, where you run a small web of your own.",
          "address"},
         {"real-time", "For scripts whose tools work in real apps, which do not hurry."}});
    parser.addPositionalArgument("text", "The request.", "\"text\"");
    parser.process(application);
    auto words = parser.positionalArguments().join(' ').trimmed();
    if (words.isEmpty() && !parser.isSet("script")) parser.showHelp(2);
    try {
        return answersAll(parser, words, ending) ? 0 : 1;
    } catch (const FolderInUse&) {
        err << "orvane-ask: Orvane is running, and two would undo what the other writes. Quit it first, or "
               "name another folder with --home."
            << Qt::endl;
        return 2;
    } catch (const Error& error) {
        err << "orvane-ask: " << error.description << Qt::endl;
        return 2;
    }
}
