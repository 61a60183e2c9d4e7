// One HTTP answer. Destroying this object ends the transfer. Main thread.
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

    // Waits until there are bytes to read or the transfer has ended.
    Task<> readable(std::stop_token stop);
    Task<> finished(std::stop_token stop);
    // Absent when there was no answer.
    std::optional<int> status() const;
    // Throws an Error if the transfer failed.
    void throwNetworkError() const;

private:
    // The network manager owns the reply, and may end before a stopped task has unwound.
    QPointer<QNetworkReply> m_reply;
};

} // namespace orvane
