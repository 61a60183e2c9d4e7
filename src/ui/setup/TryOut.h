// The page on which the person tries their voice and their thumb. What has worked once stays so until the setup closes.
// Main thread.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/settings/WorkingPermissions.h"

#include <QtQml/qqmlregistration.h>

namespace orvane {

class TryOut : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("")
    Q_PROPERTY(Voice voice READ voice NOTIFY changed)
    Q_PROPERTY(Thumb thumb READ thumb NOTIFY changed)
    // Of the microphone, from 0 to 1.
    Q_PROPERTY(double level READ level NOTIFY levelChanged)
    // Of the speech models on their way.
    Q_PROPERTY(double progress READ progress NOTIFY changed)

public:
    enum class Voice { NoMicrophone, Heard, NoModel, ModelOnItsWay, Starting, Waiting };
    Q_ENUM(Voice)
    enum class Thumb { NoCamera, Seen, Searching, Holding, Untried };
    Q_ENUM(Thumb)

    TryOut(OrvaneCore& core, WorkingPermissions& permissions);
    ~TryOut() override { setShown(false); }

    // Who listens, once somebody does. Must outlive this.
    void listenWith(SpokenRequests& requests);
    // The person is at this page, or no longer.
    void setShown(bool shown);

    // The camera is needed for it, or no longer.
    std::function<void(bool needed)> onCameraTest;
    Q_INVOKABLE void startCameraTest();
    Q_INVOKABLE void stopCameraTest();
    // What the camera sees meanwhile.
    void setHandSeen(bool seen);
    void seeThumb();

    Voice voice() const;
    Thumb thumb() const;
    double level() const;
    double progress() const { return m_core.models.state().speechProgress; }

Q_SIGNALS:
    void changed();
    void levelChanged();

private:
    void follow(bool isListening);

    OrvaneCore& m_core;
    WorkingPermissions& m_permissions;
    SpokenRequests* m_requests = nullptr;
    bool m_isShown = false;
    bool m_hasHeardName = false, m_hasSeenThumb = false;
    bool m_isTestingThumb = false, m_isHandSeen = false;
    std::vector<Subscription> m_subscriptions;
};

} // namespace orvane
