// Renders one web page invisibly and writes its content as a line of JSON: {"url", "title", "text", "hasPassword",
// "links"}, or {"error"}. Orvane starts it in a sandbox whose only way out is the socket of Orvane's proxy. The last
// argument is a time of the steady clock in milliseconds: what has loaded by then is written.
//
//     orvane-page-reader https://example.com/ /path/of/the/proxy 86400000
#include "base/HTMLText.h"
#include "web/PrivateHosts.h"

#include <QApplication>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QWebEngineDownloadRequest>
#include <QWebEngineLoadingInfo>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineView>

#include <chrono>
#include <cstdio>

using namespace std::chrono_literals;
using namespace orvane;

namespace {

// The time in which scripts fill a page that has loaded.
constexpr auto settlingTime = 350ms;
// Nothing else in the sandbox uses this port.
constexpr quint16 proxyPort = 3128;

QString resource(const char* name) {
    QFile file(QString(":/reader/") + name);
    file.open(QFile::ReadOnly);
    return QString::fromUtf8(file.readAll());
}

bool isPublic(const QUrl& url) { return !PrivateHosts::isPrivateOrLocalHost(url.host()); }

// Passes bytes between the browser, which needs a proxy on a port, and the real proxy, which listens on a socket.
class ProxyPort : public QTcpServer {
public:
    explicit ProxyPort(QString socket) : m_socket(std::move(socket)) {
        listen(QHostAddress::LocalHost, proxyPort);
    }

protected:
    void incomingConnection(qintptr descriptor) override {
        auto* browser = new QTcpSocket(this);
        browser->setSocketDescriptor(descriptor);
        auto* proxy = new QLocalSocket(browser);
        connect(browser, &QTcpSocket::readyRead, proxy, [=] { proxy->write(browser->readAll()); });
        connect(proxy, &QLocalSocket::readyRead, browser, [=] { browser->write(proxy->readAll()); });
        connect(proxy, &QLocalSocket::disconnected, browser, &QTcpSocket::disconnectFromHost);
        connect(proxy, &QLocalSocket::errorOccurred, browser, &QTcpSocket::disconnectFromHost);
        connect(browser, &QTcpSocket::disconnected, browser, &QObject::deleteLater);
        proxy->connectToServer(m_socket);
    }

private:
    QString m_socket;
};

class PublicRequests : public QWebEngineUrlRequestInterceptor {
    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        auto scheme = request.requestUrl().scheme();
        // The page itself made these: they have no host.
        if (scheme == "data" || scheme == "blob") return;
        bool isWeb = scheme == "http" || scheme == "https" || scheme == "ws" || scheme == "wss";
        request.block(!isWeb || !isPublic(request.requestUrl()));
    }
};

// Opens only public web pages, and never shows a dialog.
class Page : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

    // The page tried to go to an address that it may not reach.
    bool hasToStay = false;

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType, bool isMainFrame) override {
        bool isAccepted = (url.scheme() == "http" || url.scheme() == "https") && isPublic(url);
        if (isMainFrame) hasToStay = !isAccepted;
        return isAccepted;
    }
    void javaScriptAlert(const QUrl&, const QString&) override {}
    bool javaScriptConfirm(const QUrl&, const QString&) override { return false; }
    bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString&, int,
                                  const QString&) override {}
    QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override { return {}; }
};

[[noreturn]] void answer(const QJsonObject& page) {
    auto line = QJsonDocument(page).toJson(QJsonDocument::Compact) + "\n";
    std::fwrite(line.constData(), 1, size_t(line.size()), stdout);
    std::fflush(stdout);
    // Ending the browser properly takes a while, and nothing of it is kept.
    std::_Exit(0);
}

enum class Loaded { whole, inPart };

void extract(Page& page, Loaded loaded) {
    page.runJavaScript(resource("extract.js"), QWebEngineScript::ApplicationWorld,
                       [&page, loaded](const QVariant& value) {
                           auto read = QJsonDocument::fromJson(value.toString().toUtf8()).object();
                           // The text may still come.
                           if (loaded == Loaded::inPart && read["text"].toString().trimmed().isEmpty())
                               return;
                           if (read.isEmpty())
                               answer({{"error", "Could not extract rendered page content."}});
                           read["url"] = page.url().toString(QUrl::FullyEncoded);
                           answer(read);
                       });
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 4) {
        std::fputs("usage: orvane-page-reader ADDRESS PROXY-SOCKET MOMENT\n", stderr);
        return 2;
    }
    // Everything goes through the proxy, loopback and calls between browsers included.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS",
            "--proxy-server=127.0.0.1:" + QByteArray::number(proxyPort)
                + " --proxy-bypass-list=<-loopback> --force-webrtc-ip-handling-policy=disable_non_proxied_udp"
                  " --disable-gpu --disable-dev-shm-usage");
    QApplication application(argc, argv);
    ProxyPort port(QString::fromLocal8Bit(argv[2]));

    PublicRequests requests;
    QWebEngineProfile profile;
    profile.setUrlRequestInterceptor(&requests);
    profile.setHttpAcceptLanguage("vi-VN,vi;q=0.9,en;q=0.8");
    QWebEngineScript guard;
    guard.setSourceCode(resource("guard.js"));
    guard.setInjectionPoint(QWebEngineScript::DocumentCreation);
    guard.setWorldId(QWebEngineScript::MainWorld);
    guard.setRunsOnSubFrames(true);
    profile.scripts()->insert(guard);

    Page page(&profile);
    page.settings()->setAttribute(QWebEngineSettings::AutoLoadImages, false);
    page.settings()->setAttribute(QWebEngineSettings::AutoLoadIconsForPage, false);
    page.settings()->setAttribute(QWebEngineSettings::ErrorPageEnabled, false);
    QObject::connect(&page, &QWebEnginePage::loadingChanged, [&](const QWebEngineLoadingInfo& info) {
        using Info = QWebEngineLoadingInfo;
        bool hasFailed = info.status() == Info::LoadFailedStatus;
        bool hasToStay = page.hasToStay && (hasFailed || info.status() == Info::LoadStoppedStatus);
        if (hasToStay && page.url().isEmpty())
            answer(
                {{"error", "The page could not be loaded: it leads to an address that is no public page."}});
        // An error page is a page too: it may ask for a proof of being human, or redirect by itself.
        if (info.status() == Info::LoadSucceededStatus || hasToStay
            || (hasFailed && info.errorDomain() == Info::HttpStatusCodeDomain))
            return QTimer::singleShot(settlingTime, [&page] { extract(page, Loaded::whole); });
        // A page that a script replaced by another is no failure.
        constexpr int replaced = -3;
        if (hasFailed && info.errorCode() != replaced)
            answer({{"error", "The page could not be loaded: " + HTMLText::plain(info.errorString()) + "."}});
    });
    QObject::connect(&profile, &QWebEngineProfile::downloadRequested, [&](QWebEngineDownloadRequest* file) {
        if (file->url() == page.requestedUrl())
            answer({{"error", "This address leads to a file, not to a page."}});
    });
    // Without a size, a page has no layout and its timers do not run.
    QWebEngineView view;
    view.setPage(&page);
    view.resize(1280, 900);
    view.setAttribute(Qt::WA_DontShowOnScreen);
    view.show();
    page.load(QUrl::fromEncoded(argv[1]));
    // The deadline was set before this program started, which takes a while on a busy computer.
    auto left = std::chrono::milliseconds(std::atoll(argv[3]))
                - std::chrono::duration_cast<std::chrono::milliseconds>(
                    std::chrono::steady_clock::now().time_since_epoch());
    QTimer::singleShot(std::max(left, 0ms), &page, [&page] { extract(page, Loaded::inPart); });
    return application.exec();
}
