// Shows a page in a browser whose tabs Orvane cannot see: through the desktop, and without disturbing what the person
// does in that browser. Main thread.
#pragma once

#include "screen/ScreenTask.h"
#include "tools/ToolCall.h"
#include "web/TabDesk.h"

namespace orvane {

class UnseenBrowser {
public:
    UnseenBrowser(Platform computer, Clock& clock, TabDesk::Screen screen)
        : m_computer(computer), m_clock(clock), m_screen(std::move(screen)) {}

    // `written`: the address as the model wrote it.
    Task<ToolResult> open(QUrl url, QString written, InstalledApp browser, RequestScope scope);

private:
    Task<bool> isOpened(QUrl url, InstalledApp browser, RequestScope scope);
    Task<> openBeside(QUrl url, InstalledApp browser, App running, RequestScope scope);
    Task<std::optional<ScreenTask::OwnWindow>> newWindow(App browser, std::vector<ElementHandle> before,
                                                         QString title);
    enum class State { showsWindow, isStarting, hasEnded };
    Task<State> workIn(InstalledApp browser, RequestScope scope);

    Platform m_computer;
    Clock& m_clock;
    TabDesk::Screen m_screen;
};

} // namespace orvane
