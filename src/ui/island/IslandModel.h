// What the island shows, decided from its state; what the person does there goes to the
// functions that its owner sets. Main thread.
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

// How the island colours what Orvane is doing.
struct IslandMood {
    enum Mood { Listening, Thinking, Approval, Question, Music, None };

    // Around the glow and along the line; the first is the last again, so that they close.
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
    // Why the request that failed took its way; empty until the person asks.
    Q_PROPERTY(QString explanation READ explanation NOTIFY changed)
    Q_PROPERTY(bool canExplain READ canExplain NOTIFY changed)
    // What opens the chat from anywhere: "Alt+Space". Empty where there is none.
    Q_PROPERTY(QString chatKey MEMBER m_chatKey NOTIFY changed)
    // The person can answer by voice.
    Q_PROPERTY(bool canListen MEMBER m_canListen NOTIFY changed)
    // A window of ours waits for the person's answer: what the button says that leads there. Empty while none does.
    Q_PROPERTY(QString openQuestion READ openQuestion NOTIFY changed)
    // Somebody can type into the person's app.
    Q_PROPERTY(bool canInsert READ canInsert NOTIFY changed)

public:
    struct ModelDownloadProgress {
        double fraction = 0;
        // "1.0 / 4.0 GB · 2.0 MB/s"
        QString detail;
        // It is being loaded into memory; the download is over.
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

    // The owner's side. What is not set does nothing, but that approving and inserting then fail.
    std::function<Task<bool>(QUuid approval)> onApprove;
    std::function<void(QUuid approval)> onRead, onDeny;
    // Not every app lets anybody see whether the text stands there.
    enum class Insertion { seen, unseen, failed };
    std::function<Task<Insertion>(QString text)> onInsert;
    std::function<void(QString text)> onCopy;
    // Only web pages and letters come here.
    std::function<void(QUrl url)> onOpenLink;
    std::function<void()> onOpenChat, onCloseChat, onAnswerYes, onStop, onStopSpeaking, onToggleLanguage;
    std::function<void(IslandState::Notice)> onNotice;
    std::function<void(bool allow)> onFocusDecision;
    std::function<void(QString text, AccessibilityAnnouncer::Priority priority)> onAnnounce;
    // Why the request whose failure is shown took its way, in that language; nothing while nobody knows.
    std::function<std::optional<QString>(AppLanguage language)> onExplain;
    // Why the language model could not be had the last time; stands in its offer. Empty when nothing failed.
    std::function<QString(AppLanguage language)> modelFailure;

    // The one way in which the state changes.
    void apply(const IslandState::Input& input);
    const IslandState& state() const { return m_state; }

    void updateNotch(QSizeF size, bool hasNotch);
    void updateScreenSize(QSizeF size);
    void setModelDownload(std::optional<ModelDownloadProgress> progress);
    // How much there is to fetch.
    void setModelSize(double gigabytes);
    // The models that are offered are those for speech, and so large; nothing for the language model.
    void offerSpeechModels(std::optional<double> gigabytes);
    void setPendingFocusRequest(std::optional<FocusRequest> request);
    // A window asks the person something for as long as the subscription lasts. It has not taken the keyboard from their
    // app; `goThere` gives it to that window.
    Subscription addQuestion(L10n::Key title, std::function<void()> goThere);
    void setChatOpen(bool open);
    void setPeeking(bool peeking);
    // Another window of ours tells the person what is missing: what the island has to say of it waits.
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
    // The largest that the island can become on this screen.
    QSizeF maxSize() const { return m_sizes.most(); }

    // For the views.
    const IslandCard& card() const { return m_card; }
    // A function, since a view that reads a property of this kind goes on seeing its present value: a card that
    // leaves must keep its own.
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
    // All of its text was before the person.
    Q_INVOKABLE void noteRead(QUuid approval);
    Q_INVOKABLE void approve(QUuid approval);
    Q_INVOKABLE void deny(QUuid approval);
    Q_INVOKABLE void insert(const QString& text);
    Q_INVOKABLE void copy(const QString& text);
    Q_INVOKABLE void openSource(int index);
    Q_INVOKABLE void openLink(const QString& link);
    Q_INVOKABLE void openChat();
    Q_INVOKABLE void closeChat();
    // To the newest.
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
    // Waits for what the owner does and says how it went.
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
    // What is shown is how a request ended, and nothing else that failed.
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
