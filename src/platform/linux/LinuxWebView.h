// Shows each page in a program of its own, whose sandbox holds nothing of the person's and has no network but our proxy.
#pragma once

#include "platform/Processes.h"
#include "platform/WebView.h"

namespace orvane {

class LinuxWebView : public WebView {
public:
    // `program` is the path of orvane-page-reader.
    LinuxWebView(Processes& processes, QString program)
        : m_processes(processes), m_program(std::move(program)) {}

    Task<WebPage> read(QUrl url, Duration limit, Reach reach, std::stop_token stop) override;

private:
    Processes& m_processes;
    QString m_program;
};

} // namespace orvane
