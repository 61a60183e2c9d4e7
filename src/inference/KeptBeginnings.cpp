/*
 * Stores the state of a model's cache in files, each under the tokens it was read from, and finds
 * the longest with which a prompt begins. The constructor indexes this model's files by their
 * tokens; the state is read and checked only in load. keep lists a new entry at once and leaves
 * the writing to a worker, so load drains that worker before it opens a file. An entry may outlive
 * its file, for instance after a failed write; load then drops it.
 */
#include "inference/KeptBeginnings.h"

#include "base/Crypto.h"
#include "base/Files.h"
#include "foundation/OrvaneLog.h"

#include <QDir>
#include <QFile>
#include <QStorageInfo>
#include <QtEndian>

#include <algorithm>
#include <filesystem>
#include <future>

namespace orvane {

// Each file takes 30 to 120 MB. The oldest are deleted first.
static constexpr int maxFiles = 12;
// The last free space on the disk belongs to the person.
static constexpr qint64 leastFreeBytes = qint64(4) << 30;

// File format: digest of everything behind it, digest of the model's key, number of tokens, tokens, state.
static constexpr qsizetype digestSize = 32, headerSize = 2 * digestSize + 4;

// Hashes four parts in parallel, since a request may be waiting, and then their digests.
static QByteArray digestOf(QByteArrayView bytes) {
    std::vector<std::future<QByteArray>> parts;
    // The added 1 keeps the parts to four at most and the step above zero: 10 bytes split into 3,
    // 3, 3 and 1. Another split would give another digest, and files already written would no
    // longer match.
    const qsizetype most = bytes.size() / 4 + 1;
    for (qsizetype from = 0; from < bytes.size(); from += most) {
        auto part = bytes.sliced(from, std::min(most, bytes.size() - from));
        parts.push_back(std::async(std::launch::async, [part] { return Crypto::sha256(part); }));
    }
    QByteArray digests;
    for (auto& part : parts) digests += part.get();
    return Crypto::sha256(digests);
}

static std::vector<int> tokensIn(QByteArrayView bytes, qsizetype count) {
    std::vector<int> tokens;
    for (qsizetype i = 0; i < count; ++i) tokens.push_back(qFromLittleEndian<qint32>(bytes.data() + 4 * i));
    return tokens;
}

KeptBeginnings::KeptBeginnings(QString folder, QByteArray model)
    : m_folder(std::move(folder)), m_model(model.isEmpty() ? model : Crypto::sha256(model)) {
    if (m_model.isEmpty()) return;
    for (const auto& entry : QDir(m_folder).entryInfoList({"*.read"}, QDir::Files)) {
        QFile file(entry.filePath());
        if (!file.open(QFile::ReadOnly)) continue;
        auto header = file.read(headerSize);
        if (header.size() < headerSize || header.mid(digestSize, digestSize) != m_model) continue;
        auto count = qFromLittleEndian<quint32>(header.constData() + 2 * digestSize);
        // The count comes from the file, so it is held against the file's size before the tokens
        // are read: 100 bytes leave room for 8 behind the 68 of the header.
        if (count > (file.size() - headerSize) / 4) continue;
        auto tokens = file.read(4 * qint64(count));
        if (tokens.size() == 4 * qint64(count)) m_files.push_back({file.fileName(), tokensIn(tokens, count)});
    }
}

std::vector<KeptBeginnings::File>::const_iterator KeptBeginnings::find(std::span<const int> prompt) const {
    auto longest = m_files.end();
    for (auto file = m_files.begin(); file != m_files.end(); ++file) {
        const auto& tokens = file->tokens;
        // Only a beginning that matches in full counts. The sizes are compared first, since
        // std::equal reads as many tokens of the prompt as the file has.
        if (tokens.size() > prompt.size() || !std::equal(tokens.begin(), tokens.end(), prompt.begin()))
            continue;
        if (longest == m_files.end() || tokens.size() > longest->tokens.size()) longest = file;
    }
    return longest;
}

int KeptBeginnings::longest(std::span<const int> prompt) const {
    auto file = find(prompt);
    return file == m_files.end() ? 0 : int(file->tokens.size());
}

void KeptBeginnings::load(std::span<const int> prompt, ModelCache& cache) {
    auto file = find(prompt);
    if (file == m_files.end()) return;
    // The file may still be on its way to the disk.
    m_writing.drain();
    QFile onDisk(file->path);
    // Stays empty when the file cannot be opened or mapped; the size check below then fails before
    // any slice is taken.
    QByteArrayView bytes;
    // Files are only ever written whole, so this one cannot shrink while it is mapped.
    if (onDisk.open(QFile::ReadOnly))
        if (auto* start = onDisk.map(0, onDisk.size())) bytes = {start, onDisk.size()};
    auto count = qsizetype(file->tokens.size());
    // The runtime ends the program when a state is truncated, and accepts a corrupted one.
    bool isWhole = bytes.size() > headerSize + 4 * count
                   && digestOf(bytes.sliced(digestSize)) == bytes.first(digestSize);
    if (isWhole && cache.readState(file->tokens, bytes.sliced(headerSize + 4 * count))) {
        // write deletes by this time, so a beginning in use counts as new. A failure here only
        // makes it look older.
        std::error_code ignored;
        std::filesystem::last_write_time(QFile::encodeName(file->path).toStdString(),
                                         std::filesystem::file_time_type::clock::now(), ignored);
        return;
    }
    OrvaneLog::model.warning("[Model] A kept beginning could not be used and is read again.");
    Files::remove(file->path);
    m_files.erase(file);
}

static void write(const QString& folder, const QString& path, QByteArray bytes) {
    // Fills the 32 bytes that keep left at zero, and covers all that follows them, the model's
    // digest and the tokens included.
    auto digest = digestOf(QByteArrayView(bytes).sliced(digestSize));
    std::ranges::copy(digest, bytes.begin());
    try {
        Files::makeFolder(folder);
        if (QStorageInfo(folder).bytesAvailable() < leastFreeBytes) return;
        Files::write(path, bytes);
    } catch (const Error& error) {
        OrvaneLog::model.warning("[Model] " + error.description);
    }
    // Sorted with the newest first, so those from the thirteenth on go, whichever model they
    // belong to.
    auto files = QDir(folder).entryInfoList({"*.read"}, QDir::Files, QDir::Time);
    for (qsizetype i = maxFiles; i < files.size(); ++i) Files::remove(files[i].filePath());
}

void KeptBeginnings::keep(const ModelCache& cache) {
    const auto& tokens = cache.tokens();
    // longest gives the full length only if exactly these tokens are kept already; an empty cache,
    // with 0 on both sides, returns here too.
    if (m_model.isEmpty() || longest(tokens) == int(tokens.size())) return;
    QByteArray bytes(digestSize, 0);
    bytes += m_model;
    auto add = [&bytes](quint32 number) {
        number = qToLittleEndian(number);
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
    };
    add(quint32(tokens.size()));
    for (int token : tokens) add(quint32(token));
    // Taken before the state is added, so the name depends on the model and the tokens alone, and
    // the same beginning gets the same file.
    auto name = QString::fromLatin1(Crypto::sha256(bytes).first(12).toHex());
    cache.writeState(bytes);
    if (bytes.size() == headerSize + 4 * qsizetype(tokens.size())) return;
    auto path = m_folder + "/" + name + ".read";
    m_files.push_back({path, tokens});
    // The task owns copies of all it needs, so the worker does not touch m_files.
    m_writing.post([folder = m_folder, path, bytes = std::move(bytes)]() mutable {
        write(folder, path, std::move(bytes));
    });
}

} // namespace orvane
