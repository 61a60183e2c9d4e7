// How a model usually writes its JSON: where it puts white space, and which values it leaves empty.
#pragma once

#include <QByteArray>

#include <map>

namespace orvane {

class JsonLayout {
public:
    // `json` is a reply, or the beginning of one.
    void learn(QByteArrayView json);
    // Learns from a typical reply, which counts until the model has shown its own habits.
    void expect(QByteArrayView json);
    // The white space between two characters outside of texts. By default a blank after ":" and ",".
    QByteArray between(char before, char after) const;
    // The usual rest of the value at the end of `json`: "", [] or false for one that is usually empty, [" for a list
    // that is not. Nothing otherwise.
    QByteArray usualValue(QByteArrayView json) const;

private:
    std::map<std::pair<char, char>, QByteArray> m_blanks;
    std::map<QByteArray, bool> m_isEmpty;
};

} // namespace orvane
