// Decides from its state what the island shows, and passes what the person does to functions of the owner. Main thread.
//
//     IslandModel island(clock, AppLanguage::vi);
//     island.onStop = [&] { client.stopAll(); };
//     island.apply(IslandState::Event{event});
#pragma once

#include "foundation/L10n.h"
#include "foundation/NetworkGate.h"
#include "ui/island/IslandSizes.h"
#include "ui/window/AccessibilityAnnouncer.h"

#include <QColor>
#include <QPointer>
#include <QSizeF>
#include <QVariant>
#include <QtQml/qqmlregistration.h>

namespace orvane {

// The colours of the island for what Orvane is doing.
struct IslandMood {
    enum Mood { Listening, Thinking, Approval, Question, Music, None };

    // The colours around the island. The last equals the first, so that they form a circle.
    static QList<QColor> colors(Mood mood);
    // Seconds for one turn.
    static double period(Mood mood);
};

class IslandModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    Q_PROPERTY(QSizeF size READ size NOTIFY sizeChanged)
    Q_PROPERTY(bool hasNotch READ hasNotch NOTIFY changed)
    Q_PROPERTY(QSizeF notchSize READ notchSize NOTIFY changed)
    Q_PROPERTY(double topInset READ topInset NOTIFY changed)
    // Empty while there is no mood to show.
    Q_PROPERTY(QList<QColor> moodColors READ moodColors NOTIFY changed)
    Q_PROPERTY(double moodPeriod READ moodPeriod NOTIFY changed)
    Q_PROPERTY(QString languageLabel READ languageLabel NOTIFY changed)
    Q_PROPERTY(QString networkText READ networkText NOTIFY changed)
    // Empty while online.
    Q_PROPERTY(QString networkIcon READ networkIcon NOTIFY changed)
    Q_PROPERTY(QColor networkColor READ networkColor NOTIFY changed)
    Q_PROPERTY(QString feedback READ feedback NOTIFY changed)
    Q_PROPERTY(bool handTracked READ handTracked NOTIFY changed)
    Q_PROPERTY(bool speaking READ isSpeaking NOTIFY changed)
    Q_PROPERTY(double listeningLevel READ listeningLevel NOTIFY listeningLevelChanged)
    // Explains the failed request; empty until the person asks.
    Q_PROPERTY(QString explanation READ explanation NOTIFY changed)
    Q_PROPERTY(bool canExplain READ canExplain NOTIFY changed)
    // The key that opens the chat from anywhere: "Alt+Space". Empty without one.
    Q_PROPERTY(QString chatKey MEMBER m_chatKey NOTIFY changed)
    // The person can answer by voice.
    Q_PROPERTY(bool canListen MEMBER m_canListen NOTIFY changed)
    // The text of the button that leads to another window with a question. Empty without such a window.
    Q_PROPERTY(QString openQuestion READ openQuestion NOTIFY changed)
    // Orvane can type into the person's app.
    Q_PROPERTY(bool canInsert READ canInsert NOTIFY changed)

public:
    struct ModelDownloadProgress {
        double fraction = 0;
        // "1.0 / 4.0 GB · 2.0 MB/s"
        QString detail;
        // The download is over, and the model is being loaded into memory.
        bool isLoading = false;
        bool operator==(const ModelDownloadProgress&) const = default;
    };
    // The assistant asks to use the screen for an action in another app.
    struct FocusRequest {
        QUuid id;
        QString targetAppName;
        QString reason;
        bool operator==(const FocusRequest&) const = default;
    };

    IslandModel(Clock& clock, AppLanguage language);

    // The owner sets these. An action without its function does nothing, but approving and inserting then fail.
    std::function<Task<bool>(QUuid approval)> onApprove;
    std::function<void(QUuid approval)> onRead, onDeny;
    // In some apps Orvane cannot see whether the text was inserted.
    enum class Insertion { seen, unseen, failed };
    std::function<Task<Insertion>(QString text)> onInsert;
    std::function<void(QString text)> onCopy;
    // Called only for web and mail addresses.
    std::function<void(QUrl url)> onOpenLink;
    std::function<void()> onOpenChat, onCloseChat, onAnswerYes, onStop, onStopSpeaking, onToggleLanguage;
    std::function<void(IslandState::Notice)> onNotice;
    std::function<void(bool allow)> onFocusDecision;
    std::function<void(QString text, AccessibilityAnnouncer::Priority priority)> onAnnounce;
    // Explains the failed request in that language; nothing if there is no explanation.
    std::function<std::optional<QString>(AppLanguage language)> onExplain;
    // Why the language model could not be fetched or loaded the last time, for its offer. Empty if nothing failed.
    std::function<QString(AppLanguage language)> modelFailure;

    // The only way to change the state.
    void apply(const IslandState::Input& input);
    const IslandState& state() const { return m_state; }

    void updateNotch(QSizeF size, bool hasNotch);
    void updateScreenSize(QSizeF size);
    void setModelDownload(std::optional<ModelDownloadProgress> progress);
    // The size of the download.
    void setModelSize(double gigabytes);
    // Offers speech models of this size; without a size, the language model.
    void offerSpeechModels(std::optional<double> gigabytes);
    void setPendingFocusRequest(std::optional<FocusRequest> request);
    // A window asks the person something while the subscription lasts. `goThere` gives that window the keyboard.
    Subscription addQuestion(L10n::Key title, std::function<void()> goThere);
    void setChatOpen(bool open);
    void setPeeking(bool peeking);
    // Holds notices back while another window of ours shows what is missing.
    void setNoticesWait(bool wait);
    void setLanguage(AppLanguage language);
    void setNetwork(NetworkState network);
    void setChatKey(const QString& key);
    void setCanListen(bool can);
    void setHandTracked(bool tracked);
    void setSpeaking(bool speaking);
    void setListeningLevel(double level);
    void show(const QString& feedback);

    AppLanguage language() const { return m_language; }
    bool chatOpen() const { return m_chatOpen; }
    bool isPeeking() const { return m_peeking; }
    bool isVisible() const { return !size().isNull(); }
    QSizeF screenSize() const { return m_sizes.screen(); }
    // The largest size of the island on this screen.
    QSizeF maxSize() const { return m_sizes.most(); }

    // For the views.
    const IslandCard& card() const { return m_card; }
    // Not a property, because a view would follow its changes, but a card that leaves must keep its values.
    Q_INVOKABLE QVariant currentCard() const { return QVariant::fromValue(m_card); }
    QSizeF size() const { return m_sizes.of(m_card); }
    bool hasNotch() const { return m_sizes.hasNotch(); }
    QSizeF notchSize() const { return m_sizes.notch(); }
    double topInset() const { return m_sizes.topInset(); }
    IslandMood::Mood mood() const;
    QList<QColor> moodColors() const { return IslandMood::colors(mood()); }
    double moodPeriod() const { return IslandMood::period(mood()); }
    QString languageLabel() const;
    QString networkText() const;
    QString networkIcon() const;
    QColor networkColor() const;
    QString feedback() const { return m_feedback; }
    bool handTracked() const { return m_handTracked; }
    bool isSpeaking() const { return m_speaking; }
    double listeningLevel() const { return m_listeningLevel; }
    QString explanation() const { return m_explanation; }
    bool canExplain() const { return onExplain && m_explanation.isEmpty() && m_endsRequest; }
    bool canInsert() const { return bool(onInsert); }
    QString openQuestion() const;

    Q_INVOKABLE void setHovering(bool hovering);
    Q_INVOKABLE void setCardContentHeight(double height);
    Q_INVOKABLE void setChatContentHeight(double height);
    // The person has seen all of its text.
    Q_INVOKABLE void noteRead(QUuid approval);
    Q_INVOKABLE void approve(QUuid approval);
    Q_INVOKABLE void deny(QUuid approval);
    Q_INVOKABLE void insert(const QString& text);
    Q_INVOKABLE void copy(const QString& text);
    Q_INVOKABLE void openSource(int index);
    Q_INVOKABLE void openLink(const QString& link);
    Q_INVOKABLE void openChat();
    Q_INVOKABLE void closeChat();
    // Goes to the newest question.
    Q_INVOKABLE void goToQuestion();
    Q_INVOKABLE void answerYes();
    Q_INVOKABLE void stop();
    Q_INVOKABLE void stopSpeaking();
    Q_INVOKABLE void dismiss();
    Q_INVOKABLE void toggleLanguage();
    Q_INVOKABLE void putOffNotice();
    Q_INVOKABLE void actOnNotice();
    Q_INVOKABLE void decideFocus(bool allow);
    Q_INVOKABLE void explain();

Q_SIGNALS:
    void cardChanged();
    void sizeChanged();
    void changed();
    void listeningLevelChanged();

private:
    template <class Value>
    void set(Value& member, std::type_identity_t<Value> value);
    QString localized(L10n::Key key) const { return L10n::text(key, m_language); }
    void refresh();
    IslandCard describe() const;
    IslandCard::Kind kind() const;
    QString cardKey() const;
    QString text() const;
    void describeSteps(IslandCard& card) const;
    void describeNotice(IslandCard& card) const;
    void describeDownload(IslandCard& card) const;
    std::optional<Duration> lifetime() const;
    void scheduleExpiry();
    void flashTrackBanner();
    void announcePhase();
    // These wait for the owner's action and show how it went.
    static Task<> reportInsertion(QPointer<IslandModel> model, Task<Insertion> insertion, qsizetype length);
    static Task<> report(QPointer<IslandModel> model, Task<bool> action, L10n::Key done, L10n::Key failed);

    Clock& m_clock;

    IslandState m_state;
    IslandCard m_card;
    AppLanguage m_language;
    NetworkState m_network = NetworkState::online;
    IslandSizes m_sizes;
    bool m_canListen = false;
    bool m_handTracked = false;
    bool m_hovering = false;
    bool m_speaking = false;
    bool m_chatOpen = false;
    bool m_peeking = false;
    bool m_noticesWait = false;
    bool m_showsTrackBanner = false;
    double m_listeningLevel = 0;
    QString m_chatKey;
    QString m_feedback;
    QString m_explanation;
    // The card shows the end of a request, not another failure.
    bool m_endsRequest = false;
    std::optional<ModelDownloadProgress> m_download;
    double m_modelGigabytes = 0;
    std::optional<double> m_speechGigabytes;
    std::optional<FocusRequest> m_focusRequest;
    struct OpenQuestion {
        L10n::Key title;
        std::function<void()> goThere;
    };
    // The newest is the last.
    std::map<int, OpenQuestion> m_questions;
    int m_nextQuestion = 0;

    // Each ends the present phase, banner or feedback when its time is over.
    Subscription m_expiry, m_bannerEnd, m_feedbackEnd;
};

} // namespace orvane
