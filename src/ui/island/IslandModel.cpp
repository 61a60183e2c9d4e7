/*
 * Decides what the island shows and passes on what the person does. Inputs reach the state through
 * apply(), and other facts arrive through setters; both end in refresh(), which describes the card
 * anew and emits signals. kind() picks one card from everything that is known, and describe()
 * fills it in. Timers held by the model end cards, banners and feedback. Actions of the person go
 * out through callbacks, which may be left unset.
 */
#include "ui/island/IslandModel.h"

#include "base/Text.h"
#include "foundation/Figures.h"
#include "models/ModelCatalogue.h"
#include "ui/island/Markdown.h"
#include "ui/theme/OrvaneTheme.h"

#include <cmath>

namespace orvane {

using L10n::Key;

// Each list that is not empty ends with the colour it starts with, so the colours can run in a
// loop without a visible seam.
QList<QColor> IslandMood::colors(Mood mood) {
    using Theme = OrvaneTheme;
    switch (mood) {
    case Listening:
        return {Theme::listening, sRgb(0.25, 0.45, 1), Theme::listening};
    case Thinking:
        return {Theme::thinkingA, sRgb(1, 0.45, 0.75), Theme::thinkingB, Theme::thinkingA};
    case Approval:
        return {Theme::approval, sRgb(1, 0.5, 0.2), Theme::approval};
    case Question:
        return {Theme::thinkingA, Theme::listening, Theme::thinkingA};
    case Music:
        return {Theme::music, sRgb(0.7, 0.3, 1), Theme::music};
    case None:
        return {};
    }
    return {};
}

double IslandMood::period(Mood mood) {
    switch (mood) {
    case Listening:
        return 2.2;
    case Thinking:
        return 3;
    case Approval:
        return 1.8;
    default:
        return 4;
    }
}

IslandModel::IslandModel(Clock& clock, AppLanguage language)
    : m_clock(clock), m_state(language), m_language(language) {
    // Gives the first refresh() a real card to compare with, so cardChanged is not emitted for a
    // card that is already there.
    m_card = describe();
}

template <class Value>
void IslandModel::set(Value& member, std::type_identity_t<Value> value) {
    // An equal value ends here without signals, so callers may set the same value repeatedly at
    // little cost. The parameter's type comes from the member alone, which is why std::nullopt can
    // be passed for an optional.
    if (member == value) return;
    member = std::move(value);
    refresh();
}

void IslandModel::apply(const IslandState::Input& input) {
    // The state and the key are kept from before the input, because everything below depends on
    // what the input changed.
    IslandState before = m_state;
    QString card = cardKey();
    m_state.apply(input, m_clock.now());
    // A new card measures itself again.
    if (cardKey() != card) m_sizes.forgetCardHeight();
    // A new or different track flashes the banner; a track that ends does not.
    if (m_state.nowPlaying && m_state.nowPlaying != before.nowPlaying) flashTrackBanner();
    if (m_state.phase != before.phase) {
        m_explanation.clear();
        // An explanation belongs to the phase it was asked for. Whether the new phase ends a
        // request can only be told from the state before the input.
        m_endsRequest = before.isBusy();
        announcePhase();
    }
    // Runs for every input, even one that changes nothing, so each input gives the card its full
    // time again.
    scheduleExpiry();
    if (m_state != before) refresh();
}

// A card that needs nothing from the person disappears by itself, but not while the pointer is on it.
std::optional<Duration> IslandModel::lifetime() const {
    if (auto* result = m_state.phaseAs<IslandState::Result>()) {
        // Reading time is 7 s plus 1 s for every 40 of length, at most 20 s: a length of 200 gives
        // 12 s, and from 520 on it stays at 20 s.
        double reading = std::min(Text::length(result->text) / 40.0 + 7, 20.0);
        return std::chrono::duration_cast<Duration>(std::chrono::duration<double>(reading));
    }
    if (m_state.phaseAs<IslandState::Question>()) return 20s;
    if (m_state.phaseAs<IslandState::Error>()) return 7s;
    return std::nullopt;
}

void IslandModel::scheduleExpiry() {
    m_expiry.end();
    auto time = lifetime();
    // While the pointer rests on the card no timer runs. When it leaves, the whole time starts
    // anew, not just the rest of it.
    if (time && !m_hovering) m_expiry = m_clock.after(*time, [this] { apply(IslandState::Expire{}); });
}

void IslandModel::setHovering(bool hovering) {
    m_hovering = hovering;
    scheduleExpiry();
}

void IslandModel::flashTrackBanner() {
    // Set without set(), because apply() refreshes after this call: the track has changed, so the
    // state differs from before. The end of the banner has no such caller and therefore uses
    // set().
    m_showsTrackBanner = true;
    m_bannerEnd = m_clock.after(5s, [this] { set(m_showsTrackBanner, false); });
}

void IslandModel::announcePhase() {
    if (!onAnnounce) return;
    QString text;
    if (auto* result = m_state.phaseAs<IslandState::Result>()) {
        text = localized(Key::answerReady) + ": " + Markdown::plain(result->text);
    } else if (auto* question = m_state.phaseAs<IslandState::Question>()) {
        text = Markdown::plain(question->text);
    } else if (auto* approval = m_state.phaseAs<IslandState::Approval>()) {
        // Uses the same item as the card, so the spoken title and preview match the visible ones.
        auto item = ApprovalItem::of(*approval, m_language);
        text = item.title + ": " + item.preview;
    } else if (auto* error = m_state.phaseAs<IslandState::Error>()) {
        text = AgentEvent::forPeople(error->failure, m_language);
    }
    // Phases without a branch above, such as idle or working, leave the text empty and are not
    // announced.
    if (!text.isEmpty()) onAnnounce(text, AccessibilityAnnouncer::Priority::high);
}

void IslandModel::show(const QString& feedback) {
    // Restarted even if the same feedback is shown again. In that case set() does nothing, but the
    // text stays for another 2.2 s and is announced once more.
    m_feedbackEnd = m_clock.after(2200ms, [this] { set(m_feedback, QString()); });
    set(m_feedback, feedback);
    if (onAnnounce) onAnnounce(feedback, AccessibilityAnnouncer::Priority::medium);
}

void IslandModel::updateNotch(QSizeF size, bool hasNotch) {
    if (m_sizes.setNotch(size, hasNotch)) refresh();
}

void IslandModel::updateScreenSize(QSizeF size) {
    if (m_sizes.setScreen(size)) refresh();
}

void IslandModel::setModelDownload(std::optional<ModelDownloadProgress> progress) {
    set(m_download, std::move(progress));
}

void IslandModel::setModelSize(double gigabytes) { set(m_modelGigabytes, gigabytes); }

void IslandModel::offerSpeechModels(std::optional<double> gigabytes) { set(m_speechGigabytes, gigabytes); }

void IslandModel::setPendingFocusRequest(std::optional<FocusRequest> request) {
    // The request adds a line of detail to the working card without changing its key, so the old
    // height has to be dropped here.
    if (m_focusRequest != request) m_sizes.forgetCardHeight();
    set(m_focusRequest, std::move(request));
}

Subscription IslandModel::addQuestion(Key title, std::function<void()> goThere) {
    // Numbers only grow, so the last entry of the map is the newest question. When it is removed,
    // the one before it becomes the open question again.
    int id = m_nextQuestion++;
    m_questions.emplace(id, OpenQuestion{title, std::move(goThere)});
    // Questions are not part of the card, so this signal is enough and the card is not described
    // again.
    Q_EMIT changed();
    // The subscription may outlive the model. The guarded pointer is then null, and ending the
    // subscription does nothing.
    return Subscription([model = QPointer(this), id] {
        if (!model) return;
        model->m_questions.erase(id);
        Q_EMIT model->changed();
    });
}

QString IslandModel::openQuestion() const {
    return m_questions.empty() ? QString() : localized(m_questions.rbegin()->second.title);
}

void IslandModel::goToQuestion() {
    if (m_questions.empty()) return;
    // A copy, because the call may remove the question.
    auto goThere = m_questions.rbegin()->second.goThere;
    goThere();
}

void IslandModel::setChatOpen(bool open) {
    if (m_chatOpen == open) return;
    m_chatOpen = open;
    // The chat and the cards have different content, so a height measured for one must not be used
    // for the other.
    m_sizes.forgetCardHeight();
    if (open) m_peeking = false;
    // The chat shows answers itself, so their cards are dismissed. Work that goes on keeps its card.
    auto goesOn = [this] { return m_state.isBusy() || m_state.phaseAs<IslandState::Listening>(); };
    // A loop, because dismissing one card can bring up another phase. The state is changed
    // directly instead of through apply(), which would announce and refresh for each card on the
    // way. This runs on closing as well as on opening.
    while (!goesOn() && !m_state.phaseAs<IslandState::Idle>())
        m_state.apply(IslandState::Dismiss{}, m_clock.now());
    // The timer may belong to a card that was just dismissed, so it is set again for the phase
    // that remains.
    scheduleExpiry();
    refresh();
}

void IslandModel::setPeeking(bool peeking) {
    // Ignored while the chat is open, so that closing the chat does not reveal a peek left from
    // before.
    if (!m_chatOpen) set(m_peeking, peeking);
}

void IslandModel::setNoticesWait(bool wait) { set(m_noticesWait, wait); }

void IslandModel::setLanguage(AppLanguage language) {
    if (m_language == language) return;
    // The state holds its own copy of the language, and the two must stay equal.
    m_language = m_state.language = language;
    refresh();
}

void IslandModel::setNetwork(NetworkState network) { set(m_network, network); }
void IslandModel::setChatKey(const QString& key) { set(m_chatKey, key); }
void IslandModel::setCanListen(bool can) { set(m_canListen, can); }
void IslandModel::setHandTracked(bool tracked) { set(m_handTracked, tracked); }
void IslandModel::setSpeaking(bool speaking) { set(m_speaking, speaking); }

void IslandModel::setListeningLevel(double level) {
    // The level is not part of the card, so it has its own signal and does not cause a new
    // description.
    if (std::exchange(m_listeningLevel, level) != level) Q_EMIT listeningLevelChanged();
}

void IslandModel::setCardContentHeight(double height) {
    // Only the size is reported. A full refresh would describe the whole card again after each
    // measurement, though its content is the same.
    if (m_sizes.setCardHeight(height)) Q_EMIT sizeChanged();
}

void IslandModel::setChatContentHeight(double height) {
    if (m_sizes.setChatHeight(height)) Q_EMIT sizeChanged();
}

// ---- What is shown

IslandCard::Kind IslandModel::kind() const {
    // The order of these checks is the priority. An open chat hides everything else, a phase of
    // the request comes before music, and peeking comes before ordinary notices and downloads.
    if (m_chatOpen) return IslandCard::Chat;
    if (m_state.phaseAs<IslandState::Listening>()) return IslandCard::Listening;
    // The desktop is asking for this permission, and the work waits for the answer.
    if (m_state.notice() == IslandState::Notice::inputMonitoring) return IslandCard::Notice;
    if (m_state.phaseAs<IslandState::Working>()) return IslandCard::Working;
    if (m_state.phaseAs<IslandState::Result>()) return IslandCard::Result;
    if (m_state.phaseAs<IslandState::Question>()) return IslandCard::Question;
    if (m_state.phaseAs<IslandState::Approval>()) return IslandCard::Approval;
    if (m_state.phaseAs<IslandState::Error>()) return IslandCard::Error;
    if (m_showsTrackBanner && m_state.nowPlaying) return IslandCard::TrackBanner;
    if (m_peeking) return IslandCard::Peek;
    // Waiting notices and downloads are only passed over, not removed, so they appear once the
    // wait ends. The permission for input above does not wait.
    if (m_state.notice() && !m_noticesWait) return IslandCard::Notice;
    if (m_download && !m_noticesWait) return IslandCard::ModelDownload;
    return m_state.nowPlaying ? IslandCard::Track : IslandCard::Nothing;
}

QString IslandModel::cardKey() const {
    // The kind alone is the key for most cards, so a working card stays the same card while its
    // steps change.
    QString name = IslandCard{.kind = kind()}.kindName();
    switch (kind()) {
    case IslandCard::Notice:
        // Safe to dereference here and below, because kind() returns these kinds only when the
        // notice or phase is there.
        return name + rawValue(*m_state.notice());
    case IslandCard::Approval:
        return name + m_state.phaseAs<IslandState::Approval>()->id.toString();
    case IslandCard::Result:
    case IslandCard::Question:
    case IslandCard::Error:
        // A new answer of the same kind gets a new key through the hash of its text. Two equal
        // texts in a row count as the same card.
        return name + QString::number(qHash(text()));
    default:
        return name;
    }
}

void IslandModel::refresh() {
    IslandCard card = describe();
    if (card != m_card) {
        // Stored before the signal, so that whoever reacts to it already reads the new card.
        m_card = std::move(card);
        Q_EMIT cardChanged();
    }
    // Emitted even if the card is equal, because sizes, the network, feedback and other values
    // outside the card may have changed.
    Q_EMIT sizeChanged();
    Q_EMIT changed();
}

IslandCard IslandModel::describe() const {
    IslandCard card{.kind = kind(), .key = cardKey(), .text = text()};
    switch (card.kind) {
    case IslandCard::Working:
        card.steps = StepItem::listOf(m_state.steps);
        // Only the last step counts; an earlier one that waited does not mark the card.
        card.waitsForPerson =
            !m_state.steps.empty() && m_state.steps.back().status == IslandState::Step::Status::waiting;
        if (m_focusRequest)
            card.detail = L10n::format(Key::focusAllowPrompt, m_language, {m_focusRequest->targetAppName});
        break;
    case IslandCard::Result:
        // News did not come from a request of the person, so the steps of the last request are not
        // shown with it.
        if (!m_state.phaseAs<IslandState::Result>()->isNews) describeSteps(card);
        for (const auto& source : m_state.phaseAs<IslandState::Result>()->sources) {
            // A source without a link shows its domain as the address, and openSource() does
            // nothing for it.
            QString address = source.url ? source.url->toDisplayString() : source.domain;
            card.sources.append(QVariantMap{{"domain", source.domain}, {"address", address}});
        }
        break;
    case IslandCard::Approval:
        card.approval = ApprovalItem::of(*m_state.phaseAs<IslandState::Approval>(), m_language);
        break;
    case IslandCard::Notice:
        describeNotice(card);
        break;
    case IslandCard::ModelDownload:
        describeDownload(card);
        break;
    default:
        break;
    }
    return card;
}

QString IslandModel::text() const {
    if (auto* working = m_state.phaseAs<IslandState::Working>()) return working->step;
    if (auto* result = m_state.phaseAs<IslandState::Result>()) return result->text;
    if (auto* question = m_state.phaseAs<IslandState::Question>()) return question->text;
    if (auto* error = m_state.phaseAs<IslandState::Error>())
        return AgentEvent::forPeople(error->failure, m_language);
    // Phases without text of their own get the track, or nothing. Notices and downloads replace
    // this text afterwards.
    return m_state.nowPlaying.value_or(QString());
}

IslandMood::Mood IslandModel::mood() const {
    switch (kind()) {
    case IslandCard::Listening:
        return IslandMood::Listening;
    case IslandCard::Working:
    case IslandCard::ModelDownload:
        return IslandMood::Thinking;
    case IslandCard::Question:
        return IslandMood::Question;
    case IslandCard::Approval:
        return IslandMood::Approval;
    default:
        return IslandMood::None;
    }
}

QString IslandModel::languageLabel() const { return shortLabel(m_language).toUpper(); }

QString IslandModel::networkText() const {
    return localized(m_network == NetworkState::online    ? Key::online
                     : m_network == NetworkState::offline ? Key::offline
                                                          : Key::sealed);
}

QString IslandModel::networkIcon() const {
    return m_network == NetworkState::online    ? ""
           : m_network == NetworkState::offline ? "wifi.slash"
                                                : "lock.fill";
}

QColor IslandModel::networkColor() const { return OrvaneTheme::network(m_network); }

// Describes in one line how the request went.
void IslandModel::describeSteps(IslandCard& card) const {
    using Status = IslandState::Step::Status;
    bool failed = false;
    for (const auto& step : m_state.lastSteps) {
        // One failed step is enough for the warning icon. With three steps done and one failed,
        // the summary still says 3, and the icon shows the failure.
        failed |= step.status == Status::failed;
    }
    card.steps = StepItem::listOf(m_state.lastSteps);
    // An empty list is still shown if the state asks for it.
    card.showsSteps = !card.steps.isEmpty() || m_state.showsLastSteps;
    card.action = StepItem::summary(m_state.lastSteps, m_language);
    card.icon = failed ? "exclamationmark.circle.fill" : "checkmark.circle.fill";
}

void IslandModel::describeNotice(IslandCard& card) const {
    struct Texts {
        const char* icon;
        Key title, body, action;
    };
    // In the order of IslandState::Notice.
    static const Texts notices[] = {
        {"key.fill", Key::noticeKeychainTitle, Key::noticeKeychainBody, Key::noticeKeychainAction},
        {"mic.slash.fill", Key::noticeMicrophoneTitle, Key::noticeMicrophoneBody, Key::noticeOpenSettings},
        {"video.slash.fill", Key::noticeCameraTitle, Key::noticeCameraBody, Key::noticeOpenSettings},
        {"rectangle.dashed.badge.record", Key::noticeScreenTitle, Key::noticeScreenBody,
         Key::noticeOpenSettings},
        {"accessibility", Key::noticeAccessibilityTitle, Key::noticeAccessibilityBody,
         Key::noticeOpenSettings},
        {"keyboard.badge.ellipsis", Key::noticeInputTitle, Key::noticeInputBody, Key::noticeOpenSettings},
        {"arrow.down", Key::suModelTitle, Key::suModelSubtitle, Key::stModelDownload},
        {"macwindow.on.rectangle", Key::noticeTabsTitle, Key::noticeTabsBody, Key::noticeKeychainAction},
        {"arrow.down", Key::noticePicturesTitle, Key::noticePicturesBody, Key::stModelDownload},
        {"sparkle", Key::noticeNewVersionTitle, Key::noticeNewVersionBody, Key::stModelReopen},
    };
    auto notice = m_state.notice();
    // Only this notice can stand for two downloads: the language model, or the speech models once
    // their size has been offered.
    bool isOffer = notice == IslandState::Notice::languageModel;
    constexpr Texts speechOffer{"arrow.down", Key::suSpeechModelsTitle, Key::speechModelsBody,
                                Key::stModelDownload};
    // The notice is the index into the table, so a new notice needs its row at the same position.
    // The speech offer has no notice of its own and stays outside the table.
    const Texts& texts = isOffer && m_speechGigabytes ? speechOffer : notices[int(*notice)];
    card.icon = texts.icon;
    card.title = localized(texts.title);
    card.text = localized(texts.body);
    auto addSize = [&](double size) { card.title += " · " + Figures::gigabytes(size, m_language); };
    bool isForPictures = notice == IslandState::Notice::pictureModel;
    if (isForPictures) addSize(ModelCatalogue::separateVision().gigabytes);
    if (isOffer) {
        // The size has to match the offer chosen above, so the speech size wins if there is one.
        addSize(m_speechGigabytes.value_or(m_modelGigabytes));
        // A failed download of the language model explains itself in place of the usual text. The
        // speech offer keeps its own text.
        if (modelFailure && !m_speechGigabytes) card.text = modelFailure(m_language);
    }
    // Nothing can be downloaded while the network is sealed, so the card says so and its action
    // stays empty. Other notices keep their action.
    if ((isOffer || isForPictures) && m_network == NetworkState::sealed) {
        card.text = localized(Key::errAirGapSealed);
    } else {
        card.action = localized(texts.action);
    }
}

void IslandModel::describeDownload(IslandCard& card) const {
    // A fraction that is not finite, as from 0 / 0, becomes 0. Clamping would let NaN through, and
    // rounding it has no defined result. The rest is held between 0 and 1: 0.456 is shown as 46%,
    // and 1.2 as 100%.
    double fraction = std::isfinite(m_download->fraction) ? std::clamp(m_download->fraction, 0.0, 1.0) : 0;
    QString percent = QString::number(std::lround(fraction * 100)) + "%";
    card.text = m_download->isLoading ? localized(Key::stModelLoading)
                                      : L10n::format(Key::stModelDownloading, m_language, {percent});
    card.detail = m_download->detail;
    card.fraction = m_download->isLoading ? 1 : fraction;
}

void IslandModel::explain() {
    // Without an explanation the text becomes empty, which also clears an earlier one.
    if (onExplain) set(m_explanation, onExplain(m_language).value_or(QString()));
}

// ---- What the person does

Task<> IslandModel::report(QPointer<IslandModel> model, Task<bool> action, Key done, Key failed) {
    // The model may be destroyed during this wait, so it is held by a guarded pointer and checked
    // again before use.
    bool succeeded = co_await action;
    if (model) model->show(model->localized(succeeded ? done : failed));
}

Task<> IslandModel::reportInsertion(QPointer<IslandModel> model, Task<Insertion> insertion,
                                    qsizetype length) {
    auto became = co_await insertion;
    if (!model) co_return;
    // If the text could not be seen to arrive, the message gives only the number typed and does
    // not claim success.
    if (became == Insertion::unseen)
        co_return model->show(L10n::format(Key::typedCount, model->m_language, {QString::number(length)}));
    model->show(model->localized(became == Insertion::seen ? Key::inserted : Key::stepFailed));
}

void IslandModel::noteRead(QUuid approval) {
    if (onRead) onRead(approval);
}

void IslandModel::approve(QUuid approval) {
    if (!onApprove) return show(localized(Key::tooSoonThumbsAgain));
    // The task reports later: a result of false shows the same message as a missing handler.
    spawn(report(this, onApprove(approval), Key::approved, Key::tooSoonThumbsAgain), "IslandModel::approve");
}

void IslandModel::deny(QUuid approval) {
    if (onDeny) onDeny(approval);
    show(localized(Key::denied));
}

void IslandModel::insert(const QString& text) {
    if (!onInsert) return show(localized(Key::stepFailed));
    auto plain = Markdown::plain(text);
    // The length is taken from the plain text, since that is what gets typed, not the Markdown.
    spawn(reportInsertion(this, onInsert(plain), Text::length(plain)), "IslandModel::insert");
}

void IslandModel::copy(const QString& text) {
    if (onCopy) onCopy(Markdown::plain(text));
    show(localized(Key::copied));
}

void IslandModel::openSource(int index) {
    auto* result = m_state.phaseAs<IslandState::Result>();
    // The card may have changed since the click, so both the result and the index are checked
    // again.
    if (!result || index < 0 || index >= int(result->sources.size())) return;
    // Goes through openLink(), so sources follow the same rule as links in the text.
    if (const auto& url = result->sources[index].url) openLink(url->toString());
}

void IslandModel::openLink(const QString& link) {
    QUrl url(link, QUrl::StrictMode);
    // Other links are ignored without a message: a link must parse strictly and be accepted by
    // Markdown::opens.
    if (Markdown::opens(url) && onOpenLink) onOpenLink(url);
}

void IslandModel::openChat() {
    if (onOpenChat) onOpenChat();
}

void IslandModel::closeChat() {
    if (onCloseChat) onCloseChat();
}

void IslandModel::answerYes() {
    // Dismissed first, so that a new phase started by the answer is not dismissed in its place.
    apply(IslandState::Dismiss{});
    if (onAnswerYes) onAnswerYes();
}

void IslandModel::stop() {
    if (onStop) onStop();
    apply(IslandState::Dismiss{});
    show(localized(Key::stopped));
}

void IslandModel::stopSpeaking() {
    if (onStopSpeaking) onStopSpeaking();
}

void IslandModel::dismiss() {
    apply(IslandState::Dismiss{});
    // The track goes away only once no other phase is left. If the dismissal brings up another
    // card, the track stays.
    if (m_state.phaseAs<IslandState::Idle>()) set(m_state.nowPlaying, std::nullopt);
}

void IslandModel::toggleLanguage() {
    if (onToggleLanguage) onToggleLanguage();
}

void IslandModel::putOffNotice() {
    // Clears just this notice, so another one that is waiting can take its place.
    if (auto notice = m_state.notice()) apply(IslandState::Clear{*notice});
}

void IslandModel::actOnNotice() {
    // The notice is not cleared here; it stays until an input to the state removes it.
    if (auto notice = m_state.notice(); notice && onNotice) onNotice(*notice);
}

void IslandModel::decideFocus(bool allow) {
    if (onFocusDecision) onFocusDecision(allow);
}

} // namespace orvane
