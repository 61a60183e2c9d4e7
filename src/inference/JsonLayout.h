// How a model usually writes its JSON: where it puts white space, and which values it leaves empty.
#pragma once

#include <QByteArray>

#include <map>

namespace orvane {

class JsonLayout {
public:
    // From a reply, or from its beginning.
    void learn(QByteArrayView json);
    // From what a reply usually looks like: this counts until the model has shown its own way.
    void expect(QByteArrayView json);
    // What stands between two characters outside of texts. Where nothing is known yet: a blank after ":" and ",".
    QByteArray between(char before, char after) const;
    // How a value goes on that `json` has just begun: "", [] or false when it is usually empty, [" for a list that is
    // not. Nothing otherwise.
    QByteArray usualValue(QByteArrayView json) const;

private:
    std::map<std::pair<char, char>, QByteArray> m_blanks;
    std::map<QByteArray, bool> m_isEmpty;
};

} // namespace orvane
