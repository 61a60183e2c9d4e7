// What one sentence about the person says, to tell a fact that has changed from another one: "Shoe size is 43" takes the place
// of "Shoe size is 42" and leaves "The door code is 8265" alone. In doubt both stay.
#pragma once

#include <QStringList>

namespace orvane {

class ProfileFact {
public:
    // `label` says what the model filed it under: "default_browser", or only "me".
    ProfileFact(const QString& label, const QString& text);

    bool changes(const ProfileFact& older) const;

private:
    // All that say something; of "Shoe size is 42" also what is said, and of what.
    QStringList m_words, m_topic, m_value;
    bool m_saysNow = false;
};

} // namespace orvane
