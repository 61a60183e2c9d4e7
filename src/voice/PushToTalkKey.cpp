/*
 * Turns a held key into the begin and end of talking: a press starts a 350 ms timer, and a release
 * cancels it or, once it has fired, ends the talk.
 */
#include "voice/PushToTalkKey.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

void PushToTalkKey::start(const QString& purpose) {
    m_key.take(
        {Qt::CTRL | Qt::ALT | Qt::Key_M}, purpose, [this] { pressed(); }, [this] { released(); });
    OrvaneLog::voice.info(key().get() ? "[PushToTalk] Hold Ctrl+Alt+M to talk."
                                      : "[PushToTalk] The key to talk with is taken.");
}

void PushToTalkKey::pressed() {
    m_pending = m_clock.after(350ms, [this] {
        m_isHolding = true;
        if (onBegin) onBegin();
    });
}

void PushToTalkKey::released() {
    m_pending.end();
    // The flag is cleared before the call, so stop after a release does not call onEnd again.
    if (std::exchange(m_isHolding, false) && onEnd) onEnd();
}

void PushToTalkKey::stop() {
    m_key.letGo();
    released();
}

} // namespace orvane
