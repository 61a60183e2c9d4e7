// One HTTP answer that is waited for; the transfer ends with its holder. Main thread.
#pragma once

#include "base/Task.h"

#include <QNetworkReply>
#include <QPointer>

namespace orvane {

class HttpReply {
public:
    explicit HttpReply(QNetworkReply* reply) : m_reply(reply) {}
    HttpReply(const HttpReply&) = delete;
    ~HttpReply();

    QNetworkReply* operator->() const { return m_reply; }

    // Until there are bytes to read, or none will come.
    Task<> readable(std::stop_token stop);
    // Until the whole answer is there.
    Task<> finished(std::stop_token stop);
    // Nothing when there was no answer.
    std::optional<int> status() const;
    // Throws what went wrong on the way, if anything did.
    void throwNetworkError() const;

private:
    // Goes with its manager, which may end before a stopped task has unwound.
    QPointer<QNetworkReply> m_reply;
};

} // namespace orvane
