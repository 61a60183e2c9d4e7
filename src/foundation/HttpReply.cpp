#include "foundation/HttpReply.h"

namespace orvane {

HttpReply::~HttpReply() {
    if (!m_reply) return;
    m_reply->abort();
    m_reply->deleteLater();
}

Task<> HttpReply::readable(std::stop_token stop) {
    throwIfStopped(stop);
    if (m_reply->bytesAvailable() || m_reply->isFinished()) co_return;
    Completion<> change;
    QObject meanwhile;
    QObject::connect(m_reply, &QNetworkReply::readyRead, &meanwhile, [change] { change.finish(); });
    QObject::connect(m_reply, &QNetworkReply::finished, &meanwhile, [change] { change.finish(); });
    co_await outcome(change, stop);
}

Task<> HttpReply::finished(std::stop_token stop) {
    throwIfStopped(stop);
    if (m_reply->isFinished()) co_return;
    Completion<> end;
    QObject meanwhile;
    QObject::connect(m_reply, &QNetworkReply::finished, &meanwhile, [end] { end.finish(); });
    co_await outcome(end, stop);
}

std::optional<int> HttpReply::status() const {
    auto status = m_reply->attribute(QNetworkRequest::HttpStatusCodeAttribute);
    if (!status.isValid()) return {};
    return status.toInt();
}

void HttpReply::throwNetworkError() const {
    // Qt reports a stalled transfer as cancelled. Callers that really cancel drop the reply and never get here.
    if (m_reply->error() == QNetworkReply::OperationCanceledError)
        throw Error("network", QNetworkReply::TimeoutError, "The connection timed out");
    if (!m_reply->error()) return;
    auto reason = m_reply->errorString();
    if (status() >= 400) {
        // Qt's own text begins with the whole address, which would fill the line.
        auto phrase = m_reply->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
        reason = ("The server answered with error " + QString::number(*status()) + " " + phrase).trimmed();
    }
    throw Error("network", m_reply->error(), reason);
}

} // namespace orvane
