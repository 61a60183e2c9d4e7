// Measures the wait before the model begins: Orvane's start, and a request from the person's words to the first step.
// Compares a home with 5,000 memories and 200 conversations with an empty one.
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "shell/OrvaneCore.h"
#include "support/Comparison.h"
#include "support/InstantModel.h"
#include "support/SampleMemories.h"

#include <QGuiApplication>
#include <QTemporaryDir>

using namespace orvane;

// Writes 200 threads of ten messages, 2,000 in all. Even turns are the user's and odd ones the
// assistant's, and each append has ended before the next begins, so the order holds.
static void fillWithConversations(ThreadStore& threads) {
    for (int i = 0; i < 200; ++i) {
        auto thread = finished(threads.createThread("", "Mail"));
        for (int turn = 0; turn < 10; ++turn) {
            finished(threads.appendMessage(
                thread.id, {.role = turn % 2 ? "assistant" : "user", .content = QString(300, 'x')}));
        }
    }
}

// Gives the shutdown as a Task<bool>, the form that finished() can run and whose result it can
// keep.
static Task<bool> shutDown(OrvaneKernel& kernel) { co_return co_await kernel.shutDown(); }

// One person's Orvane, whose model notes when it is asked for the first step.
struct House {
    QTemporaryDir home;
    SystemClock clock;
    FileSecrets secrets{home.filePath("secrets")};
    LinuxPlatform platform{clock, secrets};
    // A moment on the steady clock, not a length; ask() subtracts its own start from it.
    Duration firstStep{0};
    InstantModel model{[this](const GenerateRequest& request) -> QString {
        // A reading is answered without noting the time, so when the kernel asks for one before
        // the first step, it counts towards the wait.
        if (request.reading) return R"({"task": "Say when the car is due", "needs": ["none"]})";
        firstStep = clock.steady();
        return R"({"tool": "final_answer", "arguments": {"text": "In October."}})";
    }};
    // Empty until launch(). Declared last, so it is destroyed before the clock, secrets, platform
    // and model that it refers to.
    std::optional<OrvaneCore> core;

    ~House() { quit(); }

    // The time from the start to the conversation in the chat.
    Duration launch() {
        // Before the clock is read, so that ending the previous run does not count.
        quit();
        auto start = clock.steady();
        core.emplace(clock, platform.ports(), secrets,
                     OrvaneCore::Options{.paths = OrvanePaths::below(home.path()), .provider = &model});
        finished(core->kernel->conversations().loadInitial());
        return clock.steady() - start;
    }
    // Needs a launch() before it. The rest of the request runs to its end as well, but outside the
    // figure, so the next call finds the kernel idle.
    Duration ask() {
        auto start = clock.steady();
        QEventLoop loop;
        auto idle = core->kernel->state().observe([&](const OrvaneKernel::State& state) {
            if (state == OrvaneKernel::State::idle) loop.quit();
        });
        // A refused request would leave firstStep from an earlier round, and so a false time.
        if (!core->kernel->ask("When is the car service in October?", RequestChannel::typed)) std::abort();
        // Skipped if the request has already ended: a quit() before exec() has no effect, and the
        // loop would then wait for good.
        if (core->kernel->isBusy()) loop.exec();
        return firstStep - start;
    }
    void quit() {
        if (core) finished(shutDown(*core->kernel));
        core.reset();
    }
};

int main(int argc, char** argv) {
    // Must come before the application object, which chooses its platform when constructed.
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    House full, empty;
    {
        // The block closes both stores before the first launch opens the same folder.
        auto data = OrvanePaths::below(full.home.path()).dataRoot;
        MemoryStore memory(data, full.clock);
        ThreadStore threads(data, full.clock);
        fillWithMemories(memory);
        fillWithConversations(threads);
    }

    Comparison bench("The kernel with 5,000 memories and 200 conversations; reference: an empty home");
    bench.rowOfTimes(
        "start, up to the last conversation", [&] { return full.launch(); }, [&] { return empty.launch(); },
        {.atMost = 100ms}, 10);
    // Uses the cores that the last round of the row above left running.
    bench.rowOfTimes(
        "from a request to the first step of the model", [&] { return full.ask(); },
        [&] { return empty.ask(); }, {.atMost = 10ms}, 50);
    return bench.exitCode();
}
