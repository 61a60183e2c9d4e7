/*
 * Calls the tools that report on the computer, and the one that runs commands, as they are offered
 * from a single set of services. Tests change desktop or services and compare the answer. The list
 * of tools depends on the services too: the shell is there only once a policy is given.
 */
#include "system/SystemTools.h"

#include "ToolBench.h"

namespace orvane {

class SystemToolsTest : public ToolBench {
protected:
    // The list is built anew for each call, so a change to services takes effect at once. This
    // overload hides the inherited one, which is why that is called by its full name. An unknown
    // tool gives a text that fails the comparison.
    QString call(const char* name) {
        for (const auto& tool : SystemTools::all(services)) {
            if (tool.name == name) return ToolBench::call(tool);
        }
        return "no such tool";
    }

    // Declared before services, which is built from it and from paths.
    FocusMemory focus{desktop.apps};
    PathPolicy paths{{}};
    SystemServices services{.computer = computer,
                            .clock = desktop.clock,
                            .paths = paths,
                            .gate = NetworkGate::open(),
                            .focus = focus};
};

TEST_F(SystemToolsTest, OffersTheShellOnlyUnderAPolicy) {
    auto offersShell = [&] {
        auto tools = SystemTools::all(services);
        return std::any_of(tools.begin(), tools.end(),
                           [](const Tool& tool) { return tool.name == "run_shell"; });
    };
    EXPECT_FALSE(offersShell());
    // The function itself is stored, not a policy that it returned.
    services.shellPolicy = ShellPolicy::standard;
    EXPECT_TRUE(offersShell());
}

TEST_F(SystemToolsTest, NobodyIsAskedToApproveACommandThatIsRefused) {
    services.shellPolicy = ShellPolicy::standard;
    auto shell = SystemTools::runShell(services);
    // Each line fails for another reason: nothing to run, a pipe, a command not on the list, an
    // option that writes, a closed path.
    for (const char* command : {"", "ls | head", "rm notes.txt", "sort -o a b", "cat /etc/passwd"}) {
        auto answer = ToolBench::call(shell, {{"command", command}});
        EXPECT_TRUE(answer.startsWith("Refused: ")) << command;
    }
    // The counterpart: preparing a permitted command gives no refusal, so it can go on to
    // approval.
    EXPECT_FALSE(await(shell.prepare({{"command", "ls -l"}}, scope)).refusal);
}

TEST_F(SystemToolsTest, TellsTheStateOfTheComputer) {
    EXPECT_TRUE(call("get_time").contains("2026"));
    EXPECT_EQ(call("read_clipboard"), "The clipboard is empty.");
    desktop.clipboard.contents = "copied";
    EXPECT_EQ(call("read_clipboard"), "copied");

    EXPECT_EQ(call("get_battery"), "This computer has no battery.");
    // 50 of 80 is 62.5%, and the fraction is dropped.
    desktop.power.source = Battery{.charge = 50, .full = 80};
    EXPECT_EQ(call("get_battery"), "62%, on battery");
    // A full charge of zero must give 0% and not a division by zero.
    desktop.power.source = Battery{.charge = 50, .full = 0, .charging = true};
    EXPECT_EQ(call("get_battery"), "0%, charging");

    // This is 31 halves of a gigabyte, so 15.5 is rounded up to 16. The uptime goes the other way:
    // a second short of two hours counts as one.
    desktop.memory.physical = 31LL << 29;
    desktop.system.up = 2h - 1s;
    EXPECT_EQ(call("get_system_stats"),
              "Memory: 16 GB\nThermal state: nominal\nUptime: 1 hours\nFree disk: 100 GB");
    desktop.system.thermal = SystemInfo::ThermalState::unknown;
    // When the free space is unknown its line is left out, whereas an unknown thermal state is
    // still named.
    desktop.system.free = {};
    EXPECT_EQ(call("get_system_stats"), "Memory: 16 GB\nThermal state: unknown\nUptime: 1 hours");
}

static Task<std::vector<QString>> tabs(RequestScope) {
    std::vector<QString> lines{"Safari tabs:", "- [ACTIVE] w1#1 example.com"};
    co_return lines;
}

TEST_F(SystemToolsTest, ListsWhatIsOpen) {
    EXPECT_EQ(call("get_active_app"), "Nothing appears to be frontmost.");
    EXPECT_EQ(call("list_open_windows"), "No open windows or tabs could be inspected.");
    // One character over the limit: the title is cut to 40 and gets an ellipsis.
    desktop.apps.open({.name = "Notes", .firstWindow = QString("x").repeated(41)});
    auto& mail = desktop.apps.open({.name = "Mail", .firstWindow = "Inbox"});
    // An app of this kind must not appear among the open apps.
    desktop.apps.open({.name = "Panel", .kind = App::Kind::desktop});
    desktop.apps.bringToFront(&mail);
    // Nothing is in front now, yet the answer is still Mail, the last app that was.
    desktop.apps.bringToFront(nullptr);
    EXPECT_EQ(call("get_active_app"), "Mail") << "the chat has the keyboard";
    services.browserTabs = tabs;
    EXPECT_EQ(call("list_open_windows"),
              "Active: Mail — \"Inbox\"\nOpen apps: Notes (\"" + QString("x").repeated(40)
                  + "…\"), Mail (\"Inbox\")\nSafari tabs:\n- [ACTIVE] w1#1 example.com");
}

} // namespace orvane
