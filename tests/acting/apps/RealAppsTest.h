// The tools for other apps, called as the agent loop calls them, on a real desktop with real programs.
#pragma once

#include "acting/ScreenAgentTools.h"
#include "base/Files.h"
#include "documents/AttachTool.h"
#include "inference/ScriptedProvider.h"
#include "letters/Letters.h"
#include "platform/MemorySecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "safety/ApprovalQueue.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"
#include "tools/ToolRegistry.h"
#include "ui/send/SendPreviewModel.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QStandardPaths>

#include <unistd.h>

namespace orvane {

// Drives the screen tools against live programs. A test starts a program, opens a request with
// ask() and looks until comes() finds an element; the index from the last look, kept in the
// scope's ScreenTask, goes into the next call(). That method takes a tool call through validation,
// preparation and tiering, and through approval where the tier asks for it, before it runs. A call
// that needs approval passes through onPreview, which by default plays the person and confirms; a
// test that replaces it has to approve or deny the pending call itself.
class RealAppsTest : public testing::Test {
protected:
    RealAppsTest() {
        for (auto& tool : ScreenAgentTools::all(services)) registry.add(std::move(tool));
    }

    // A request of its own, with these words.
    void ask(const QString& words) {
        // Static, so the numbers run on from test to test within one process: the first request is
        // "1", the next "2", and no two share one.
        static int number = 0;
        scope = {std::make_shared<Request>(clock, trace, QString::number(++number)), {}};
        scope->context.begin(words);
        scope->context.asked = words;
        shown = {};
    }

    // As the agent loop does it. The person holds the button, unless `onPreview` does something else.
    ToolResult call(const QString& name, JsonObject arguments = {}) {
        auto tool = registry.validate({name, arguments});
        // Preparation may refuse the call or rewrite its arguments. The tier, the preview and the
        // run below all work from the rewritten ones.
        if (tool->prepare) {
            auto prepared = await(tool->prepare(arguments, scope));
            if (prepared.refusal) return ToolResult::failed(*prepared.refusal);
            arguments = prepared.arguments;
        }
        auto tier = tool->effectiveTier(scope, arguments);
        // A safe call never reaches onPreview and leaves `shown` as the last approval set it.
        if (tier == SecurityTier::safe) return await(registry.invokeUnprivileged({name, arguments}, scope));
        ApprovalQueue::Terms terms{.allowedChannels = tool->approvalChannels,
                                   .onQueued = [&](const ApprovalQueue::Pending& pending) {
                                       shown = pending.call.arguments;
                                       // Looked up at each call, so a test may swap the handler
                                       // between two calls. `shown` is set first, and the handler
                                       // may itself use call(), as fill() does.
                                       onPreview(pending);
                                   }};
        auto decision = await(approvals.request({name, arguments}, tier, terms));
        // Whatever comes back other than a grant counts as declined. The grant alone goes to
        // invoke(), so no arguments are handed over a second time after the approval.
        auto* grant = std::get_if<ExecutionGrant>(&decision);
        return grant ? await(registry.invoke(*grant, scope)) : ToolResult::failed("The user declined this.");
    }

    // Gives the first element whose label starts with these words, so "Send" would also match
    // "Send Later", and an empty label matches by role alone. The pointer leads into the last
    // look: use it before the next one.
    const ScreenSnapshot::Element* find(const QString& label, std::optional<Role> role = {}) {
        const auto& task = scope->part<ScreenTask>();
        if (!task.shown) return nullptr;
        for (const auto& one : task.shown->elements) {
            bool isMeant =
                task.element(one.index) && one.label().startsWith(label) && (!role || one.role == role);
            if (isMeant) return &one;
        }
        return nullptr;
    }
    // In two looks running: a page that has just come is drawn once more.
    bool comes(const QString& label, std::optional<Role> role = {},
               const std::function<bool(const ScreenSnapshot&)>& isMeant = {}) {
        bool isThere = false;
        return runUntil(
            [&] {
                // A look must not be tied to the app that an earlier step worked in.
                scope->part<WorkingApp>().app.reset();
                seen = call("look_at_screen").output;
                // The sighting of the look before. Seen, missed, seen, seen ends at the fourth
                // look, because a miss starts the count again.
                bool wasThere = isThere;
                // find() succeeds only where a look is there, so `shown` may be dereferenced after
                // it.
                isThere = find(label, role) && (!isMeant || isMeant(*scope->part<ScreenTask>().shown));
                return wasThere && isThere;
            },
            60s);
    }
    void fill(const QString& label, std::optional<Role> role, const QString& text) {
        call("look_at_screen");
        const auto* field = find(label, role);
        // A failed ASSERT leaves only this helper; the test that called it goes on.
        ASSERT_TRUE(field) << label.toStdString() << seen.toStdString();
        auto result = call("fill", {{"element", field->index}, {"text", text}});
        EXPECT_TRUE(result.output.startsWith("Filled [")) << result.output.toStdString();
    }
    ToolResult send(const QString& label) {
        const ScreenSnapshot::Element* button = nullptr;
        // A busy computer may show a part of the window at first.
        runUntil(
            [&] {
                call("look_at_screen");
                // The assignment is also the condition. No look follows a hit, so the index is
                // still that of the last look when propose_send gets it.
                return button = find(label, Role::button);
            },
            20s);
        return button ? call("propose_send", {{"element", button->index}})
                      : ToolResult::failed("no " + label);
    }

    // The person reads the preview and holds its button.
    void hold(const ApprovalQueue::Pending& pending) {
        auto asked = SendPreviewModel::preview(
            {pending.call, pending.id, Duration(0), registry.tool(pending.call.name)});
        // A question in the chat.
        if (!asked) {
            approvals.approve(pending.id, "click");
            return;
        }
        // Set before the holding starts, since this callback is what turns the finished hold into
        // an approval.
        window.onHoldConfirm = [this](const QUuid& id) { approvals.approve(id, "preview hold-to-confirm"); };
        window.show(*asked, {.cameraUsable = true, .deliberation = Duration(0)});
        window.noteRead();
        window.startHolding();
    }

    // What the person was shown, or why they were not.
    QString preview(const QString& told) const {
        if (shown.empty()) return told;
        QStringList parts;
        for (const char* key : {"recipients", "subject", "body", "attachments"})
            parts.push_back(shown[key].stringValue().value_or(""));
        return parts.join(" / ");
    }
    // For who reads the output: what was shown, what arrived, what was told.
    void row(const QString& name, const QString& arrived, const QString& told) const {
        auto line = [](const QString& text) {
            return QString(text).replace('\n', ' ').left(200).toStdString();
        };
        std::printf("| %s | %s | %s | %s |\n", line(name).c_str(), line(preview(told)).c_str(),
                    line(arrived).c_str(), line(told.section('\n', 0, 0)).c_str());
        std::fflush(stdout);
    }

    // With files of the person to attach.
    Tool attachFile() {
        return AttachTool::attachFile({{computer, clock, screen, writer.inserter}, finder, files});
    }

    static bool isInstalled(const QString& program) {
        return !QStandardPaths::findExecutable(program).isEmpty();
    }

    // A program on this test's desktop.
    QProcess& start(const QString& program, const QStringList& arguments) {
        // Each process has its own allocation, so the reference handed out stays valid when the
        // vector grows.
        auto& process = *programs.emplace_back(std::make_unique<QProcess>());
        process.setStandardErrorFile(QProcess::nullDevice());
        process.start(program, arguments);
        EXPECT_TRUE(process.waitForStarted()) << program.toStdString();
        return process;
    }
    void TearDown() override {
        // All are asked to end before the first wait, so they close side by side; each then has up
        // to five seconds before it is killed.
        for (auto& program : programs) program->terminate();
        for (auto& program : programs) {
            if (!program->waitForFinished(5000)) program->kill();
            program->waitForFinished();
        }
    }

    // Members go in reverse order, so the folder below is removed before these are destroyed.
    // TearDown has to end the programs while their files are still there.
    std::vector<std::unique_ptr<QProcess>> programs;
    TemporaryFolder folder;
    SystemClock clock;
    SendPreviewModel window{clock};
    MemorySecrets secrets;
    LinuxPlatform platform{clock, secrets};
    Platform computer = platform.ports();
    Settings settings;
    NotificationCenter notifications;
    FocusMemory focus{computer.apps};
    ScreenSession screen{computer, clock, focus, notifications};
    FieldWriter writer{computer, clock, screen};
    AirGap airGap{settings, computer.networkRoute, nullptr};
    SendBook sends{clock};
    PeopleBook people{folder.path("people.json"), computer, clock};
    PersonChoice choice{clock};
    PersonFolders folders = PersonFolders::below(folder.path("home"));
    // Only the documents folder below the test's home is readable, so a file that a tool is to
    // find or attach has to be written there.
    PathPolicy paths{{.readable = {folders.documents}}, folder.path("home")};
    FileFinder finder{paths, folders, computer.processes};
    FileChoice files{clock};
    ScreenAgentTools::Services services{computer, clock, settings, screen, writer,
                                        airGap,   sends, people,   choice, paths};
    RequestTrace trace;
    ToolRegistry registry{clock};
    ApprovalQueue approvals{clock, nullptr, {}};
    RequestScope scope = RequestScope::background(clock);
    std::function<void(const ApprovalQueue::Pending&)> onPreview = [this](auto& pending) { hold(pending); };
    // What the last preview was made of.
    JsonObject shown;
    QString seen;
};

} // namespace orvane
