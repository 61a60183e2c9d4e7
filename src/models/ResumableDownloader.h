// Fetches one large file over HTTP, and resumes where an earlier attempt broke off: partial files are called
// "<destination>.incomplete". Main thread; files are written and hashed on a worker.
//
//     ResumableDownloader::Request request{.source = url, .destination = path, .expectedSha256 = digest};
//     co_await downloader.download(request, stop);
#pragma once

#include "base/Clock.h"
#include "base/Worker.h"

#include <QNetworkAccessManager>
#include <QUrl>

namespace orvane {

struct DownloadProgress {
    // Bytes on the disk, those of earlier attempts included.
    qint64 received = 0;
    std::optional<qint64> total;
    // The average of this attempt.
    double bytesPerSecond = 0;
};

class ResumableDownloaderError : public Error {
public:
    enum class Kind { httpStatus, insufficientDiskSpace, sizeMismatch, checksumMismatch, invalidResponse };
    ResumableDownloaderError(Kind kind, const QString& description);
    Kind kind;
};

class ResumableDownloader {
public:
    struct Request {
        QUrl source;
        QString destination;
        std::optional<qint64> expectedSize;
        // Hexadecimal; empty when it is not known.
        QString expectedSha256;
        // Space that must stay free on the disk besides the file.
        qint64 reserveHeadroomBytes = 0;
        std::function<void(const DownloadProgress&)> onProgress;
    };

    explicit ResumableDownloader(Clock& clock) : m_clock(clock) {}

    // The file's SHA-256; empty when the file was there already and no digest was expected. Tries once:
    // calling again resumes. One destination must not be fetched twice at a time.
    Task<QString> download(Request request, std::stop_token stop = {});

    static QString incompletePath(const QString& destination) { return destination + ".incomplete"; }
    // Nothing when the disk does not tell.
    static std::optional<qint64> availableDiskBytes(const QString& path);

private:
    class PartialFile;
    Task<> fetch(const Request& request, std::shared_ptr<PartialFile> file, std::stop_token stop);

    Clock& m_clock;
    QNetworkAccessManager m_network;
    Worker m_disk{"download"};
};

} // namespace orvane
