// Where a model puts white space in its JSON: it does so alike each time.
#pragma once

#include <QByteArray>

#include <map>

namespace orvane {

class JsonLayout {
public:
    // From a reply, or from its beginning.
    void learn(QByteArrayView json);
    // What stands between two characters outside of texts. Where nothing is known yet: a blank after ":" and ",".
    QByteArray between(char before, char after) const;

private:
    std::map<std::pair<char, char>, QByteArray> m_blanks;
};

} // namespace orvane
