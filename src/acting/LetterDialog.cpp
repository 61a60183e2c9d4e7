/*
 * Decides whether the window last looked at is a dialog that belongs to an email, and words the
 * refusal if so. It follows owner links in the desktop's window list to collect titles, then reads
 * the app's windows with those titles and asks ComposeReader whether one of them holds an email.
 */
#include "acting/LetterDialog.h"

#include "platform/Accessibility.h"
#include "platform/Windows.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"

#include <algorithm>

namespace orvane {

// The titles of the windows that own this one, directly or through another dialog.
static std::set<QString> ownersOf(const QString& title, int pid, const Windows& desktop) {
    auto all = desktop.all();
    std::set<QString> titles;
    // Requiring an owner passes over a free-standing window that has the same title.
    auto window = std::ranges::find_if(
        all, [&](const Window& one) { return one.pid == pid && one.title == title && one.owner; });
    // Each turn goes one owner up, so a dialog opened from another dialog still leads to the
    // email. The number of windows bounds the walk, which would not end if two windows named each
    // other as owner.
    for (size_t level = 0; window != all.end() && level < all.size(); ++level) {
        window = std::ranges::find(all, window->owner, &Window::id);
        if (window != all.end()) titles.insert(window->title);
    }
    return titles;
}

Task<std::optional<QString>> LetterDialog::refusal(SnapshotPointer look, ScreenAgentTools::Services services,
                                                   RequestScope scope) {
    auto app = services.screen.targetApp(scope);
    auto owners =
        app ? ownersOf(look->windowTitle, app->pid, services.computer.windows) : std::set<QString>();
    // The set is empty without a target app, without an owned window of this title, or when the
    // owner is not in the list. A file dialog passes even if an email owns it.
    if (owners.empty() || FileDialog::isIn(*look)) co_return std::nullopt;
    auto& port = services.computer.accessibility;
    auto windows = co_await port.windows(app->pid);
    for (const auto& window : windows) {
        auto facts = co_await port.read(window);
        if (!facts || !owners.contains(facts->title)) continue;
        auto tree = co_await port.tree(window, {}, scope.stop);
        if (tree.elements.empty()) continue;
        ScreenSnapshot owner(app->name, app->id, std::move(tree), port);
        auto areas = ComposeReader::areas(owner);
        bool isLetter =
            std::ranges::any_of(areas, [&](const auto& area) { return ComposeReader::isEmail(area, owner); });
        if (!isLetter) continue;
        co_return ScreenSnapshot::quoted(look->windowTitle)
            + " would put something into the email that the person is not shown before it goes. Press "
              "escape, then write into the email's own fields with fill; attach_file adds files.";
    }
    co_return std::nullopt;
}

} // namespace orvane
