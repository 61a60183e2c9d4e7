/*
 * Matches the request against lists of Vietnamese and English phrases, and ranks open tabs so that
 * the smallest rank wins. resolvedIntent() settles how a page is to open; selectExisting() then
 * looks for a tab that can show it, and preferredWindow() finds a place if a new one is needed.
 * TabEnding::of() judges the request at its end, and isLookupRequest() asks it too, so that a page
 * counts as looked up only if its tab would be closed. Where several phrases match, the order of
 * the tests decides.
 */
#include "web/TabChoice.h"

#include "base/Phrases.h"

#include <algorithm>
#include <set>
#include <tuple>

namespace orvane {

namespace {

const Phrases newWindowPhrases{"cửa sổ mới", "cửa sổ riêng", "new window", "separate window",
                               "another window"};
const Phrases newTabPhrases{"tab mới", "một tab mới", "thẻ tab mới", "new tab", "another tab", "tab khác"};

// Requests to do something, not to look something up.
const Phrases actions{"gửi",     "send", "viết", "write", "soạn", "nhắn", "message", "email", "mail", "reply",
                      "trả lời", "điền", "fill", "đặt",   "book", "mua",  "buy",     "gọi",   "call"};
const Phrases searches{"search", "tìm", "tra"};
const Phrases entertainment{"play", "phát", "nghe", "listen", "watch", "xem phim", "xem video", "bật nhạc"};
// Some words stand in `searches` as well: "search" makes a request a question here, and there it
// keeps the request from counting as a wish to see a page.
const Phrases questions{
    "bao nhiêu", "là gì",    "khi nào",       "ở đâu",        "thế nào", "ra sao",   "giá",     "tỷ giá",
    "thời tiết", "tin tức",  "kết quả",       "lịch thi đấu", "tìm",     "tra",      "tra cứu", "kiểm tra",
    "xem giá",   "how much", "how many",      "what is",      "whats",   "who is",   "when is", "where is",
    "price",     "weather",  "exchange rate", "search",       "look up", "find out", "latest"};

const Phrases toWatch{"watch", "xem video", "mở video", "xem phim"};
const Phrases toHear{"play", "listen", "phát", "mở nhạc", "nghe", "bật nhạc", "bật bài", "mở bài"};
const Phrases toSee{"open", "show", "go to", "mở", "vào trang", "cho xem", "hiển thị", "mở trang"};

QString withoutSlashes(QString address) {
    while (address.startsWith('/')) address.remove(0, 1);
    while (address.endsWith('/')) address.chop(1);
    return address;
}

QString withoutWww(const QString& host) { return host.startsWith("www.") ? host.mid(4) : host; }

// Windows whose visible tab the person is busy with.
std::set<qint64> busyWindows(const std::vector<BrowserTab>& tabs) {
    std::set<qint64> busy;
    for (const auto& tab : tabs) {
        if (tab.isCurrent && TabChoice::isBusyInteractiveTab(tab)) busy.insert(tab.window);
    }
    return busy;
}

// The first of those that fit with the smallest rank.
template <class Fits, class Rank>
std::optional<BrowserTab> best(const std::vector<BrowserTab>& tabs, Fits fits, Rank rank) {
    const BrowserTab* found = nullptr;
    for (const auto& tab : tabs) {
        if (fits(tab) && (!found || rank(tab) < rank(*found))) found = &tab;
    }
    return found ? std::optional(*found) : std::nullopt;
}

} // namespace

TabEnding TabEnding::of(const QString& request, const Done& done) {
    // The order of the tests matters. Watching comes before music, as a film must be seen but a
    // song only heard. A sent message settles the matter before drafts and opened pages are
    // considered, and the default verdict closes its tabs.
    if (toWatch.isIn(request)) return {Verdict::bringForward, "something to watch"};
    if (done.playsMusic || toHear.isIn(request)) return {Verdict::keep, "something is playing"};
    if (done.sent) return {};
    if (done.sendNotMade) return {Verdict::keep, "the draft was not sent"};
    if (done.leavesText) return {Verdict::bringForward, "the text was what was asked for"};
    // "Fill in the form" asks for more than to see it.
    bool wasWanted = done.onlyOpened && !actions.isWrittenIn(request);
    if (wasWanted || TabChoice::asksToSee(request))
        return {Verdict::bringForward, "the page was what was asked for"};
    return {};
}

// "Diễn đàn" (a forum) is not "điền" (to fill in).
bool TabChoice::asksToSee(const QString& request) {
    return toSee.isIn(request) && !searches.isWrittenIn(request) && !actions.isWrittenIn(request);
}

bool TabChoice::asksToOpen(const QString& request) { return toSee.isIn(request); }

bool TabChoice::isLookupRequest(const QString& request) {
    if (actions.isWrittenIn(request) || entertainment.isIn(request)) return false;
    if (!request.contains('?') && !questions.isIn(request)) return false;
    // With nothing done yet, only the words decide. "What is the weather" ends in close and is a
    // lookup; "show me the weather" also holds a question phrase, but ends in bringForward and is
    // not.
    return TabEnding::of(request, {}).verdict == TabEnding::Verdict::close;
}

OpenIntent TabChoice::resolvedIntent(const QString& request, bool modelNewTab, bool modelNewWindow) {
    // A blank request leaves the choice to the model's flags. Without them it falls through to
    // reuse, since it holds no question.
    bool saysNothing = request.trimmed().isEmpty();
    if (newWindowPhrases.isIn(request) || (saysNothing && modelNewWindow)) return OpenIntent::newWindow;
    if (newTabPhrases.isIn(request) || (saysNothing && modelNewTab)) return OpenIntent::newTab;
    return isLookupRequest(request) ? OpenIntent::lookup : OpenIntent::reuse;
}

std::optional<BrowserTab> TabChoice::selectExisting(const QUrl& url, const std::vector<BrowserTab>& tabs,
                                                    OpenIntent intent) {
    if (intent == OpenIntent::newWindow || intent == OpenIntent::newTab || url.host().isEmpty()) return {};
    auto busy = busyWindows(tabs);
    auto isBusy = [&](const BrowserTab& tab) { return busy.contains(tab.window); };

    // Slashes at the ends are dropped on both sides of the comparison, so that an address with a
    // final slash and one without count as the same page.
    auto address = withoutSlashes(url.toString(QUrl::FullyEncoded));
    auto same = best(
        tabs, [&](const BrowserTab& tab) { return withoutSlashes(tab.url) == address; },
        [&](const BrowserTab& tab) {
            // false sorts before true: a visible tab beats a hidden one, then a tab in a free
            // window beats one in a busy window, and only then do window and position count.
            return std::tuple(!tab.isCurrent, isBusy(tab), tab.windowOrder, tab.index);
        });
    // To look something up, only the very page will do; another page of the site may not hold the
    // answer.
    if (same || intent == OpenIntent::lookup) return same;

    bool isFrontPage = (url.path().isEmpty() || url.path() == "/") && url.query().isEmpty();
    if (!isFrontPage) return {};
    auto site = withoutWww(url.host().toLower());
    // The visible ones first; a busy page is hidden only as a last resort.
    auto group = [&](const BrowserTab& tab) {
        // 0 is the visible tab of the front window, 1 a visible tab elsewhere, 2 a hidden tab in a
        // free window, 3 one behind a busy page. A hidden tab in a free third window therefore
        // beats one in a busy front window.
        if (tab.isCurrent) return tab.windowOrder == 1 ? 0 : 1;
        return isBusy(tab) ? 3 : 2;
    };
    return best(
        tabs, [&](const BrowserTab& tab) { return withoutWww(tab.host()) == site; },
        [&](const BrowserTab& tab) { return std::tuple(group(tab), tab.windowOrder, tab.index); });
}

std::optional<qint64> TabChoice::preferredWindow(const std::vector<BrowserTab>& tabs, bool avoidFrontWindow) {
    auto busy = busyWindows(tabs);
    auto isFree = [&](const BrowserTab& tab) { return !busy.contains(tab.window); };
    auto isBehind = [&](const BrowserTab& tab) { return isFree(tab) && tab.windowOrder > 1; };
    auto order = [](const BrowserTab& tab) { return tab.windowOrder; };
    // Each try asks for less than the one before: a free window behind the front one, a free
    // window, any window. So the front window can come back even with avoidFrontWindow, and the
    // caller must check for it. Nothing comes back only if there are no tabs.
    auto found = avoidFrontWindow ? best(tabs, isBehind, order) : std::nullopt;
    if (!found) found = best(tabs, isFree, order);
    if (!found)
        found = best(
            tabs, [](const BrowserTab&) { return true; }, order);
    return found ? std::optional(found->window) : std::nullopt;
}

bool TabChoice::isBusyInteractiveTab(const BrowserTab& tab) {
    static const Phrases busy{"meet",    "call",     "huddle",     "compose",  "checkout",
                              "payment", "editor",   "draft",      "studio",   "live",
                              "edit",    "cuộc gọi", "thanh toán", "soạn thư", "phòng họp"};
    // Address and title are tested as one text, so a phrase in either is enough.
    return busy.isIn(tab.url + " " + tab.title);
}

} // namespace orvane
