/*
 * Turns text into sound with a separate synthesizer program and plays it through the sound server.
 * Text and sound pass through files in memory, so the whole utterance is ready before playing
 * starts. Sound holds those bytes and reads its format from their header, and Playing feeds them
 * to a stream as the server makes room. Both requests run on one worker, and the echo canceller is
 * told when speech begins and ends.
 */
#include "platform/linux/LinuxSpeechOutput.h"

#include "base/Descriptor.h"
#include "platform/linux/ChildProcess.h"

#include <QFileInfo>
#include <QtEndian>

#include <cmath>
#include <csignal>
#include <map>
#include <poll.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>

namespace orvane {

namespace {

constexpr auto synthesizer = "/usr/bin/espeak-ng";

// A file in memory keeps the text private: every account can read a program's arguments.
Descriptor memoryFile() {
    Descriptor file(::memfd_create("speech", MFD_CLOEXEC));
    if (file.fd < 0) throw Error::fromErrno("Could not make room for speech");
    return file;
}

// Runs the synthesizer, which takes some milliseconds, and returns all that it wrote.
QByteArray synthesize(std::vector<QString> arguments, const QString& text = {}) {
    if (!QFileInfo(synthesizer).isExecutable())
        throw Error("speech", 0, "Nothing can speak here: espeak-ng is not installed.");
    auto input = memoryFile(), output = memoryFile();
    auto bytes = text.toUtf8();
    // Writing at a fixed position leaves the file's own offset at 0, where the child starts to
    // read.
    if (::pwrite(input.fd, bytes.data(), size_t(bytes.size()), 0) != bytes.size())
        throw Error::fromErrno("Could not hand over the text");
    const Command command{
        .program = synthesizer, .arguments = std::move(arguments), .errors = Command::Errors::dropped};
    int pid = startChild(command, output.fd, input.fd);
    // This descriptor becomes readable when the child ends, which lets poll wait for it with a
    // limit.
    Descriptor ended(int(::syscall(SYS_pidfd_open, pid, 0)));
    pollfd waiting{.fd = ended.fd, .events = POLLIN};
    // The negative number kills the child's whole process group. The child's number cannot pass to
    // another process before waitpid has collected it.
    if (::poll(&waiting, 1, 10'000) <= 0) ::kill(-pid, SIGKILL);
    int status = 0;
    ::waitpid(pid, &status, 0);
    // Not zero after an error code and after a signal, so a child killed for taking too long ends
    // here too.
    if (status != 0) throw Error("speech", 0, "The text could not be spoken.");
    // The end's position is the size. Reading from position 0 then ignores where the child left
    // the shared offset.
    QByteArray result(::lseek(output.fd, 0, SEEK_END), Qt::Uninitialized);
    auto count = ::pread(output.fd, result.data(), size_t(result.size()), 0);
    return result.first(std::max<qsizetype>(count, 0));
}

// "en-us" in the list is "en-US" everywhere else.
QString languageTag(const QString& code) {
    // Only a second part of two letters is a country: "en-gb-scotland" becomes "en-GB-scotland",
    // while "en-029" stays.
    auto parts = code.split('-');
    if (parts.size() > 1 && parts[1].size() == 2) parts[1] = parts[1].toUpper();
    return parts.join('-');
}

// The voice's name in its own language. The synthesizer has only English names.
QString nameOf(const QString& given, const QString& file) {
    static const std::map<QString, QString> vietnamese{
        {"aav/vi", "Miền Bắc"}, {"aav/vi-VN-x-central", "Miền Trung"}, {"aav/vi-VN-x-south", "Miền Nam"}};
    auto own = vietnamese.find(file);
    return own == vietnamese.end() ? QString(given).replace('_', ' ') : own->second;
}

// Turns each line of the synthesizer's table, after its heading, into a voice. The file serves as
// the id, which comes back as the utterance's voice.
std::vector<SpeechOutput::Voice> installedVoices() {
    std::vector<SpeechOutput::Voice> voices;
    for (const auto& line : QString::fromUtf8(synthesize({"--voices"})).split('\n').mid(1)) {
        // Priority, language, sex, name, file.
        auto fields = line.simplified().split(' ');
        // Skips the empty line at the end and whatever else lacks a file column.
        if (fields.size() < 5) continue;
        const auto& file = fields[4];
        // These voices sound better, but are listed even if their recordings are not installed.
        bool isRecorded = file.startsWith("mb/mb-");
        // "mb/mb-en1" becomes "en1", whose recording is looked for at /usr/share/mbrola/en1/en1.
        auto sounds = file.mid(6);
        if (isRecorded && !QFileInfo::exists("/usr/share/mbrola/" + sounds + "/" + sounds)) continue;
        voices.push_back({.id = file,
                          .name = nameOf(fields[3], file),
                          .language = languageTag(fields[1]),
                          .quality = isRecorded ? 2 : 1});
    }
    return voices;
}

// Sound as the synthesizer writes it: a header, then 16-bit samples.
struct Sound {
    QByteArray bytes;
    static constexpr qsizetype header = 44;

    explicit Sound(const SpeechOutput::Utterance& utterance) {
        // From 80 to 400 words a minute, 175 in the middle.
        auto speed = 175 * std::exp2(2.4f * (std::clamp(utterance.rate, 0.0f, 1.0f) - 0.5f));
        // A pitch of 1 becomes 50, and from 1.98 on it stays at 99.
        auto pitch = std::clamp(50 * utterance.pitch, 0.0f, 99.0f);
        bytes = synthesize({"-v", utterance.voice, "-s", QString::number(int(speed)), "-p",
                            QString::number(int(pitch)), "-z", "--stdin", "--stdout"},
                           utterance.text);
        // Both rate() and length() rely on a whole header.
        if (bytes.size() < header) throw Error("speech", 0, "The text could not be spoken.");
    }
    // A WAV header keeps the sample rate in the four bytes from 24 on.
    uint32_t rate() const { return qFromLittleEndian<quint32>(bytes.constData() + 24); }
    Duration length() const {
        // Two bytes make a sample: 44100 bytes after the header at a rate of 22050 last one
        // second. A rate of 0 counts as 1 to avoid dividing by zero.
        return std::chrono::microseconds(1'000'000 * (bytes.size() - header) / 2 / std::max(rate(), 1u));
    }
};

// Owns one stream on the server's connection. It only refers to the server and the sound, so both
// must outlive it.
class Playing {
public:
    Playing(SoundServer& server, const Sound& sound, const char* output) : m_server(server), m_sound(sound) {
        const pa_sample_spec format{.format = PA_SAMPLE_S16LE, .rate = sound.rate(), .channels = 1};
        m_stream = pa_stream_new(server.context(), "Voice", &format, nullptr);
        if (m_stream && connect(output)) return;
        // The destructor does not run for an object whose constructor throws, so the stream is
        // released here.
        end();
        throw Error("sound", 0, "There is no sound output.");
    }
    // A copy would release the same stream twice.
    Playing(const Playing&) = delete;
    ~Playing() { end(); }

    void finish() {
        auto limit = m_sound.length() + 5s;
        // The condition does the work: each time it is checked, it writes what fits. It also holds
        // once the stream has failed, so that the wait ends, and isRunning() below tells the two
        // cases apart.
        auto written = [this] { return write() || !isRunning(); };
        if (!m_server.waitUntil(written, limit) || !isRunning()
            || !m_server.finish(pa_stream_drain(m_stream, nullptr, nullptr), limit))
            throw Error("sound", 0, "The sound output has gone.");
    }

private:
    bool isRunning() const { return pa_stream_get_state(m_stream) == PA_STREAM_READY; }
    bool connect(const char* output) {
        // Buffers 0.4 seconds: more would delay a stop, and less could break off while other programs work.
        constexpr uint32_t anySize = uint32_t(-1);
        const pa_buffer_attr buffer{.maxlength = anySize,
                                    .tlength = m_sound.rate() * 2 * 2 / 5,
                                    .prebuf = anySize,
                                    .minreq = anySize,
                                    .fragsize = anySize};
        // Connecting only starts here. The stream then leaves the creating state either ready or
        // failed, and only ready counts.
        return pa_stream_connect_playback(m_stream, output, &buffer, PA_STREAM_ADJUST_LATENCY, nullptr,
                                          nullptr)
                   == 0
               && m_server.waitUntil([this] { return pa_stream_get_state(m_stream) != PA_STREAM_CREATING; })
               && isRunning();
    }
    // Writes as much as there is room for. True once everything is written.
    bool write() {
        auto room = pa_stream_writable_size(m_stream);
        // The library reports an error as size_t(-1). It counts as no room, not as a huge one.
        auto count = std::min(qsizetype(room == size_t(-1) ? 0 : room), m_sound.bytes.size() - m_written);
        if (count > 0) {
            // Without a function to free the data, the library copies it before returning.
            pa_stream_write(m_stream, m_sound.bytes.constData() + m_written, size_t(count), nullptr, 0,
                            PA_SEEK_RELATIVE);
            m_written += count;
        }
        return m_written == m_sound.bytes.size();
    }
    // Silent at once: what the server still has is dropped with the stream.
    void end() {
        if (!m_stream) return;
        pa_stream_disconnect(m_stream);
        pa_stream_unref(m_stream);
    }

    SoundServer& m_server;
    const Sound& m_sound;
    pa_stream* m_stream = nullptr;
    // Starts behind the header, which would otherwise be played as noise.
    qsizetype m_written = Sound::header;
};

} // namespace

Task<std::vector<SpeechOutput::Voice>> LinuxSpeechOutput::voices() {
    return m_worker.run([]() -> std::vector<Voice> {
        try {
            // Without a working synthesizer there are simply no voices, while say() reports the
            // reason.
            return installedVoices();
        } catch (const Error&) {
            return {};
        }
    });
}

Task<> LinuxSpeechOutput::say(Utterance utterance, std::stop_token stop) {
    return m_worker.run(
        [this, utterance = std::move(utterance), stop] {
            // Synthesizing comes first, so a failure there touches neither the sound server nor
            // the echo canceller.
            Sound sound(utterance);
            SoundServer server(stop);
            if (!server.isConnected()) throw Error("sound", 0, "No sound service runs.");
            // The echo canceller must hear this output too.
            auto* output = m_canceller.beginSpeech(server);
            // Declared after the server, so it runs while the connection still exists, and also
            // when playing throws.
            auto end = qScopeGuard([this] { m_canceller.endSpeech(); });
            Playing(server, sound, output).finish();
        },
        stop);
}

} // namespace orvane
