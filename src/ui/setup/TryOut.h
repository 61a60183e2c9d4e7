// The page to try the voice and the thumb. A test that worked once stays so until the setup closes. Main thread.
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
    // The loudness at the microphone, from 0 to 1.
    Q_PROPERTY(double level READ level NOTIFY levelChanged)
    // The progress of the speech models' download.
    Q_PROPERTY(double progress READ progress NOTIFY changed)

public:
    enum class Voice { NoMicrophone, Heard, NoModel, ModelOnItsWay, Starting, Waiting };
    Q_ENUM(Voice)
    enum class Thumb { NoCamera, Seen, Searching, Holding, Untried };
    Q_ENUM(Thumb)

    TryOut(OrvaneCore& core, WorkingPermissions& permissions);
    ~TryOut() override { setShown(false); }

    // Call this once Orvane can listen. `requests` must outlive this object.
    void listenWith(SpokenRequests& requests);
    // Whether the person is at this page.
    void setShown(bool shown);

    // Tells whether the test needs the camera.
    std::function<void(bool needed)> onCameraTest;
    Q_INVOKABLE void startCameraTest();
    Q_INVOKABLE void stopCameraTest();
    // Call these with what the camera sees during the test.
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
