// The tools on a real desktop, called as the agent loop calls them: a text editor is opened, seen, photographed
// and closed.
#include "desktop/RealDesktop.h"
#include "platform/MemorySecrets.h"
#include "platform/Windows.h"
#include "platform/linux/LinuxPlatform.h"
#include "safety/ApprovalQueue.h"
#include "screen/FocusMemory.h"
#include "support/Await.h"
#include "system/MacControlTools.h"
#include "system/SystemTools.h"
#include "tools/ToolRegistry.h"

#include <QImage>

#include <gtest/gtest.h>

namespace orvane {

// Joins the real parts that a request passes through: the registry with its tools, the approvals,
// and the Linux platform on a desktop of its own. The order of the members matters, as each is
// built from those above it: the desktop comes first, because the folders and the paths lie in its
// home.
class DesktopToolsTest : public testing::Test {
protected:
    DesktopToolsTest() {
        registry.registerMissing(SystemTools::all({.computer = computer,
                                                   .clock = clock,
                                                   .paths = paths,
                                                   .folders = folders,
                                                   .gate = NetworkGate::open(),
                                                   .focus = focus}));
        registry.registerMissing(MacControlTools::all(computer, clock, folders));
    }

    // Takes one call through all its steps: check, prepare, approve, invoke. A refusal while
    // preparing ends it and is the answer.
    QString use(const QString& name, JsonObject arguments = {}) {
        auto tool = registry.validate({name, arguments});
        if (tool->prepare) {
            auto prepared = await(tool->prepare(arguments, scope));
            if (prepared.refusal) return *prepared.refusal;
            // The prepared arguments replace the first ones before approval, so the grant is for
            // what is really carried out.
            arguments = prepared.arguments;
        }
        auto decision = await(approvals.request({name, arguments}, tool->tier));
        // If the approval gives no grant, std::get throws and the test fails.
        return await(registry.invoke(std::get<ExecutionGrant>(decision), scope)).output;
    }

    // Whether the tool comes to answer so. A machine with much to do is slow to open and to close windows.
    bool comes(const QString& name, const JsonObject& arguments, const QString& answer) {
        // Calls the tool again and again until the answer contains the text, so it suits only
        // tools that may safely run more than once.
        return runUntil([&] { return use(name, arguments).contains(answer); });
    }

    RealDesktop desktop;
    SystemClock clock;
    MemorySecrets secrets;
    LinuxPlatform platform{clock, secrets};
    Platform computer = platform.ports();
    PersonFolders folders = PersonFolders::below(desktop.home());
    PathPolicy paths{{}, desktop.home()};
    FocusMemory focus{computer.apps};
    ToolRegistry registry{clock};
    ApprovalQueue approvals{clock, nullptr, {.autoApproveUpTo = SecurityTier::dangerous}};
    RequestScope scope = RequestScope::background(clock);
};

TEST_F(DesktopToolsTest, OpensSeesAndClosesATextEditor) {
    EXPECT_EQ(use("open_app", {{"name", "mousepad"}}), "Opened Mousepad");
    EXPECT_TRUE(comes("list_open_windows", {}, "Mousepad (\"Untitled 1 - Mousepad\")"));

    // Read only after the window was listed, since front() needs at least one window.
    auto page = computer.windows.all().front().bounds.center().toPoint();
    auto showsTheEditor = [&] {
        // Takes a new picture on each round and cuts its path out of the answer, from between the
        // two fixed texts.
        auto path = use("take_screenshot").section("Saved the screenshot to ", 1).section(" (tell", 0, 0);
        QImage picture(path);
        return picture.size() == QSize(1280, 800) && picture.pixelColor(page) == QColor(Qt::white);
    };
    EXPECT_TRUE(runUntil(showsTheEditor)) << "an empty page";

    // The first call may answer that it closed the app. A later one then finds nothing running,
    // which is the answer waited for.
    EXPECT_TRUE(comes("close_app", {{"name", "Mousepad"}}, "No matching app is running."));

    use("open_app", {{"name", "Mousepad"}});
    ASSERT_TRUE(comes("get_active_app", {}, "Mousepad"));
    // The keys go to whichever window is active, so the editor must be that one first. The star in
    // the title then shows that it holds unsaved text.
    desktop.run("xdotool", {"type", "not saved yet"});
    ASSERT_TRUE(comes("list_open_windows", {}, "*Untitled 1"));
    EXPECT_EQ(use("close_app", {{"name", "Mousepad"}}),
              "Could not close Mousepad (it may have an unsaved prompt open).");
    EXPECT_TRUE(use("list_open_windows").contains("Mousepad"));
}

} // namespace orvane
