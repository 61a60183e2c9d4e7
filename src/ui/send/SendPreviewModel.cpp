/*
 * Turns a call that waits for approval into a preview, and passes the person's answer on with the
 * request's id. preview() builds it and show() starts its countdown and reading time. The answer
 * then comes by one of two ways: with a usable camera, by holding or by a recognised finger, which
 * both end in confirmHeld(); without one, by the button through confirm(). All answers go through
 * answer(), which does nothing once the preview is gone.
 */
#include "ui/send/SendPreviewModel.h"

#include "base/Text.h"
#include "ui/send/FileIcon.h"
#include "ui/send/PreviewStyle.h"

#include <cmath>

namespace orvane {

using L10n::Key;

namespace {

// 33 steps of 30 ms make 990 ms, so the person holds for about a second.
constexpr int holdSteps = 33;
constexpr Duration holdStep = 30ms;

// "x,y,width,height"
std::optional<QRectF> place(const QString& text) {
    std::vector<double> numbers;
    for (const auto& part : text.split(',', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        double number = part.toDouble(&isNumber);
        if (isNumber) numbers.push_back(number);
    }
    // Needs exactly four numbers. The text may also spell "inf" or "nan", which parse as numbers
    // but describe no place.
    if (numbers.size() != 4 || !std::ranges::all_of(numbers, [](double one) { return std::isfinite(one); }))
        return {};
    QRectF place(numbers[0], numbers[1], numbers[2], numbers[3]);
    // A width or height of zero or less gives no place: "10,20,300,0" is refused.
    return place.isEmpty() ? std::nullopt : std::optional(place);
}

using Preview = SendPreviewModel::Preview;

std::optional<Preview> sending(const ToolCall& call, const SendPreviewModel::AttachedFiles& attached) {
    auto kind = sendKind(call.arguments.text("kind"));
    // Without a kind that is known there is nothing to show, and preview() returns nothing as
    // well.
    if (!kind) return {};
    // The subject stays optional, because draw() tells the view whether there is one, even if it
    // is empty.
    Preview preview{.kind = *kind,
                    .summary = call.arguments.text("summary"),
                    .recipients = call.arguments.text("recipients"),
                    .subject = call.arguments["subject"].stringValue(),
                    .from = call.arguments.text("from"),
                    .body = call.arguments.text("body"),
                    .app = call.arguments.text("app"),
                    .window = call.arguments.text("window"),
                    .site = call.arguments.text("site"),
                    .area = place(call.arguments.text("area")),
                    .alreadySent = call.arguments["already_sent"].stringValue(),
                    .pressedBefore = call.arguments["pressed_before"].stringValue(),
                    .firstTime = call.arguments.text("first_time") == "1",
                    .airGapSealed = call.arguments.text("airgap_sealed") == "1"};
    auto names = call.arguments.text("attachments").split('\n', Qt::SkipEmptyParts);
    for (const auto& name : names) {
        auto file = attached.find(name);
        // If two files have the same name, it is unclear which one this is.
        bool isCertain = file != attached.end() && names.count(name) == 1;
        // The attachment is listed in either case. Two entries named "report.pdf" both appear, but
        // without a path, so their icon comes from the name and their details stay empty.
        preview.attachments.push_back({name, isCertain ? std::optional(file->second) : std::nullopt});
    }
    return preview;
}

// The preview of pressing a control that deletes, pays or commits.
Preview pressing(const ToolCall& call) {
    auto label = call.arguments.text("label");
    auto app = call.arguments["app"].stringValue().value_or("");
    auto window = call.arguments.text("window");
    // Borrows the look of a post. The control's label stands where the recipients would be, or the
    // app's name if it has no label. The title key also marks the preview as a press, which
    // isPress() relies on.
    return {.kind = SendKind::post,
            .recipients = label.isEmpty() ? app : label,
            .subject = window.isEmpty() ? std::nullopt : std::optional(window),
            .body = call.arguments["summary"].stringValue().value_or(label),
            .app = app,
            .window = window,
            .site = call.arguments.text("site"),
            .actionTitleKey = Key::previewConfirmAction};
}

bool isPress(const Preview& preview) { return preview.actionTitleKey == Key::previewConfirmAction; }

} // namespace

std::optional<Preview> SendPreviewModel::preview(const AgentEvent::AwaitingApproval& waiting,
                                                 const AttachedFiles& attached) {
    const auto& tool = natureOf(waiting.tool);
    if (!tool.sends && !tool.hasPreview) return {};
    // A tool that sends is read as a sending even if it also has a preview of its own.
    auto preview = tool.sends ? sending(waiting.call, attached) : pressing(waiting.call);
    // The answer goes out with this id, so it must be that of the waiting approval.
    if (preview) preview->requestID = waiting.approval;
    return preview;
}

QString SendPreviewModel::spoken(const Preview& preview, AppLanguage language, bool camera) {
    // A press has its sentence built from the label and the app; a sending brings its own summary.
    auto what = isPress(preview)
                    ? L10n::format(Key::previewSayPress, language, {preview.recipients, preview.app})
                    : preview.summary;
    return what + " " + L10n::text(camera ? Key::previewSayThumb : Key::previewSayButton, language);
}

void SendPreviewModel::show(Preview preview, Terms terms) {
    // A hold or a wait for a finger that began with the earlier preview must not confirm the new
    // one.
    cancelHolding();
    forgetFinger();
    m_preview = std::move(preview);
    m_cameraUsable = terms.cameraUsable;
    m_cameraDark = false;
    m_picture = {};
    // The reading time starts anew with each preview, and so does the note that it was read.
    // getReady() below needs both the start and the length.
    m_shownAt = m_clock.steady();
    m_deliberation = terms.deliberation;
    m_wasRead = false;
    countDown(terms.timeout, terms.language);
    // Drawn once and kept, so it needs the preview to be set; the signals follow when all fields
    // belong to the new preview.
    m_drawn = draw(terms.appIcon);
    Q_EMIT changed();
    Q_EMIT pictureChanged();
    Q_EMIT cameraDarkChanged();
    getReady();
}

void SendPreviewModel::clear() {
    // Stops everything that runs by itself before the preview goes. After that, holding, reading
    // and answering do nothing, since they check for a preview first.
    cancelHolding();
    forgetFinger();
    endCountdown();
    m_reading.end();
    m_preview.reset();
    m_picture = {};
    m_cameraDark = false;
}

void SendPreviewModel::setPicture(const QImage& picture) {
    m_picture = picture;
    Q_EMIT pictureChanged();
}

void SendPreviewModel::setCameraDark(bool dark) {
    if (std::exchange(m_cameraDark, dark) != dark) Q_EMIT cameraDarkChanged();
}

// ---- What the view draws

// Letters of another alphabet can imitate a known address, so the host's ASCII form is shown too.
static QString withPlainAddresses(const QString& recipients) {
    std::vector<QString> shown;
    for (const auto& one : recipients.split(", ")) {
        // Everything after the first "@"; empty for a name or a number, which is then shown as it
        // is.
        auto host = one.section('@', 1);
        auto plain = QString::fromLatin1(QUrl::toAce(host));
        // A plain host equals its ASCII form apart from capitals and gets no addition. The host
        // "bücher" becomes "xn--bcher-kva", which is added in brackets. An empty result means that
        // the host has no such form.
        bool isOther = !host.isEmpty() && !plain.isEmpty() && plain.compare(host, Qt::CaseInsensitive) != 0;
        shown.push_back(isOther ? one + " (" + plain + ")" : one);
    }
    return Text::joined(shown, ", ");
}

// Shows hidden characters in texts from pages and apps, so that nothing can look like something else.
QVariantMap SendPreviewModel::draw(const QIcon& appIcon) const {
    // Needs a preview; show() sets it just before.
    const auto& shown = *m_preview;
    // A press brings its own title, as that of its kind would speak of a post.
    auto title = shown.actionTitleKey.value_or(PreviewStyle::titleKey(shown.kind));
    // The site comes first, so that a long window title cannot push it out of sight.
    std::vector<QString> places{Text::revealed(shown.site), Text::revealed(shown.app),
                                Text::revealed(shown.window)};
    // An empty string equals QString(), so unknown places leave no stray dots in the subtitle.
    std::erase(places, QString());
    QVariantList attachments;
    for (const auto& file : shown.attachments) {
        // The shown name is made readable, but the icon and the details need the real name and
        // path.
        attachments.append(QVariantMap{{"name", Text::revealed(file.name)},
                                       {"icon", FileIcon::icon(file.path, file.name)},
                                       {"detail", FileIcon::detail(file.path, language())}});
    }
    // The plain form of the hosts is worked out before hidden characters are revealed, because
    // revealing changes the text that it is computed from.
    return {{"id", shown.requestID.toString()},
            {"isCall", shown.kind == SendKind::call},
            {"title", L10n::text(title, language())},
            {"subtitle", Text::joined(places, " · ")},
            {"app", Text::revealed(shown.app)},
            {"appIcon", appIcon},
            {"accent", PreviewStyle::accent(shown.kind)},
            {"symbol", PreviewStyle::symbol(shown.kind)},
            {"initials", PreviewStyle::initials(shown.recipients)},
            {"to", L10n::text(isPress(shown) ? Key::previewButton : Key::previewTo, language())},
            {"recipients", Text::revealed(withPlainAddresses(shown.recipients))},
            {"hasSubject", shown.subject.has_value()},
            {"subject", Text::revealed(shown.subject.value_or(""))},
            {"body", Text::revealed(shown.body)},
            {"attachments", attachments},
            {"notes", notes()}};
}

QVariantList SendPreviewModel::notes() const {
    QVariantList notes;
    // The last value separates warnings from mere information: the sender and a first contact
    // inform, while a repeated action and a sealed browser warn.
    auto add = [&](const char* icon, const QString& text, bool warns) {
        notes.append(QVariantMap{{"icon", icon}, {"text", text}, {"warns", warns}});
    };
    if (!m_preview->from.isEmpty()) {
        add("person.fill", L10n::format(Key::previewFrom, language(), {Text::revealed(m_preview->from)}),
            false);
    }
    if (m_preview->firstTime)
        add("person.crop.circle.badge.questionmark", L10n::text(Key::previewFirstTime, language()), false);
    if (m_preview->alreadySent) {
        add("exclamationmark.triangle.fill",
            L10n::format(Key::previewAlreadySent, language(), {*m_preview->alreadySent}), true);
    }
    if (m_preview->pressedBefore) {
        add("exclamationmark.triangle.fill",
            L10n::format(Key::previewPressedBefore, language(), {*m_preview->pressedBefore}), true);
    }
    if (m_preview->airGapSealed) {
        add("network.slash",
            L10n::format(Key::previewSealedBrowserWarning, language(), {Text::revealed(m_preview->app)}),
            true);
    }
    return notes;
}

// ---- The time to read

double SendPreviewModel::readiness() const {
    // Without a reading time the preview is ready at once; this also avoids a division by zero.
    if (m_deliberation <= Duration(0)) return 1;
    // With 3 s to read, 1.2 s after the preview appeared gives 0.4.
    return std::clamp(seconds(m_clock.steady() - m_shownAt) / seconds(m_deliberation), 0.0, 1.0);
}

void SendPreviewModel::getReady() {
    m_reading.end();
    auto left = m_shownAt + m_deliberation - m_clock.steady();
    // Wakes at least every 50 ms so that the view can show progress, and the last time exactly at
    // the end: with 120 ms left it waits 50, 50 and 20. With nothing left it sets no timer and
    // just signals.
    if (left > Duration(0)) m_reading = m_clock.after(std::min<Duration>(left, 50ms), [this] { getReady(); });
    Q_EMIT readinessChanged();
}

void SendPreviewModel::noteRead() {
    // Reports the reading at most once for each preview. Without a preview the flag stays
    // untouched, because the first test already returns.
    if (!m_preview || std::exchange(m_wasRead, true)) return;
    answer(onRead);
    Q_EMIT readinessChanged();
}

// ---- The person's answer

double SendPreviewModel::holdProgress() const {
    // The first step means that nothing has passed yet, so the progress runs from 0 to 32/33 and
    // falls back to 0 when the hold ends.
    return isHolding() ? double(m_holdSteps - 1) / holdSteps : 0;
}

void SendPreviewModel::startHolding() {
    // A repeated start during a hold is ignored; it would otherwise set the count back to the
    // beginning.
    if (!m_preview || !isReady() || isHolding()) return;
    m_holdSteps = 1;
    m_hold = m_clock.after(holdStep, [this] { hold(); });
    Q_EMIT holdChanged();
}

void SendPreviewModel::hold() {
    // The count starts at 1, so the 33rd timer brings it to 34 and completes the hold.
    if (++m_holdSteps > holdSteps) {
        // Resets the hold before answering, because the answer may remove or replace the preview.
        cancelHolding();
        confirmHeld();
        return;
    }
    m_hold = m_clock.after(holdStep, [this] { hold(); });
    Q_EMIT holdChanged();
}

void SendPreviewModel::cancelHolding() {
    m_hold.end();
    // Signals just when a hold was really running, so show() and clear() can call this at any
    // time.
    if (std::exchange(m_holdSteps, 0) != 0) Q_EMIT holdChanged();
}

void SendPreviewModel::confirmHeld() {
    // Tested again here, since both the hold and the finger took time in which the state may have
    // changed.
    if (m_cameraUsable && isReady()) answer(onHoldConfirm);
}

void SendPreviewModel::setKnowsFinger(bool knows) {
    if (std::exchange(m_knowsFinger, knows) != knows) Q_EMIT fingerChanged();
}

void SendPreviewModel::askForFinger() {
    // A second call takes the request back.
    if (awaitsFinger()) return forgetFinger();
    if (!m_preview || !m_cameraUsable || !isReady() || !onRecognise) return;
    // Holds the source of the stop token, so it has to exist before the wait is started.
    m_finger.emplace();
    Q_EMIT fingerChanged();
    spawn(awaitFinger(m_finger->stop()), "Waiting for a finger");
}

Task<> SendPreviewModel::awaitFinger(std::stop_token stop) {
    // A copy that lives in the coroutine: the model may be gone before the recognition ends.
    auto recognise = onRecognise;
    // After this, no member may be touched until the stop has been checked.
    bool isPerson = co_await recognise(stop);
    // The wait ends with its preview, or with this model.
    throwIfStopped(stop);
    // The wait is over whatever the result. If it was not the person, the preview stays open and
    // they can try again or hold.
    forgetFinger();
    if (isPerson) confirmHeld();
}

void SendPreviewModel::forgetFinger() {
    if (!awaitsFinger()) return;
    m_finger.reset();
    Q_EMIT fingerChanged();
}

void SendPreviewModel::confirm() {
    // The button counts only without a usable camera, the reverse of confirmHeld(), so a single
    // way to confirm is open at a time.
    if (!m_cameraUsable && isReady()) answer(onSendButton);
}

void SendPreviewModel::cancel() { answer(onCancel); }

void SendPreviewModel::answer(const std::function<void(const QUuid&)>& how) {
    // Callers pass their callback unchecked; one that is unset is ignored here.
    if (!m_preview || !how) return;
    // A copy, because the answer removes the preview.
    auto id = m_preview->requestID;
    how(id);
}

} // namespace orvane
