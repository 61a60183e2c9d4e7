// What is about to leave the computer in the person's name, or be deleted or paid, as they see it before they decide.
// Every answer goes back under the id of the approval that was shown. Main thread.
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

    // What the view draws, as `draw` puts it together. The last one stays while its window leaves.
    Q_PROPERTY(QVariant preview READ drawn NOTIFY changed)
    // Of the place on the screen that it is about.
    Q_PROPERTY(QImage picture READ picture WRITE setPicture NOTIFY pictureChanged)
    // A thumbs-up to the camera confirms, and so does holding the button. Without a camera a click does.
    Q_PROPERTY(bool cameraUsable READ isCameraUsable NOTIFY changed)
    Q_PROPERTY(bool cameraDark READ isCameraDark WRITE setCameraDark NOTIFY cameraDarkChanged)
    // The time to read is over and all of it was read; and how much of that time is over, up to 1.
    Q_PROPERTY(bool ready READ isReady NOTIFY readinessChanged)
    Q_PROPERTY(double readiness READ readiness NOTIFY readinessChanged)
    Q_PROPERTY(bool holding READ isHolding NOTIFY holdChanged)
    Q_PROPERTY(double holdProgress READ holdProgress NOTIFY holdChanged)
    // A finger on the computer's reader confirms as well as the held button; and that is being waited for.
    Q_PROPERTY(bool knowsFinger READ knowsFinger WRITE setKnowsFinger NOTIFY fingerChanged)
    Q_PROPERTY(bool awaitsFinger READ awaitsFinger NOTIFY fingerChanged)

public:
    struct Attachment {
        QString name;
        // Where it lies, when Orvane attached it for this request.
        std::optional<QString> path;
        bool operator==(const Attachment&) const = default;
    };
    struct Preview {
        // Of the approval that it answers.
        QUuid requestID;
        SendKind kind = SendKind::message;
        // Of what is sent, in a sentence.
        QString summary;
        // Of an action: the control that is pressed.
        QString recipients;
        std::optional<QString> subject;
        // The sender, where there are several.
        QString from;
        QString body;
        QString app;
        QString window;
        // Of a web page.
        QString site;
        // On the screen, in global points.
        std::optional<QRectF> area;
        std::vector<Attachment> attachments;
        // When the same was sent before: "09:12".
        std::optional<QString> alreadySent;
        // When its button was pressed and nothing showed that it went.
        std::optional<QString> pressedBefore;
        bool firstTime = false;
        bool airGapSealed = false;
        // In place of the kind's own.
        std::optional<L10n::Key> actionTitleKey;
        bool operator==(const Preview&) const = default;
    };
    // The full paths of the files that were attached in the request, by name.
    using AttachedFiles = std::map<QString, QString>;

    // Nothing when the call does not say what it sends: then nobody may approve it.
    static std::optional<Preview> preview(const AgentEvent::AwaitingApproval& waiting,
                                          const AttachedFiles& attached = {});
    // For those who hear it and do not see it.
    static QString spoken(const Preview& preview, AppLanguage language, bool camera);

    explicit SendPreviewModel(Clock& clock) : TimedQuestion(clock) {}

    // All that goes out was before the person.
    std::function<void(const QUuid&)> onRead;
    // Their answer. One that does not count changes nothing: they may try again.
    std::function<void(const QUuid&)> onSendButton, onHoldConfirm, onCancel;
    // Waits for a finger, and says whether it is the person's.
    std::function<Task<bool>(std::stop_token stop)> onRecognise;

    struct Terms {
        AppLanguage language = AppLanguage::en;
        bool cameraUsable = false;
        // What the person is given to read before a yes counts, and how long it is waited for.
        Duration deliberation = 1500ms;
        Duration timeout = 120s;
        // Of the app that sends.
        QIcon appIcon{};
    };
    // In place of the preview that is shown, if any.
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

    // The view has shown it to its end.
    Q_INVOKABLE void noteRead();
    // The button is held down for 33 steps of 30 ms.
    Q_INVOKABLE void startHolding();
    Q_INVOKABLE void cancelHolding();
    // For those who cannot hold a button: their screen reader presses it.
    Q_INVOKABLE void confirmHeld();
    // Pressed once more, nobody waits any longer.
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
    // While one is awaited.
    std::optional<Lifetime> m_finger;
};

} // namespace orvane
