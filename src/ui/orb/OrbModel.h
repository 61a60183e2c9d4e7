// The state of Orvane that the orb shows. Main thread.
#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

#include <utility>

namespace orvane {

// Holds what the orb shows and tells listeners when it changes. The setters all go through `set`,
// and one signal serves the three properties, so a listener reads back whichever values it needs.
class OrbModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    // The loudness of the voice that Orvane hears, 0 to 1.
    Q_PROPERTY(float loudness READ loudness WRITE setLoudness NOTIFY changed)
    Q_PROPERTY(bool thinking READ isThinking WRITE setThinking NOTIFY changed)
    Q_PROPERTY(bool speaking READ isSpeaking WRITE setSpeaking NOTIFY changed)

public:
    using QObject::QObject;

    float loudness() const { return m_loudness; }
    // The range is not enforced here. `OrbRenderer::advance` caps the value at 1.
    void setLoudness(float loudness) { set(m_loudness, loudness); }
    bool isThinking() const { return m_thinking; }
    void setThinking(bool thinking) { set(m_thinking, thinking); }
    bool isSpeaking() const { return m_speaking; }
    void setSpeaking(bool speaking) { set(m_speaking, speaking); }

Q_SIGNALS:
    void changed();

private:
    template <class Value>
    void set(Value& member, Value value) {
        // The new value is stored before the signal, so listeners already read it. Setting 0.5
        // twice in a row signals once.
        if (std::exchange(member, value) != value) Q_EMIT changed();
    }

    float m_loudness = 0;
    bool m_thinking = false;
    bool m_speaking = false;
};

} // namespace orvane
