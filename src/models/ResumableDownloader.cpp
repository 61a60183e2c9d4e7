#include "models/ResumableDownloader.h"

#include "base/Crypto.h"
#include "base/Files.h"
#include "foundation/HttpReply.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStorageInfo>

#include <sys/stat.h>
#include <unistd.h>

namespace orvane {

using Kind = ResumableDownloaderError::Kind;

// Reports a full disk as the system itself would, so that people read the same message.
ResumableDownloaderError::ResumableDownloaderError(Kind kind, const QString& description)
    : Error(kind == Kind::insufficientDiskSpace ? "posix" : "download",
            kind == Kind::insufficientDiskSpace ? ENOSPC : int(kind), description),
      kind(kind) {}

// The data so far, with its digest. The worker uses it while it writes, otherwise the main thread.
class ResumableDownloader::PartialFile {
public:
    // Continues the file that an earlier attempt left.
    PartialFile(const QString& path, const std::stop_token& stop) : m_file(path) {
        if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered) || !m_digest->addRest(m_file, stop))
            fail();
    }

    // An attempt that brought no data leaves no file.
    ~PartialFile() {
        if (size() == 0) m_file.remove();
    }

    qint64 size() const { return m_file.size(); }

    void startAgain() {
        if (!m_file.resize(0) || !m_file.seek(0)) fail();
        m_digest.emplace();
    }
    void add(const QByteArray& bytes) {
        checkIsThere();
        if (m_file.write(bytes) != bytes.size()) fail();
        m_digest->add(bytes);
    }
    // Makes sure that the file has reached the disk, and returns its digest.
    QString finish() {
        checkIsThere();
        if (::fsync(m_file.handle()) != 0) throw Error::fromErrno("Could not write " + m_file.fileName());
        return QString::fromLatin1(m_digest->finish().toHex());
    }

private:
    // If the file is deleted meanwhile, the rest would be fetched for nothing.
    void checkIsThere() const {
        struct stat file {};
        if (::fstat(m_file.handle(), &file) == 0 && file.st_nlink == 0)
            throw Error("download", 0, "The download was deleted while it ran.");
    }
    [[noreturn]] void fail() const {
        throw Error("download", 0, "Could not write " + m_file.fileName() + ": " + m_file.errorString());
    }

    QFile m_file;
    std::optional<Crypto::Sha256> m_digest{std::in_place};
};

namespace {

void checkSpace(const QString& destination, qint64 required) {
    auto available = ResumableDownloader::availableDiskBytes(destination);
    if (!available || *available >= required) return;
    throw ResumableDownloaderError(
        Kind::insufficientDiskSpace,
        QString("Insufficient disk space: need %1 bytes, available %2 bytes.").arg(required).arg(*available));
}

bool sameDigest(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

// The digest of a file that need not be fetched again; empty where only its size was expected.
std::optional<QString> finishedBefore(const ResumableDownloader::Request& request,
                                      const std::stop_token& stop) {
    if (!QFileInfo::exists(request.destination)) return {};
    if (request.expectedSha256.isEmpty()) {
        return QFileInfo(request.destination).size() == request.expectedSize ? std::optional<QString>("")
                                                                             : std::nullopt;
    }
    auto digest = Crypto::sha256OfFile(request.destination, stop);
    return digest && sameDigest(*digest, request.expectedSha256) ? digest : std::nullopt;
}

// Where the body belongs in the file, and the file's full length if the server tells it.
struct Body {
    qint64 start = 0;
    std::optional<qint64> total;
};

// Nothing when the server sends another part of the file than it was asked for.
std::optional<Body> bodyOf(const HttpReply& reply, qint64 existing) {
    auto status = reply.status();
    if (!status) reply.throwNetworkError();
    if (!status) throw ResumableDownloaderError(Kind::invalidResponse, "Invalid HTTP response.");

    auto length = reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (status == 200) return Body{0, length > 0 ? std::optional(length) : std::nullopt};
    if (status != 206) {
        throw ResumableDownloaderError(Kind::httpStatus, QString("HTTP status %1.").arg(*status));
    }
    static const QRegularExpression form(R"(^bytes (\d+)-\d*/\s*(\d*))");
    auto range = form.match(QString::fromLatin1(reply->rawHeader("Content-Range")));
    if (range.hasMatch() && range.captured(1).toLongLong() != existing) return {};
    if (!range.captured(2).isEmpty()) return Body{existing, range.captured(2).toLongLong()};
    return Body{existing, length > 0 ? std::optional(existing + length) : std::nullopt};
}

} // namespace

std::optional<qint64> ResumableDownloader::availableDiskBytes(const QString& path) {
    QStorageInfo disk(QFileInfo::exists(path) ? path : QFileInfo(path).absolutePath());
    if (!disk.isValid() || disk.bytesAvailable() < 0) return {};
    return disk.bytesAvailable();
}

Task<QString> ResumableDownloader::download(Request request, std::stop_token stop) {
    const auto partialPath = incompletePath(request.destination);
    std::optional<QString> before;
    std::shared_ptr<PartialFile> file;
    co_await m_disk.run([&] {
        Files::makeFolder(QFileInfo(request.destination).absolutePath());
        before = finishedBefore(request, stop);
        if (!before) file = std::make_shared<PartialFile>(partialPath, stop);
    });
    if (before) co_return *before;

    // Nothing is left to fetch when an earlier attempt ended between the last byte and the renaming.
    if (request.expectedSize && file->size() > *request.expectedSize) file->startAgain();
    if (file->size() == 0 || file->size() != request.expectedSize) co_await fetch(request, file, stop);

    qint64 size = file->size();
    if (size != request.expectedSize.value_or(size)) {
        throw ResumableDownloaderError(
            Kind::sizeMismatch,
            QString("Size mismatch: expected %1 bytes, got %2 bytes.").arg(*request.expectedSize).arg(size));
    }
    auto digest = co_await m_disk.run([&] { return file->finish(); });
    if (!request.expectedSha256.isEmpty() && !sameDigest(digest, request.expectedSha256)) {
        Files::remove(partialPath);
        throw ResumableDownloaderError(Kind::checksumMismatch, "Checksum mismatch: expected "
                                                                   + request.expectedSha256 + ", got "
                                                                   + digest + ".");
    }
    if (::rename(QFile::encodeName(partialPath), QFile::encodeName(request.destination)) != 0) {
        throw Error::fromErrno("Could not replace " + request.destination);
    }
    co_return digest;
}

Task<> ResumableDownloader::fetch(const Request& request, std::shared_ptr<PartialFile> file,
                                  std::stop_token stop) {
    const qint64 existing = file->size();
    if (request.expectedSize) {
        checkSpace(request.destination, request.reserveHeadroomBytes + *request.expectedSize - existing);
    }
    QNetworkRequest wanted(request.source);
    wanted.setTransferTimeout(60'000);
    // No compression, so that a range means the same bytes each time.
    wanted.setRawHeader("Accept-Encoding", "identity");
    if (existing) wanted.setRawHeader("Range", "bytes=" + QByteArray::number(existing) + "-");
    HttpReply reply(m_network.get(wanted));
    reply->setReadBufferSize(8 << 20);
    co_await reply.readable(stop);

    std::optional<Body> body;
    try {
        body = bodyOf(reply, existing);
    } catch (const ResumableDownloaderError&) {
        // The next attempt starts from the beginning.
        if (existing && reply.status() == 416) file->startAgain();
        throw;
    }
    if (!body && !existing) throw ResumableDownloaderError(Kind::invalidResponse, "Invalid HTTP response.");
    if (!body || body->start != existing) file->startAgain();
    if (!body) {
        reply->abort();
        co_return co_await fetch(request, file, stop);
    }
    const auto total = body->total ? body->total : request.expectedSize;
    if (total) checkSpace(request.destination, request.reserveHeadroomBytes + *total - body->start);

    const auto started = m_clock.steady();
    auto reported = started;
    auto report = [&] {
        reported = m_clock.steady();
        if (!request.onProgress) return;
        qint64 received = file->size();
        double rate = double(received - body->start) / std::max(seconds(reported - started), 0.05);
        request.onProgress({.received = received, .total = total, .bytesPerSecond = rate});
    };
    while (true) {
        co_await reply.readable(stop);
        auto bytes = reply->read(1 << 20);
        if (bytes.isEmpty() && reply->isFinished()) break;
        if (total && file->size() + bytes.size() > *total) {
            // This is not the file that was announced.
            file->startAgain();
            throw ResumableDownloaderError(
                Kind::sizeMismatch,
                QString("Size mismatch: more than the expected %1 bytes came.").arg(*total));
        }
        // Without the stop token: once this function has ended, nothing may write to the file any more.
        co_await m_disk.run([&] { file->add(bytes); });
        if (m_clock.steady() - reported >= 150ms) report();
    }
    reply.throwNetworkError();
    // Qt reports only some of the connections that break off as errors.
    if (file->size() < body->total.value_or(0)) {
        throw Error("network", QNetworkReply::RemoteHostClosedError, "Connection closed");
    }
    report();
}

} // namespace orvane
