// A kernel with all that it stands on: a scripted model, a simulated desktop, and a home of its own. It can be started
// again, as the next launch does.
#pragma once

#include "desktop/SimulatedDesktop.h"
#include "inference/ScriptedProvider.h"
#include "kernel/OrvaneKernel.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include "scripts/ConversationScript.h"

#include <gtest/gtest.h>

namespace orvane {

struct ModelInMemory : ScriptedProvider {
    using ScriptedProvider::ScriptedProvider;
    // In place of prepared replies.
    std::function<Reply(const GenerateRequest&)> decides;
    std::shared_ptr<const TextMeasure> vocabulary;
    int unloads = 0;

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override {
        if (decides) replace({decides(request)});
        return ScriptedProvider::generate(std::move(request), std::move(scope));
    }
    std::shared_ptr<const TextMeasure> measure() const override {
        return vocabulary ? vocabulary : ScriptedProvider::measure();
    }
    Task<> unload() override {
        ++unloads;
        co_return;
    }
};

struct KernelHouse {
    TemporaryFolder home;
    SimulatedDesktop desktop;
    ManualClock& clock = desktop.clock;
    Settings settings{home.path("settings.json")};
    NotificationCenter notifications;
    MemorySecrets localFile;
    SecretVault vault{desktop.secrets, localFile, settings};
    ModelCatalogue catalogue{settings, desktop.memory};
    FocusMemory focus{desktop.apps};
    ScreenSession screen{desktop.ports(), clock, focus, notifications};
    OrvanePaths paths = OrvanePaths::below(home.path());
    RequestTrace trace{paths.logsRoot + "/requests.jsonl"};
    ModelInMemory model{clock};

    std::optional<OrvaneKernel> kernel;
    std::vector<QString> events;
    Subscription watching;

    KernelHouse() { launch(); }
    ~KernelHouse() { quit(); }

    void launch(OrvaneKernel::Options options = {.approvalDeliberation = 0s}) {
        kernel.emplace(KernelServices{.computer = desktop.ports(),
                                      .clock = clock,
                                      .settings = settings,
                                      .notifications = notifications,
                                      .trace = trace,
                                      .vault = vault,
                                      .catalogue = catalogue,
                                      .provider = model,
                                      .focus = focus,
                                      .screen = screen,
                                      .paths = paths,
                                      .folders = PersonFolders::below(home.path("home"))},
                       std::move(options));
        watching = kernel->events.connect([this](const AgentEvent::Event& event, const TaskOrigin&) {
            if (auto text = describe(event); !text.isEmpty()) events.push_back(text);
        });
    }
    void quit() {
        if (!kernel) return;
        // The disk takes its time, which must not use up what the clock allows.
        EXPECT_TRUE(await(kernel->shutDown()));
        kernel.reset();
    }

    // What the model makes of a request before it works on it.
    void understands(const QString& reply = R"({"task":"","needs":[]})") {
        model.add({.text = reply, .when = "say, as JSON, what the request needs"});
    }
    void says(const QString& text) { model.add({.text = text}); }

    // Asks, and lets everything happen until the kernel is idle again.
    std::vector<QString> ask(const QString& request, RequestChannel channel = RequestChannel::typed) {
        events.clear();
        EXPECT_TRUE(kernel->ask(request, channel));
        EXPECT_TRUE(runUntil([&] { return !kernel->isBusy(); }));
        return events;
    }
};

} // namespace orvane
