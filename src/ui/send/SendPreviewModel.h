// Shows the person what is about to be sent, deleted or paid in their name, before they decide. Every answer carries the id
// of the approval that was shown. Main thread.
//
//     preview.onHoldConfirm = [&](const QUuid& id) { return router.approvePreviewHold(id); };
//     if (auto shown = SendPreviewModel::preview(waiting)) preview.show(*shown, {.language = AppLanguage::vi});
#pragma once

#include "agent/AgentEvent.h"
#include "base/Lifetime.h"
#include "base/Task.h"
#include "safety/SendKind.h"
#include "ui/send/TimedQuestion.h"

#include <QIcon>
#include <QImage>
#include <QRectF>
#include <QUuid>
#include <QVariant>

#include <functional>

namespace orvane {

class SendPreviewModel : public TimedQuestion {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    // The content for the view, made by `draw`. The last one stays while its window leaves.
    Q_PROPERTY(QVariant preview READ drawn NOTIFY changed)
    // A picture of the place on the screen that the preview is about.
    Q_PROPERTY(QImage picture READ picture WRITE setPicture NOTIFY pictureChanged)
    // A thumbs-up to the camera confirms, and so does holding the button. Without a camera a click does.
    Q_PROPERTY(bool cameraUsable READ isCameraUsable NOTIFY changed)
    Q_PROPERTY(bool cameraDark READ isCameraDark WRITE setCameraDark NOTIFY cameraDarkChanged)
    // `ready`: the time to read is over and all of it was read. `readiness`: how much of that time is over, up to 1.
    Q_PROPERTY(bool ready READ isReady NOTIFY readinessChanged)
    Q_PROPERTY(double readiness READ readiness NOTIFY readinessChanged)
    Q_PROPERTY(bool holding READ isHolding NOTIFY holdChanged)
    Q_PROPERTY(double holdProgress READ holdProgress NOTIFY holdChanged)
    // `knowsFinger`: a fingerprint confirms as well as the held button. `awaitsFinger`: the reader waits for it.
    Q_PROPERTY(bool knowsFinger READ knowsFinger WRITE setKnowsFinger NOTIFY fingerChanged)
    Q_PROPERTY(bool awaitsFinger READ awaitsFinger NOTIFY fingerChanged)

public:
    struct Attachment {
        QString name;
        // The path, if Orvane attached the file for this request.
        std::optional<QString> path;
        bool operator==(const Attachment&) const = default;
    };
    struct Preview {
        // The id of the approval that the preview answers.
        QUuid requestID;
        SendKind kind = SendKind::message;
        QString summary;
        // For an action, the control that is pressed.
        QString recipients;
        std::optional<QString> subject;
        // The sender, if there are several to choose from.
        QString from;
        QString body;
        QString app;
        QString window;
        // Only for a web page.
        QString site;
        // On the screen, in global points.
        std::optional<QRectF> area;
        std::vector<Attachment> attachments;
        // When the same was sent before: "09:12".
        std::optional<QString> alreadySent;
        // When its button was pressed without any sign that the message went out.
        std::optional<QString> pressedBefore;
        bool firstTime = false;
        bool airGapSealed = false;
        // Replaces the title of the kind.
        std::optional<L10n::Key> actionTitleKey;
        bool operator==(const Preview&) const = default;
    };
    // The full paths of the files that were attached in the request, by name.
    using AttachedFiles = std::map<QString, QString>;

    // Nothing if the call does not say what it sends: then nobody may approve it.
    static std::optional<Preview> preview(const AgentEvent::AwaitingApproval& waiting,
                                          const AttachedFiles& attached = {});
    // The text that is spoken to the person.
    static QString spoken(const Preview& preview, AppLanguage language, bool camera);

    explicit SendPreviewModel(Clock& clock) : TimedQuestion(clock) {}

    // The person has seen everything that will be sent.
    std::function<void(const QUuid&)> onRead;
    // The person's answer. If it does not count, nothing changes, and they may try again.
    std::function<void(const QUuid&)> onSendButton, onHoldConfirm, onCancel;
    // Waits for a finger, and returns whether it is the person's.
    std::function<Task<bool>(std::stop_token stop)> onRecognise;

    struct Terms {
        AppLanguage language = AppLanguage::en;
        bool cameraUsable = false;
        // The time to read before a yes counts, and the time limit for the answer.
        Duration deliberation = 1500ms;
        Duration timeout = 120s;
        QIcon appIcon{};
    };
    // Replaces the preview that is shown, if any.
    void show(Preview preview, Terms terms);
    void clear();

    const std::optional<Preview>& preview() const { return m_preview; }
    QVariant drawn() const { return m_drawn; }
    const QImage& picture() const { return m_picture; }
    void setPicture(const QImage& picture);
    bool isCameraUsable() const { return m_cameraUsable; }
    bool isCameraDark() const { return m_cameraDark; }
    void setCameraDark(bool dark);
    bool isReady() const { return readiness() >= 1 && m_wasRead; }
    double readiness() const;
    bool isHolding() const { return m_holdSteps > 0; }
    double holdProgress() const;
    bool knowsFinger() const { return m_knowsFinger; }
    void setKnowsFinger(bool knows);
    bool awaitsFinger() const { return m_finger.has_value(); }

    // The person has seen the preview to its end.
    Q_INVOKABLE void noteRead();
    // The button is held down for 33 steps of 30 ms.
    Q_INVOKABLE void startHolding();
    Q_INVOKABLE void cancelHolding();
    // Screen readers call this, because they cannot hold a button.
    Q_INVOKABLE void confirmHeld();
    // A second call ends the wait.
    Q_INVOKABLE void askForFinger();
    Q_INVOKABLE void confirm();
    Q_INVOKABLE void cancel();

Q_SIGNALS:
    void changed();
    void pictureChanged();
    void cameraDarkChanged();
    void readinessChanged();
    void holdChanged();
    void fingerChanged();

private:
    QVariantMap draw(const QIcon& appIcon) const;
    QVariantList notes() const;
    void getReady();
    void hold();
    Task<> awaitFinger(std::stop_token stop);
    void forgetFinger();
    void answer(const std::function<void(const QUuid&)>& how);

    std::optional<Preview> m_preview;
    QVariant m_drawn;
    QImage m_picture;
    bool m_cameraUsable = false;
    bool m_cameraDark = false;
    Duration m_shownAt{0}, m_deliberation{0};
    bool m_wasRead = false;
    Subscription m_reading;
    // Counted from 1 while the button is held.
    int m_holdSteps = 0;
    Subscription m_hold;
    bool m_knowsFinger = false;
    // Set while a finger is awaited.
    std::optional<Lifetime> m_finger;
};

} // namespace orvane
