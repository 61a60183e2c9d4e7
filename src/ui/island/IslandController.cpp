/*
 * Connects the island's model to its window and to the desktop around it. Changes of language,
 * network, displays and model downloads flow into the model through subscriptions, and changes of
 * the model's size come back as a new clickable area. The window is built by the first layout that
 * finds a screen, so the methods that use it check for it first. Opening the chat lets the window
 * take the keyboard, and closing it hands the keyboard back to the remembered app.
 */
#include "ui/island/IslandController.h"

#include "foundation/Announcements.h"
#include "foundation/Figures.h"

namespace orvane {

IslandController::IslandController(IslandModel& island, ChatModel& chat, Surroundings surroundings)
    : m_island(island), m_chat(chat), m_around(surroundings) {
    island.onToggleLanguage = [this] { m_around.language.toggle(); };
    island.onCloseChat = [this] { closeChat(); };
    island.onAnnounce = AccessibilityAnnouncer::announce;
    // The clickable area follows the island's size, so it has to be set again whenever that
    // changes.
    connect(&island, &IslandModel::sizeChanged, this, [this] { takeClicks(); });

    auto setLanguage = [this](AppLanguage language) { m_island.setLanguage(language); };
    // The current value is set by hand before observing, so the model is right from the start and
    // not only after the first change.
    setLanguage(m_around.language.language());
    m_island.setNetwork(m_around.airGap.networkState());
    m_subscriptions.push_back(m_around.language.observe(setLanguage));
    m_subscriptions.push_back(
        m_around.airGap.observe([this](NetworkState network) { m_island.setNetwork(network); }));
    // The island stays on its screen as long as that exists.
    m_subscriptions.push_back(m_around.displays.changed.connect(
        [this] { relayout(m_geometry ? std::optional(m_geometry->notch.center()) : std::nullopt); }));
    m_subscriptions.push_back(
        m_around.displays.pointerMoved.connect([this](QPointF pointer) { pointerMoved(pointer); }));
    auto release = [this](const JsonObject&) {
        // Another part of the app may ask for the keyboard while the island does not have it; then
        // an open chat stays open.
        if (m_window && m_window->isActive()) closeChat();
    };
    m_subscriptions.push_back(m_around.notifications.observe(Announcement::orvaneReleaseKeyboard, release));
    if (m_around.models) {
        auto show = [this](const ModelStatus::State& models) {
            m_island.setModelSize(models.gigabytes);
            m_island.setModelDownload(progress(models, m_around.language.language()));
        };
        show(m_around.models->state());
        m_subscriptions.push_back(m_around.models->observe(show));
    }
    // Comes last, because building the window needs the model already filled. Without a pointer,
    // the choice of screen is left to NotchGeometry::current.
    relayout({});
}

std::optional<IslandModel::ModelDownloadProgress> IslandController::progress(const ModelStatus::State& models,
                                                                             AppLanguage language) {
    const auto& phase = models.phase;
    // Loading comes after the download, so it reports a full bar with no detail. Any other phase
    // without a download gives nothing, which removes the card.
    if (!models.isDownloading()) {
        if (phase.kind != ModelStatus::Phase::Kind::loading) return std::nullopt;
        return IslandModel::ModelDownloadProgress{1, {}, true};
    }
    auto number = [language](double value) { return Figures::number(value, 1, language); };
    // Binary units, 1024³ and 1024² bytes: 3221225472 bytes received are shown as 3 GB.
    constexpr double gigabyte = 1073741824, megabyte = 1048576;
    QStringList detail;
    if (phase.received && phase.total && !models.speechDownloading)
        detail += number(*phase.received / gigabyte) + " / " + number(*phase.total / gigabyte) + " GB";
    // An unknown speed counts as 0, and a speed of 0 is left out rather than shown.
    if (models.bytesPerSecond.value_or(0) > 0) detail += number(*models.bytesPerSecond / megabyte) + " MB/s";
    if (models.secondsLeft)
        detail += L10n::format(L10n::Key::stSecondsLeft, language, {timeLeft(*models.secondsLeft, language)});
    return IslandModel::ModelDownloadProgress{models.fraction(), detail.join(" · "), false};
}

QString IslandController::timeLeft(double seconds, AppLanguage language) {
    // The cap keeps a huge estimate, even an infinite one, within the range of the integer.
    auto whole = qint64(std::min(seconds, 1e9));
    // 7500 s gives 2 h and 125 % 60 = 5 min; 725 s gives 12 min and 5 s.
    if (whole > 3600)
        return L10n::format(L10n::Key::timeHoursMinutes, language, {whole / 3600, whole / 60 % 60});
    return L10n::format(L10n::Key::timeMinutesSeconds, language, {whole / 60, whole % 60});
}

void IslandController::relayout(std::optional<QPointF> pointer) {
    auto geometry = NotchGeometry::current(m_around.displays.all(), pointer);
    // With no screen, the last geometry and window stay as they are until displays change again.
    if (!geometry) return;
    m_geometry = geometry;
    m_island.updateNotch(geometry->notch.size(), geometry->hasNotch);
    m_island.updateScreenSize(geometry->display.visible.size());
    if (!m_window) buildWindow();
    // The window takes the largest size the island can have, so the island can grow inside it
    // without the window being resized. The sizes of notch and screen must reach the model first.
    m_window->setGeometry(geometry->windowFrame(m_island.maxSize()).toRect());
    takeClicks();
}

void IslandController::buildWindow() {
    m_window =
        std::make_unique<KeyablePanel>(m_around.engine, m_around.displays,
                                       KeyablePanel::View{"island/IslandPanel",
                                                          {{"island", QVariant::fromValue(&m_island)},
                                                           {"chat", QVariant::fromValue(&m_chat)},
                                                           {"blursBehind", KeyablePanel::blursBehind()}}});
    m_window->setTitle("Orvane");
    // Closes only the chat, so that a card which waits for the person stays visible.
    m_window->onClose = [this] { closeChat(); };
    // The view's property is read once here, for the window's first appearance.
    m_window->setVisible(m_window->view().property("present").toBool());

    // The person has turned to another window.
    connect(m_window.get(), &QWindow::activeChanged, this, [this] {
        // The keyboard is not handed to the remembered app here, since the person has already
        // chosen another window. If closeChat() caused the change, the chat is already marked
        // closed and nothing is left to do.
        if (m_window->isActive() || !m_island.chatOpen()) return;
        m_island.setChatOpen(false);
        m_window->setAllowsKey(false);
    });
}

QRectF IslandController::islandRect() const {
    QSizeF size = m_island.size();
    // Centred at the top edge: an island 400 wide in a window 1000 wide starts at x = 300.
    return QRectF(QPointF((m_window->width() - size.width()) / 2, 0), size);
}

void IslandController::takeClicks() {
    if (m_window) m_window->setSolidArea(islandRect(), 20);
}

void IslandController::pointerMoved(QPointF pointer) {
    if (!m_geometry) return;
    // The island changes screens with the pointer only while idle, so a card or an open chat does
    // not jump away.
    bool idle = !m_island.chatOpen() && m_island.state().phaseAs<IslandState::Idle>();
    if (idle && !m_geometry->display.bounds.contains(pointer)) {
        auto there = NotchGeometry::current(m_around.displays.all(), pointer);
        if (there && there->callingArea().contains(pointer)) relayout(pointer);
    }
    bool onIsland = m_island.isVisible() && islandRect().translated(m_window->position()).contains(pointer);
    bool called = m_geometry->hasNotch && m_geometry->callingArea().contains(pointer);
    // Only the area at the notch starts peeking, but the whole island keeps it going. Otherwise
    // the island would close as soon as the pointer moved from the notch down onto the card.
    m_island.setPeeking(called || (m_island.isPeeking() && onIsland));
}

void IslandController::openChat() {
    // The layout comes first, so that the chat opens on the pointer's screen and a missing window
    // can still be built.
    relayout(m_around.displays.pointer());
    m_island.setChatOpen(true);
    if (!m_window) return;
    m_window->setAllowsKey(true);
    m_window->bringToFront();
}

void IslandController::closeChat() {
    m_island.setChatOpen(false);
    if (!m_window) return;
    // Read before the window loses its right to the keyboard, which may make it inactive. If the
    // person was already working elsewhere, no app is brought forward.
    bool hadKeyboard = m_window->isActive();
    m_window->setAllowsKey(false);
    if (auto app = m_around.focus.target(); app && hadKeyboard) m_around.apps.activate(*app);
}

void IslandController::toggleChat() {
    if (m_island.chatOpen()) {
        closeChat();
    } else {
        openChat();
    }
}

} // namespace orvane
