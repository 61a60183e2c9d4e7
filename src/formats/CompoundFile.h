// The container of Office documents before 2007, a small file system. Data outside the file counts as missing.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

namespace orvane {

class CompoundFile {
public:
    // Nothing when it is no such file. The bytes must outlive it.
    static std::optional<CompoundFile> open(QByteArrayView file);

    // The whole stream of that name ("WordDocument"); nothing when there is none.
    std::optional<QByteArray> stream(const QString& name) const;

private:
    struct Entry {
        QString name;
        quint32 start = 0;
        qint64 size = 0;
    };
    // The sectors of a chain, one after the other.
    QByteArray chain(quint32 start) const;
    QByteArrayView sector(quint32 number) const;

    QByteArrayView m_file;
    qsizetype m_sectorSize = 512;
    qsizetype m_smallSize = 64;
    // Smaller streams are kept in small sectors, within a stream of the root.
    qint64 m_smallBelow = 4096;
    // The next sector after each one.
    std::vector<quint32> m_next, m_nextSmall;
    QByteArray m_smallSectors;
    std::vector<Entry> m_entries;
};

} // namespace orvane
