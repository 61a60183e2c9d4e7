// One group of a key file, the format in which desktops describe apps, accounts and more:
//
//     [Desktop Entry]
//     Name=Notes
//     Name[vi]=Ghi chú
#pragma once

#include <QString>

#include <map>

namespace orvane {

class KeyGroup {
public:
    KeyGroup(const QByteArray& text, const QString& name);

    bool exists() const { return m_exists; }
    QString value(const QString& key) const;
    // "Name[vi]" before "Name", on a Vietnamese desktop.
    QString localized(const QString& key) const;

private:
    bool m_exists = false;
    std::map<QString, QString> m_entries;
};

} // namespace orvane
