/*
 * Turns a tool call that waits for approval into a visible preview, and carries the person's
 * answer to the approval router under the request's id. An event from the kernel leads to
 * present(), which fills the model, raises the panel and adds a question to the island. Answers
 * come from the model's callbacks or from a thumbs-up. The queue of pending approvals decides the
 * end: once the shown request has left it, close() takes the preview down. The coroutines hold the
 * model through a QPointer and check it after each wait, because it may be gone by then.
 */
#include "app/SendPreviewWindow.h"

#include "foundation/OrvaneLog.h"
#include "platform/Apps.h"
#include "platform/Fingerprint.h"
#include "platform/ScreenPictures.h"
#include "platform/Windows.h"
#include "ui/window/AccessibilityAnnouncer.h"

#include <QPointer>
#include <QSettings>

namespace orvane {

// The icon of the running app with this name; null when the desktop has none.
static QIcon iconOf(const Apps& apps, const QString& name) {
    auto running = apps.running();
    auto app = std::ranges::find(running, name, &App::name);
    // An app that reports no name would match an empty one, so an empty name finds nothing.
    if (name.isEmpty() || app == running.end()) return {};
    auto installed = apps.installed();
    auto entry = std::ranges::find(installed, app->id, &InstalledApp::id);
    if (entry == installed.end()) return {};
    auto icon = QSettings(entry->file, QSettings::IniFormat).value("Desktop Entry/Icon").toString();
    // A desktop entry gives either an absolute path, which is loaded as a file, or a bare name
    // such as "mail", which the icon theme resolves.
    return icon.startsWith('/') ? QIcon(icon) : QIcon::fromTheme(icon);
}

// Shows the place on the screen that the preview is about, even behind other windows. A late picture is dropped.
static Task<> addPicture(Platform computer, QPointer<SendPreviewModel> model, QRectF area) {
    // A copy, to compare with after the wait: the model may show another preview by then.
    auto preview = *model->preview();
    auto windows = computer.windows.all();
    auto fits = [&](const Window& window) {
        // Titles need not be unique, so the window must also hold the centre of the area. The
        // centre is enough: an area that reaches a little past the window's edge still fits.
        return window.title == preview.window && window.bounds.contains(area.center());
    };
    auto window = std::ranges::find_if(windows, fits);
    if (window == windows.end()) co_return;
    // The largest size within 1112 by 600 that keeps the shape: an area of 400 by 300 becomes 800
    // by 600, one of 2224 by 600 becomes 1112 by 300.
    auto pixels = area.size().scaled(1112, 600, Qt::KeepAspectRatio).toSize();
    auto png = co_await computer.screenPictures.window(window->id, area, pixels);
    if (model && model->preview() == preview) model->setPicture(QImage::fromData(png));
}

static Task<> lookForReader(Fingerprint& fingerprint, QPointer<SendPreviewModel> model) {
    bool isReady = co_await fingerprint.isReady();
    if (model) model->setKnowsFinger(isReady);
}

SendPreviewWindow::SendPreviewWindow(OrvaneCore& core, QQmlEngine& engine, IslandModel& island)
    : m_core(core), m_engine(engine), m_island(island), m_model(core.clock) {
    auto& router = core.kernel->approvalRouter();
    m_model.onRead = [&router](const QUuid& id) { router.noteRead(id); };
    m_model.onSendButton = [&router](const QUuid& id) { router.approvePreviewButton(id); };
    // Holding confirms only while the panel is in front of the person; otherwise the hold is
    // dropped and the request keeps waiting.
    m_model.onHoldConfirm = [this, &router](const QUuid& id) {
        if (isInFrontOfPerson()) router.approvePreviewHold(id);
    };
    m_model.onCancel = [&router](const QUuid& id) { router.denyPreview(id); };
    auto& fingerprint = core.computer.fingerprint;
    m_model.onRecognise = [this, &fingerprint](std::stop_token stop) {
        // Read at each use, so that a changed language applies to the next announcement.
        auto language = m_core.kernel->languageMode().language();
        AccessibilityAnnouncer::announce(L10n::text(L10n::Key::previewTouchReader, language),
                                         AccessibilityAnnouncer::Priority::high);
        return fingerprint.recognise(stop);
    };
    // Asks before the first preview, because a button that appears late would move the others.
    spawn(lookForReader(fingerprint, &m_model), "Looking for a fingerprint reader");

    m_events = core.kernel->events.connect([this](const AgentEvent::Event& event, const TaskOrigin&) {
        auto* waiting = std::get_if<AgentEvent::AwaitingApproval>(&event);
        if (!waiting) return;
        const auto& tool = natureOf(waiting->tool);
        if (tool.sends || tool.hasPreview) present(*waiting);
    });
    // Closes the preview however its approval was decided.
    m_approvals = core.kernel->approvals().observe([this](const std::vector<ApprovalQueue::Pending>& all) {
        const auto& shown = m_model.preview();
        // Other approvals come and go in the same queue; only the absence of the shown request
        // closes the window.
        if (shown && !std::ranges::count(all, shown->requestID, &ApprovalQueue::Pending::id)) close();
    });
}

void SendPreviewWindow::present(const AgentEvent::AwaitingApproval& waiting) {
    auto& approvals = m_core.kernel->approvals();
    // A policy may have approved it already.
    if (!std::ranges::count(approvals.pending(), waiting.approval, &ApprovalQueue::Pending::id)) return;
    auto preview = SendPreviewModel::preview(waiting, attachedFiles ? attachedFiles()
                                                                    : SendPreviewModel::AttachedFiles());
    // A request that can't be shown is refused at once, so that it neither waits unseen nor goes
    // through unseen.
    if (!preview) {
        OrvaneLog::app.warning("[Preview] Could not show the send preview (request "
                               + waiting.approval.toString(QUuid::WithoutBraces) + "); declining it.");
        return approvals.refuse(waiting.approval, "The preview could not be shown to the person.");
    }
    auto language = m_core.kernel->languageMode().language();
    // Asked before the preview is shown, because the router, the model and the spoken words all
    // depend on the answer. Without the callback it is false.
    bool camera = onNeedsCamera && onNeedsCamera(true);
    m_core.kernel->approvalRouter().setCameraUsable(camera);
    m_model.show(*preview, {.language = language,
                            .cameraUsable = camera,
                            .deliberation = waiting.readyIn,
                            .appIcon = iconOf(m_core.computer.apps, preview->app)});

    // Asked again for each preview, since the answer from the start may no longer hold.
    spawn(lookForReader(m_core.computer.fingerprint, &m_model), "Looking for a fingerprint reader");

    // Built for the first preview and then kept: close() only hides it, and later previews reach
    // it through the same model.
    if (!m_panel) {
        m_panel =
            KeyablePanel::floatingModal(m_engine, m_core.computer.displays,
                                        {"send/SendPreviewView", {{"model", QVariant::fromValue(&m_model)}}});
        m_panel->setTitle("Orvane");
        // Closing the panel counts as a refusal, not as putting the question off.
        m_panel->onClose = [this] { m_model.cancel(); };
    }
    // A preview that follows while the panel is still visible changes in place, without a second
    // entrance.
    m_panel->present(m_panel->isVisible() ? KeyablePanel::Entrance::none : KeyablePanel::Entrance::rise);
    m_question = m_island.addQuestion(L10n::Key::checkThePreview, [this] { m_panel->bringToFront(); });
    auto words = SendPreviewModel::spoken(*preview, language, camera);
    AccessibilityAnnouncer::announce(words, AccessibilityAnnouncer::Priority::high);
    if (onSpeak) onSpeak(words);
    if (preview->area)
        spawn(addPicture(m_core.computer, &m_model, *preview->area), "Taking a picture for the preview");
}

void SendPreviewWindow::close() {
    m_question.end();
    m_model.clear();
    m_panel->hide();
    if (onNeedsCamera) onNeedsCamera(false);
}

// Runs the function only if the screen turns out to be unlocked and the model still exists. The
// function may use the window that owns the model, so the check must come first.
static Task<> whileUnlocked(Windows& windows, QPointer<SendPreviewModel> model, std::function<void()> act) {
    bool isLocked = co_await windows.screenLocked();
    if (model && !isLocked) act();
}

// In front of a locked screen, anybody could hold up a thumb.
void SendPreviewWindow::thumbsUp() {
    // A test approves nothing, so it needs no look at the lock.
    if (onThumbTested) return answerThumb();
    // The question may change while the lock is being checked.
    auto& approvals = m_core.kernel->approvals();
    // Keeps a copy of the queue as it was at the thumbs-up. If A was waiting then and A and B wait
    // after the check, the thumb answers neither.
    std::function<void()> answer = [this, &approvals, meant = approvals.pending()] {
        if (approvals.pending() == meant) answerThumb();
    };
    spawn(whileUnlocked(m_core.computer.windows, &m_model, answer), "Answering a thumb");
}

void SendPreviewWindow::answerThumb() {
    using Outcome = ApprovalRouter::ThumbsUpOutcome;
    const auto& shown = m_model.preview();
    // The router chooses what the thumb meant from the state at this moment; the switch below only
    // reports the result, answers the island's question or passes the thumb to the test.
    auto outcome = m_core.kernel->approvalRouter().routeThumbsUp(
        {.testingThumbsInSetup = bool(onThumbTested),
         .previewRequest = shown ? std::optional(shown->requestID) : std::nullopt,
         .previewVisibleToPerson = isInFrontOfPerson(),
         .isShowingQuestion = m_island.state().phaseAs<IslandState::Question>() != nullptr});
    auto tell = [this](L10n::Key key) {
        m_island.show(L10n::text(key, m_core.kernel->languageMode().language()));
    };
    switch (outcome) {
    case Outcome::approvedSend:
    case Outcome::approvedOrdinary:
        return tell(L10n::Key::approved);
    case Outcome::tooSoonForSend:
    case Outcome::tooSoonForOrdinary:
        return tell(L10n::Key::tooSoonThumbsAgain);
    case Outcome::answeredQuestion:
        return m_island.answerYes();
    case Outcome::ignoredPreviewNotVisible:
        return OrvaneLog::app.info("[Preview] Thumbs-up ignored: the preview is not on the person's screen.");
    case Outcome::capturedBySetupTest: {
        // A copy, because the call may end the test.
        auto tellTest = onThumbTested;
        return tellTest();
    }
    case Outcome::noOp:
        return;
    }
}

} // namespace orvane
