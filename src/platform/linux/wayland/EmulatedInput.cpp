/*
 * Turns calls for keys, buttons, pointer and wheel into binary messages on a socket, and keeps
 * track of what the desktop announces there. read() cuts the incoming bytes into messages and
 * hear() sorts them by object: first the greeting, then a connection, a seat and its devices, each
 * known only once it was announced. Input goes the other way through act(), which needs a running
 * device with the right part and otherwise sends nothing. Both directions share the devices under
 * m_mutex; send() and with() do not lock, so their callers must hold it.
 */
#include "platform/linux/wayland/EmulatedInput.h"

#include <QtEndian>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>

#include <sys/socket.h>

namespace orvane {

static const QString keyboard = "ei_keyboard", pointer = "ei_pointer_absolute", buttons = "ei_button",
                     wheel = "ei_scroll";
static constexpr quint32 firstVersion = 1;
static constexpr qsizetype headLength = 16;

namespace {

// A text in a message: its length, then its bytes and a zero, padded to a multiple of four.
struct Word {
    QByteArray text;
};

QDataStream& operator<<(QDataStream& stream, const Word& word) {
    auto padded = word.text + '\0';
    // The length counts the zero but not the padding: "ei_button" is sent with length 10 in 12
    // bytes.
    stream << quint32(padded.size());
    while (padded.size() % 4 != 0) padded += '\0';
    stream.writeRawData(padded.constData(), int(padded.size()));
    return stream;
}

QDataStream& operator>>(QDataStream& stream, Word& word) {
    quint32 length = 0;
    stream >> length;
    // Rounds up to include the padding, 10 to 12, and stops at the bytes in hand if the length
    // claims more.
    word.text.resize(std::min<qsizetype>((length + 3) / 4 * 4, stream.device()->bytesAvailable()));
    stream.readRawData(word.text.data(), int(word.text.size()));
    word.text.truncate(qsizetype(std::strlen(word.text.constData())));
    return stream;
}

template <class Value>
Value next(QDataStream& message) {
    Value value{};
    message >> value;
    return value;
}

void setFormat(QDataStream& stream) {
    stream.setByteOrder(QDataStream::ByteOrder(QSysInfo::ByteOrder));
    // Without this, QDataStream writes a float in eight bytes; the pointer's coordinates take
    // four.
    stream.setFloatingPointPrecision(QDataStream::SinglePrecision);
}

} // namespace

EmulatedInput::EmulatedInput(Descriptor socket)
    : m_socket(std::move(socket)), m_notifier(m_socket.fd, QSocketNotifier::Read) {
    connect(&m_notifier, &QSocketNotifier::activated, this, [this] { read(); });
}

template <class... Arguments>
void EmulatedInput::send(quint64 object, quint32 request, const Arguments&... arguments) {
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    setFormat(stream);
    stream << object << quint32(0) << request;
    static_cast<void>((stream << ... << arguments));
    // The length covers the head too and is known only now, so it replaces the zero after the
    // object's number: a key's message has 16 + 4 + 4 = 24 bytes.
    auto length = quint32(message.size());
    std::memcpy(message.data() + sizeof(object), &length, sizeof(length));
    ::send(m_socket.fd, message.constData(), size_t(message.size()), MSG_NOSIGNAL);
}

// ---- Events from the desktop

void EmulatedInput::read() {
    std::array<char, 4096> bytes;
    auto count = ::recv(m_socket.fd, bytes.data(), bytes.size(), MSG_DONTWAIT);
    if (count <= 0) {
        std::lock_guard lock(m_mutex);
        // A closed socket stays readable, so the notifier would fire without end. With no devices
        // left, isReady() turns false and input is dropped.
        m_notifier.setEnabled(false);
        m_devices.clear();
        return;
    }
    m_unread.append(bytes.data(), count);
    while (m_unread.size() >= headLength) {
        QDataStream message(m_unread);
        setFormat(message);
        auto object = next<quint64>(message);
        // The head is the least that a message can take. With a length of zero, nothing would be
        // removed and this loop would never end.
        auto length = std::max<qsizetype>(next<quint32>(message), headLength);
        if (m_unread.size() < length) return;
        auto event = next<quint32>(message);
        {
            std::lock_guard lock(m_mutex);
            hear(object, event, message);
        }
        m_unread.remove(0, length);
    }
}

void EmulatedInput::introduce() {
    constexpr quint32 version = 0, finish = 1, role = 2, name = 3, speaks = 4, sender = 2;
    constexpr quint64 greeting = 0;
    send(greeting, version, firstVersion);
    send(greeting, role, sender);
    send(greeting, name, Word{"Orvane"});
    for (const auto& kind : {QString("ei_connection"), QString("ei_callback"), QString("ei_pingpong"),
                             QString("ei_seat"), QString("ei_device"), keyboard, pointer, buttons, wheel})
        send(greeting, speaks, Word{kind.toUtf8()}, firstVersion);
    send(greeting, finish);
}

void EmulatedInput::hear(quint64 object, quint32 event, QDataStream& message) {
    if (object == 0) {
        constexpr quint32 version = 0, connection = 2;
        if (event == version) introduce();
        if (event != connection) return;
        next<quint32>(message);
        m_objects[next<quint64>(message)] = "ei_connection";
        return;
    }
    auto kind = m_objects.find(object);
    if (kind == m_objects.end()) return;
    if (kind->second == "ei_connection") {
        constexpr quint32 seat = 1, ping = 3, pong = 0;
        if (event == seat) m_objects[next<quint64>(message)] = "ei_seat";
        // The ping names a new object, and the answer goes to that one, not to the connection.
        if (event == ping) send(next<quint64>(message), pong, quint64(0));
    } else if (kind->second == "ei_seat") {
        constexpr quint32 ability = 2, done = 3, device = 4, bind = 1;
        if (event == ability) {
            auto mask = next<quint64>(message);
            QString name = next<Word>(message).text;
            // Each ability comes with its own mask. Those wanted are gathered here, 1 and 4 to 5,
            // and requested together once the seat is done.
            if (name == keyboard || name == pointer || name == buttons || name == wheel) m_abilities |= mask;
        }
        if (event == done) send(object, bind, m_abilities);
        if (event == device) m_objects[next<quint64>(message)] = "ei_device";
    } else if (kind->second == "ei_device") {
        // This may erase the entry that kind points to, so kind must not be used afterwards.
        hearOfDevice(object, event, message);
    } else if (kind->second == keyboard) {
        constexpr quint32 modifiers = 3;
        if (event != modifiers) return;
        // The layout is the fifth number of the event; the four before it are read and dropped.
        for (int passed = 0; passed < 4; ++passed) next<quint32>(message);
        m_layout = int(next<quint32>(message));
    }
}

void EmulatedInput::hearOfDevice(quint64 id, quint32 event, QDataStream& message) {
    constexpr quint32 gone = 0, screen = 4, part = 5, goesOn = 7, pauses = 8, start = 1;
    auto& device = m_devices[id];
    if (event == screen) {
        // Separate variables keep the order of reading; as arguments of one call, the four reads
        // could run in any order.
        auto x = next<quint32>(message), y = next<quint32>(message);
        auto width = next<quint32>(message), height = next<quint32>(message);
        device.screens.emplace_back(x, y, width, height);
    } else if (event == part) {
        auto object = next<quint64>(message);
        QString name = next<Word>(message).text;
        device.parts[name] = object;
        m_objects[object] = name;
    } else if (event == goesOn) {
        m_serial = next<quint32>(message);
        device.isOn = true;
        send(id, start, m_serial, ++m_turns);
    } else if (event == pauses) {
        device.isOn = false;
    } else if (event == gone) {
        // From here on, device refers to an erased entry and must not be used.
        m_devices.erase(id);
        m_objects.erase(id);
    }
}

// ---- Input to the desktop

EmulatedInput::Devices::const_iterator EmulatedInput::with(const QString& part) const {
    return std::ranges::find_if(m_devices, [&](const auto& device) {
        return device.second.isOn && device.second.parts.contains(part);
    });
}

template <class... Arguments>
void EmulatedInput::act(const QString& part, quint32 request, const Arguments&... arguments) {
    std::lock_guard lock(m_mutex);
    auto device = with(part);
    if (device == m_devices.end()) return;
    send(device->second.parts.at(part), request, arguments...);
    // The frame goes to the device, not to its part. The lock is held across both messages, so
    // that no other thread can put its own between them.
    constexpr quint32 frame = 3;
    auto now = std::chrono::steady_clock::now().time_since_epoch();
    send(device->first, frame, m_serial,
         quint64(std::chrono::duration_cast<std::chrono::microseconds>(now).count()));
}

bool EmulatedInput::isReady() const {
    std::lock_guard lock(m_mutex);
    // The three parts may belong to different devices. The wheel is not required, so turnWheel()
    // can do nothing even when this is true.
    return std::ranges::all_of(std::array{keyboard, pointer, buttons},
                               [this](const QString& part) { return with(part) != m_devices.end(); });
}

std::vector<QRectF> EmulatedInput::screens() const {
    std::lock_guard lock(m_mutex);
    auto device = with(pointer);
    return device == m_devices.end() ? std::vector<QRectF>() : device->second.screens;
}

int EmulatedInput::layout() const {
    std::lock_guard lock(m_mutex);
    return m_layout;
}

// Request 0 of every part releases it.
static constexpr quint32 firstAct = 1;

// QDataStream writes a bool as one byte, but the message needs four, hence the conversion.
void EmulatedInput::key(quint32 code, bool down) { act(keyboard, firstAct, code, quint32(down)); }

void EmulatedInput::button(quint32 code, bool down) { act(buttons, firstAct, code, quint32(down)); }

void EmulatedInput::movePointer(QPointF to) { act(pointer, firstAct, float(to.x()), float(to.y())); }

void EmulatedInput::turnWheel(int notches) {
    constexpr quint32 byNotches = 2;
    constexpr qint32 notch = 120;
    // The first number is for the horizontal direction; two notches away from the person send 0
    // and -240.
    act(wheel, byNotches, qint32(0), notch * notches);
}

} // namespace orvane
