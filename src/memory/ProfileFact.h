// One sentence about the person, to tell a changed fact from a new one: "Shoe size is 43" replaces "Shoe size is 42"
// and leaves "The door code is 8265" alone. In doubt both stay.
#pragma once

#include <QStringList>

namespace orvane {

class ProfileFact {
public:
    // `label` says what the model filed it under: "default_browser", or only "me".
    ProfileFact(const QString& label, const QString& text);

    bool changes(const ProfileFact& older) const;

private:
    // All meaningful words. In "Shoe size is 42" the topic is "Shoe size" and the value is "42".
    QStringList m_words, m_topic, m_value;
    bool m_saysNow = false;
};

} // namespace orvane
