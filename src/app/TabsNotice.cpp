/*
 * Remembers the browser whose tabs are wanted and raises a notice on the island; allow() clears
 * the notice and asks for access to that browser.
 */
#include "app/TabsNotice.h"

#include "platform/BrowserTabs.h"

namespace orvane {

TabsNotice::TabsNotice(OrvaneCore& core, IslandModel& island)
    : m_core(core),
      m_island(island),
      m_wanted(core.kernel->tabs().accessWanted.connect([this](const App& browser) {
          m_browser = browser;
          m_island.apply(IslandState::Raise{IslandState::Notice::browserTabs});
      })) {}

void TabsNotice::allow() {
    m_island.apply(IslandState::Clear{IslandState::Notice::browserTabs});
    if (m_browser) spawn(request(*m_browser), "Asking for the tabs of a browser");
}

Task<> TabsNotice::request(App browser) {
    auto life = m_life.stop();
    auto access = co_await m_core.computer.browserTabs.request(browser);
    // The wait may outlast this object, so nothing of it may be touched before this check.
    throwIfStopped(life);
    auto key = access == BrowserTabs::Access::denied ? L10n::Key::stepFailed : L10n::Key::tabsFromNextStart;
    m_island.show(L10n::text(key, m_island.language()));
}

} // namespace orvane
