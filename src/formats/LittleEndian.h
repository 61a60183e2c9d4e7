// Reads numbers from an untrusted file, at any offset that the file names. Beyond its end they are 0.
#pragma once

#include <QByteArrayView>
#include <QtEndian>

#include <algorithm>

namespace orvane {

class LittleEndian {
public:
    explicit LittleEndian(QByteArrayView bytes) : m_bytes(bytes) {}

    quint8 u8(qint64 at) const { return number<quint8>(at); }
    quint16 u16(qint64 at) const { return number<quint16>(at); }
    quint32 u32(qint64 at) const { return number<quint32>(at); }
    quint64 u64(qint64 at) const { return number<quint64>(at); }

    qint64 size() const { return m_bytes.size(); }
    // Shorter where the file ends.
    QByteArrayView slice(qint64 at, qint64 size) const {
        auto start = std::clamp<qint64>(at, 0, m_bytes.size());
        return m_bytes.sliced(start, std::clamp<qint64>(size, 0, m_bytes.size() - start));
    }

private:
    template <class Number>
    Number number(qint64 at) const {
        if (at < 0 || at + qint64(sizeof(Number)) > m_bytes.size()) return 0;
        return qFromLittleEndian<Number>(m_bytes.data() + at);
    }
    QByteArrayView m_bytes;
};

} // namespace orvane
