#include "acting/PressSend.h"

#include "acting/SendTarget.h"
#include "base/Files.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "platform/Windows.h"
#include "request/SendPress.h"
#include "screen/ScreenChecks.h"
#include "screen/SendSigns.h"
#include "screen/WindowText.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

using ScreenAgentTools::Services;
using Kind = SendKind;
using Element = ScreenSnapshot::Element;
using Outcome = ToolResult::Outcome;
using SendSigns::Says;
using SendSigns::Sign;

namespace {

ToolResult notSent(const QString& reason) {
    return ToolResult::with(Outcome::notSent, "NOT SENT: " + reason);
}

QString quoted(const QString& text) { return "“" + text + "”"; }

class Sending {
public:
    Sending(Services services, Letter::Prepared prepared, Kind kind, RequestScope scope)
        : m_services(services),
          m_screen(services.screen),
          m_approved(std::move(prepared)),
          m_kind(kind),
          m_scope(std::move(scope)) {}

    Task<ToolResult> run();

private:
    // Returns why the draft must not go out; nothing while the window shows what was approved.
    Task<std::optional<QString>> check();
    Task<bool> press();
    Task<bool> pressInFront();
    Task<bool> pressBorrowed();
    Task<bool> useShortcut();

    Task<std::optional<Sign>> sign();
    Task<std::optional<Sign>> lastingSign();
    Task<bool> lookAround(RequestScope scope);
    Task<> answerQuestion();
    Task<bool> isGone();
    bool hasWindow() const;
    bool isUnderWay() const;
    ToolResult confirmed(const QString& sign);
    ToolResult waits(const QString& words);
    ToolResult failed(const QString& words);
    ToolResult uncertain(const std::optional<Sign>& sign);

    // From here on the message may be out, whatever becomes of this request.
    void notePress(bool pressed) { m_scope->part<SendPress>().pressed = pressed; }
    const Element& control() const { return *m_before->element(m_control); }

    Services m_services;
    ScreenSession& m_screen;
    Letter::Prepared m_approved;
    Kind m_kind;
    RequestScope m_scope;

    // The sending window before and after the press, and the windows that opened since.
    SnapshotPointer m_before, m_after;
    std::vector<SnapshotPointer> m_questions;
    std::vector<ElementHandle> m_known;
    int m_control = 0;
    OutboundDraft m_draft;
    QString m_trigger;
    std::set<QString> m_answered;
};

Task<std::optional<QString>> Sending::check() {
    try {
        m_before = co_await m_screen.look(m_scope);
    } catch (const ScreenFailure& failure) {
        co_return failure.description;
    }
    const auto* control = ScreenChecks::redrawn(m_approved.control, *m_before);
    // Some apps turn Send into another button once the message is empty.
    if (!control || control->label() != m_approved.control.label())
        co_return "the send button left the window after the preview.";
    m_control = control->index;
    m_draft = ComposeReader::draft(m_control, *m_before, m_kind, m_scope->part<ScreenTask>());
    m_known = co_await m_screen.windows(m_scope);
    if (m_draft.fingerprint() != m_approved.fingerprint || m_draft.site != m_approved.site
        || !m_draft.unread.empty())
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

// Presses the control itself, because shortcuts open questions in many mail apps.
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

// A click on a window in the background may have no effect, so the app comes forward.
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
    // The draft may have changed while this waited for the person.
    auto changed = co_await check();
    if (changed) co_return false;
    const auto& frame = control().frame;
    if (!frame || frame->isEmpty()) co_return co_await useShortcut();
    QPointF at(frame->center().x(), frame->top() + std::min(frame->height() / 2, 20.0));
    throwIfStopped(m_scope.stop);
    bool pressed = m_screen.pointer.click(at, m_scope);
    notePress(pressed);
    m_trigger += ", clicked in front";
    // The app must get the click before another one is in front again.
    if (pressed) co_await m_services.clock.sleep(800ms);
    co_return pressed;
}

// For a control that can be neither pressed nor clicked.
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

// Asks the window manager, because a busy app reports no windows.
bool Sending::hasWindow() const {
    auto app = m_screen.targetApp(m_scope);
    auto windows = m_services.computer.windows.all();
    return app && std::ranges::count(windows, app->pid, &Window::pid) > 0;
}

// The form has closed: it was neither just redrawn nor covered by a question.
Task<bool> Sending::isGone() {
    auto now = co_await control().node.read();
    if (!m_after) co_return !now && !hasWindow();
    const auto* again = ScreenChecks::redrawn(control(), *m_after);
    if (again) {
        auto draft = ComposeReader::draft(again->index, *m_after, m_kind, m_scope->part<ScreenTask>());
        if (draft.body == m_draft.body) co_return false;
    }
    bool isSameWindow = m_after->elements.front().node == m_before->elements.front().node;
    // While a page asks something, a browser reports nothing else.
    bool asks = isSameWindow && std::ranges::any_of(m_after->elements, [&](const Element& one) {
                    return one.subrole == Subrole::dialog && !m_before->index(one.node);
                });
    if (asks) co_return false;
    co_return !now || (isSameWindow && !again);
}

// Reads the sending window, and those that opened since. The app's older windows, such as its list of letters, say nothing
// about this send. False once the sending window has closed.
Task<bool> Sending::lookAround(RequestScope scope) {
    auto windows = co_await m_screen.windows(scope);
    const auto& sender = m_before->elements.front().node.handle();
    m_questions.clear();
    for (size_t i = 0; i < windows.size(); ++i) {
        if (std::ranges::count(m_known, windows[i])) continue;
        auto question = co_await m_screen.read(windows[i], scope);
        if (question) m_questions.push_back(question);
    }
    m_after.reset();
    if (std::ranges::count(windows, sender)) {
        m_after = co_await m_screen.read(sender, scope);
        co_return true;
    }
    // A busy app reports no windows, though it has one.
    auto control = co_await this->control().node.read();
    co_return control || (windows.empty() && hasWindow());
}

Task<std::optional<Sign>> Sending::sign() {
    // A person who stops the request still wants to know whether the message went.
    auto scope = m_scope.with({});
    bool isOpen = co_await lookAround(scope);
    for (const auto& question : m_questions) {
        if (auto trouble = SendSigns::trouble(*question)) co_return trouble;
    }
    if (!isOpen) {
        co_return m_kind == Kind::email ? std::optional(Sign{Says::sent, "the compose window closed"})
                                        : std::nullopt;
    }
    if (!m_after || !m_questions.empty()) co_return std::nullopt;
    bool gone = false;
    if (m_kind == Kind::email || m_kind == Kind::post) gone = co_await isGone();
    co_return SendSigns::read(m_draft, gone, *m_before, *m_after);
}

// "Not delivered" may appear a moment after the message does.
Task<std::optional<Sign>> Sending::lastingSign() {
    auto first = co_await sign();
    if (!first || first->says != Says::sent) co_return first;
    co_await m_services.clock.sleep(800ms);
    auto again = co_await sign();
    co_return again ? again : first;
}

// For example "Sending Message", with a progress bar.
bool Sending::isUnderWay() const {
    static const Phrases phrases{"sending", "đang gửi", "assembling", "delivering"};
    auto tells = [&](const SnapshotPointer& window) {
        return phrases.isIn(window->windowTitle)
               || std::ranges::any_of(window->elements, [&](const Element& one) {
                      return ElementRoles::text.contains(one.role) && phrases.isIn(one.label());
                  });
    };
    return std::ranges::any_of(m_questions, tells) || (m_after && tells(m_after));
}

// Mail apps ask again about a missing subject or a missing file. The person saw in the preview that there is none.
Task<> Sending::answerQuestion() {
    static const Phrases files{"attach", "attachment", "attachments", "đính kèm", "tệp"};
    static const Phrases no{"do not", "don't", "later", "không gửi", "đừng", "gửi sau"};
    auto questions = m_questions;
    if (m_after) questions.push_back(m_after);
    for (size_t i = 0; i < questions.size(); ++i) {
        std::vector<const Element*> parts;
        for (const auto& one : questions[i]->elements) {
            bool isInDialog = questions[i] != m_after;
            for (const auto* around : questions[i]->ancestors(one.index))
                isInDialog |= around->subrole == Subrole::dialog && !m_before->index(around->node);
            if (isInDialog) parts.push_back(&one);
        }
        auto asksOf = [&](const Phrases& words) {
            return std::ranges::any_of(parts, [&](auto* one) { return words.isIn(one->name()); });
        };
        bool wasShown =
            (m_draft.subject.value_or("").trimmed().isEmpty() && asksOf(ComposeReader::subjectWords))
            || (m_draft.attachments.empty() && asksOf(files));
        auto answer = std::ranges::find_if(parts, [&](const Element* one) {
            return one->role == Role::button && !no.isIn(one->label())
                   && judge(one->label(), one->role).effect == Effect::send;
        });
        if (m_kind != Kind::email || !wasShown || answer == parts.end()) continue;
        // Answer each question once. Two questions may have the same button.
        QString question;
        for (const auto* one : parts) question += one->name() + "\n";
        if (!m_answered.insert(question).second) continue;
        co_await (*answer)->node.press({});
        co_return;
    }
}

// ---- What the model is told

ToolResult Sending::confirmed(const QString& sign) {
    m_services.sends.note(m_draft, *m_scope.request, SendBook::Outcome::verified);
    m_scope->part<ScreenTask>().writtenOnPages.clear();
    m_scope->part<ScreenTask>().typed.clear();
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
        bool isUndo = ElementRoles::actionable.contains(one.role) && undoWords.containsWordsOf(one.label());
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

// Offline, a mail program's button says "Send Later".
ToolResult Sending::waits(const QString& words) {
    notePress(false);
    m_services.sends.note(m_draft, *m_scope.request, SendBook::Outcome::waits);
    auto why = words.isEmpty() ? " is offline, keeps it in its Outbox and sends it once it is online again."
                               : " keeps it and sends it later. It says " + quoted(words) + ".";
    return notSent(m_draft.app + why + " Do not send it again; tell the person.");
}

ToolResult Sending::failed(const QString& words) {
    // It is known that nothing went, so the loop must pass on these words.
    notePress(false);
    auto result = notSent(m_draft.app + " says " + quoted(words) + ".");
    if (!m_questions.empty()) result.output += "\n" + WindowText::render(m_questions.front(), m_scope);
    return result;
}

ToolResult Sending::uncertain(const std::optional<Sign>& sign) {
    m_services.sends.note(m_draft, *m_scope.request, SendBook::Outcome::unconfirmed);
    QString text = "PRESSED SEND, NOT CONFIRMED: Orvane pressed the button but saw no sign it went. Tell the "
                   "person to check.";
    // Only who reads it can tell thanks from a complaint.
    if (sign && sign->says == Says::answers)
        text = "PRESSED SEND. The page now says " + quoted(sign->text) + ". Tell the person what came of it.";
    else if (sign)
        text += " " + m_draft.app + " says " + quoted(sign->text) + ".";
    // The window may show a question.
    auto window = m_questions.empty() ? m_after : m_questions.front();
    if (window) text += "\n" + WindowText::render(window, m_scope);
    return ToolResult::with(Outcome::pressedSend, text);
}

Task<ToolResult> Sending::run() {
    // Activate first, so that nothing lies between the last check of the draft and the press.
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

    static const Phrases later{"later", "gửi sau"};
    bool isLater = m_kind == Kind::email && later.isIn(control().label());
    auto deadline = m_services.clock.steady() + 45s;
    std::optional<Sign> sign;
    for (int look = 0; (look < 12 || isUnderWay()) && m_services.clock.steady() < deadline; ++look) {
        co_await m_services.clock.sleep(500ms);
        sign = co_await lastingSign();
        if (sign && sign->says == Says::waits) co_return waits(sign->text);
        if (sign && isLater && sign->says == Says::sent) co_return waits({});
        if (sign && sign->says == Says::sent) co_return confirmed(sign->text);
        if (sign && sign->says == Says::failed) co_return failed(sign->text);
        // The page may only say "Please wait" at first.
        if (sign && sign->says != Says::answers) break;
        co_await answerQuestion();
    }
    co_return uncertain(sign);
}

} // namespace

Task<ToolResult> pressSend(Services services, JsonObject arguments, RequestScope scope) {
    auto fingerprint = arguments["fingerprint"].stringValue();
    auto kind = sendKind(arguments.text("kind"));
    auto& prepared = scope->part<ScreenTask>().letter.prepared;
    if (!fingerprint || !kind || !prepared || prepared->fingerprint != *fingerprint)
        co_return notSent("this send was not prepared by Orvane.");
    // One approval is good for one press.
    Sending sending(services, *std::exchange(prepared, std::nullopt), *kind, scope);
    co_return co_await sending.run();
}

} // namespace orvane
