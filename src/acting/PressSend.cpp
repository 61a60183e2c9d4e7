#include "acting/PressSend.h"

#include "acting/SendTarget.h"
#include "base/Files.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "platform/Windows.h"
#include "request/SendPress.h"
#include "screen/ScreenChecks.h"
#include "screen/WindowText.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

using Outcome = ToolResult::Outcome;
using ScreenAgentTools::Services;
using SendGuard::Kind;
using Element = ScreenSnapshot::Element;

namespace {

ToolResult notSent(const QString& reason) {
    return ToolResult::with(Outcome::notSent, "NOT SENT: " + reason);
}

class Sending {
public:
    Sending(Services services, ScreenTask::PreparedSend prepared, Kind kind, RequestScope scope)
        : m_services(services),
          m_screen(services.screen),
          m_approved(std::move(prepared)),
          m_kind(kind),
          m_scope(std::move(scope)) {}

    Task<ToolResult> run();

private:
    // Why it must not go out; nothing while the window shows what was approved.
    Task<std::optional<QString>> check();
    Task<bool> press();
    Task<bool> pressInFront();
    Task<bool> pressBorrowed();
    Task<bool> useShortcut();

    Task<std::optional<QString>> sign();
    Task<> confirmNoSubject();
    Task<bool> isGone();
    bool hasWindow() const;
    ToolResult confirmed(const QString& sign);

    // From here on it may have gone out, whatever becomes of this request.
    void notePress(bool pressed) { m_scope->part<SendPress>().pressed = pressed; }
    const Element& control() const { return *m_before->element(m_control); }

    Services m_services;
    ScreenSession& m_screen;
    ScreenTask::PreparedSend m_approved;
    Kind m_kind;
    RequestScope m_scope;

    SnapshotPointer m_before, m_after;
    int m_control = 0;
    OutboundDraft m_draft;
    QString m_trigger;
    bool m_isWithoutSubject = false;
};

Task<std::optional<QString>> Sending::check() {
    try {
        m_before = co_await m_screen.look(m_scope);
    } catch (const ScreenFailure& failure) {
        co_return failure.description;
    }
    const auto* control = ScreenChecks::redrawn(m_approved.control, *m_before);
    // Some apps make another button of it once nothing is written.
    if (!control || control->label() != m_approved.control.label())
        co_return "the send button left the window after the preview.";
    m_control = control->index;
    m_draft = ComposeReader::draft(m_control, *m_before, m_kind, m_scope->part<ScreenTask>());
    if (m_draft.fingerprint() != m_approved.fingerprint || m_draft.site != m_approved.site)
        co_return "the draft changed after the person approved it. Show it again with propose_send.";
    for (const auto& [path, stamp] : m_approved.files) {
        if (Files::stamp(path) == stamp) continue;
        co_return "the attached file \"" + QFileInfo(path).fileName()
            + "\" changed after the person approved it. Remove it from the message, attach it again with "
              "attach_file, then propose_send.";
    }
    co_return std::nullopt;
}

// ---- The press

// The control itself: shortcuts open questions in many mail apps.
Task<bool> Sending::press() {
    static const char* const controls[] = {"its Send button", "its Send button", "its Call button",
                                           "its Submit button"};
    m_trigger = controls[int(m_kind)];
    throwIfStopped(m_scope.stop);
    notePress(true);
    bool pressed = co_await control().node.press(m_scope.stop);
    notePress(pressed);
    co_return pressed;
}

// A click behind other windows goes out and may reach nobody: the app comes forward for it.
Task<bool> Sending::pressInFront() {
    auto app = m_screen.targetApp(m_scope);
    if (!app) co_return false;
    FocusArbitrator::Borrow borrow{.app = *app, .reason = "send approved message"};
    std::function<Task<bool>()> work = [this] { return pressBorrowed(); };
    try {
        co_return co_await m_screen.arbitrator.withTemporaryFocus<bool>(borrow, work, m_scope);
    } catch (const FocusError& error) {
        OrvaneLog::automation.info("[Send] Focus yield blocked shortcut fallback: " + error.description);
        co_return false;
    }
}

Task<bool> Sending::pressBorrowed() {
    // Waiting for the person took its time.
    auto changed = co_await check();
    if (changed) co_return false;
    const auto& frame = control().frame;
    if (!frame || frame->isEmpty()) co_return co_await useShortcut();
    QPointF at(frame->center().x(), frame->top() + std::min(frame->height() / 2, 20.0));
    throwIfStopped(m_scope.stop);
    bool pressed = m_screen.pointer.click(at, m_scope);
    notePress(pressed);
    m_trigger += ", clicked in front";
    // The app must hear of it before another one is in front again.
    if (pressed) co_await m_services.clock.sleep(800ms);
    co_return pressed;
}

// Where the control can be neither pressed nor clicked.
Task<bool> Sending::useShortcut() {
    if (m_kind != Kind::email && m_kind != Kind::message) co_return false;
    const auto* field = SendTarget::messageField(m_control, *m_before);
    if (!field) co_return false;
    co_await field->node.focus(m_scope.stop);
    co_await m_services.clock.sleep(200ms, m_scope.stop);
    bool hasCaret = co_await ScreenChecks::holdsCaret(*field, m_before, m_screen, m_scope);
    if (!hasCaret) co_return false;
    m_trigger = "the send shortcut";
    QKeyCombination shortcut =
        m_kind == Kind::email ? Qt::CTRL | Qt::Key_Return : QKeyCombination(Qt::Key_Return);
    bool pressed = m_screen.pointer.key(shortcut, m_scope);
    notePress(pressed);
    co_return pressed;
}

// ---- What came of it

// A busy app tells of none, though it has one.
bool Sending::hasWindow() const {
    auto app = m_screen.targetApp(m_scope);
    auto windows = m_services.computer.windows.all();
    return app && std::ranges::count(windows, app->pid, &Window::pid) > 0;
}

// The form has left the app: not merely been drawn anew, nor been covered by a question.
Task<bool> Sending::isGone() {
    auto now = co_await control().node.read();
    if (!m_after) co_return !now && !hasWindow();
    const auto* again = ScreenChecks::redrawn(control(), *m_after);
    if (again) {
        auto draft = ComposeReader::draft(again->index, *m_after, m_kind, m_scope->part<ScreenTask>());
        if (draft.body == m_draft.body) co_return false;
    }
    bool isSameWindow = m_after->elements.front().node == m_before->elements.front().node;
    // While a page asks something, a browser tells of nothing else.
    bool asks = isSameWindow && std::ranges::any_of(m_after->elements, [&](const Element& one) {
                    return one.subrole == Subrole::dialog && !m_before->index(one.node);
                });
    if (asks) co_return false;
    co_return !now || (isSameWindow && !again);
}

Task<std::optional<QString>> Sending::sign() {
    // Whoever stops the request now still wants to know whether it went.
    auto scope = m_scope.with({});
    try {
        m_after = co_await m_screen.look(scope);
    } catch (const ScreenFailure&) {
        m_after.reset();
    }
    if (m_after && m_after->elements.empty()) {
        // It is busy, perhaps with sending.
        m_after.reset();
        co_return std::nullopt;
    }
    bool gone = false;
    if (m_kind == Kind::email || m_kind == Kind::post) gone = co_await isGone();
    if (m_after) co_return ComposeReader::confirm(m_draft, gone, *m_before, *m_after);
    // Its window was the last one.
    co_return gone&& m_kind == Kind::email ? std::optional<QString>("the compose window closed")
                                           : std::nullopt;
}

// Mail apps ask again where there is no subject. The person saw in the preview that there is none.
Task<> Sending::confirmNoSubject() {
    static const Phrases answers{"send without subject", "send without a subject", "gửi thư không có tiêu đề",
                                 "gửi không có tiêu đề", "gửi không có chủ đề"};
    bool mayAsk = m_after && m_kind == Kind::email && !m_isWithoutSubject
                  && m_draft.subject.value_or("").trimmed().isEmpty();
    if (!mayAsk) co_return;
    auto answer = std::ranges::find_if(m_after->elements, [&](const Element& one) {
        return one.role == Role::button && answers.contains(Text::joined(Text::words(one.label()), " "))
               && !m_before->index(one.node);
    });
    if (answer == m_after->elements.end()) co_return;
    m_isWithoutSubject = co_await answer->node.press({});
}

ToolResult Sending::confirmed(const QString& sign) {
    m_services.sends.note(m_draft, *m_scope.request, "verified");
    const auto& named = m_scope->context.named;
    if (named.size() == 1 && m_draft.recipients.size() == 1 && m_kind != Kind::post) {
        auto host = m_scope->part<ScreenTask>().host.value_or("");
        m_services.people.learn(named.front(), m_draft.recipients.front(),
                                host.isEmpty() ? m_draft.app : host);
    }
    auto to = " (verified: " + sign + ") to "
              + ScreenSnapshot::clip(Text::joined(m_draft.recipients, ", "), 2000) + ".";
    if (m_kind == Kind::call) return ToolResult::with(Outcome::sent, "CALL STARTED" + to);

    static const Phrases undoWords{"undo", "hoàn tác"};
    if (!m_after) return ToolResult::with(Outcome::sent, "SENT" + to);
    for (const auto& one : m_after->elements) {
        bool isUndo = ElementRoles::actionable.contains(one.role)
                      && undoWords.contains(Text::joined(Text::words(one.label()), " "));
        if (!isUndo) continue;
        m_services.sends.offerUndo([node = one.node] { return node.press({}); }, 8s);
        return ToolResult::with(
            Outcome::sent,
            "SENT" + to
                + " The page shows Undo for a few seconds: if the person says “hoàn tác” / “undo” "
                  "now, Orvane presses it. Tell them.");
    }
    return ToolResult::with(Outcome::sent, "SENT" + to);
}

Task<ToolResult> Sending::run() {
    // First, so that nothing lies between the last look at the draft and the press.
    co_await m_screen.activateTarget(m_scope);
    auto problem = co_await check();
    if (problem) co_return notSent(*problem);
    bool pressed = co_await press();
    if (!pressed) pressed = co_await pressInFront();
    if (!pressed) {
        problem = co_await check();
        co_return notSent(problem.value_or("the send button cannot be pressed."));
    }
    OrvaneLog::automation.info("[Send] Sent by " + m_trigger + ".");

    auto deadline = m_services.clock.steady() + 30s;
    for (int look = 0; look < 12 && m_services.clock.steady() < deadline; ++look) {
        co_await m_services.clock.sleep(500ms);
        auto sign = co_await this->sign();
        if (sign) co_return confirmed(*sign);
        co_await confirmNoSubject();
    }
    m_services.sends.note(m_draft, *m_scope.request, "pressed, not confirmed");
    QString text = "PRESSED SEND, NOT CONFIRMED: Orvane pressed the button but saw no sign it went. Tell the "
                   "person to check.";
    // The app may ask something first.
    if (m_after) text += "\n" + WindowText::render(m_after, m_scope);
    co_return ToolResult::with(Outcome::pressedSend, text);
}

} // namespace

Task<ToolResult> pressSend(Services services, JsonObject arguments, RequestScope scope) {
    auto fingerprint = arguments["fingerprint"].stringValue();
    auto kind = SendGuard::kind(arguments.text("kind"));
    auto& prepared = scope->part<ScreenTask>().prepared;
    if (!fingerprint || !kind || !prepared || prepared->fingerprint != *fingerprint)
        co_return notSent("this send was not prepared by Orvane.");
    // One approval presses once.
    Sending sending(services, *std::exchange(prepared, std::nullopt), *kind, scope);
    co_return co_await sending.run();
}

} // namespace orvane
