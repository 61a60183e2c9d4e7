// Pages of a site on this computer, in each browser that is installed.
#pragma once

#include "acting/apps/RealAppsTest.h"
#include "web/SmallSite.h"

namespace orvane {

// Opens pages of a local site in the browser that the test parameter names, and tells what their
// forms sent back. SetUp skips a browser that is not installed and, for Firefox, writes the
// settings into the profile before open() first starts it. Each open() of a test uses the same
// profile folder, while handedIn() reads the answers from the requests that the site has kept.
class RealBrowserTest : public RealAppsTest, public testing::WithParamInterface<const char*> {
protected:
    void SetUp() override {
        if (!isInstalled(browser)) GTEST_SKIP() << "It is not installed.";
        computer.accessibility.switchOn();
        if (browser == "chromium") return;
        Files::write(folder.path("browser/user.js"),
                     "user_pref('browser.aboutwelcome.enabled', false);\n"
                     "user_pref('datareporting.policy.dataSubmissionEnabled', false);\n"
                     "user_pref('network.proxy.type', 0);\n");
    }

    // One that runs already opens it beside the others.
    void open(const QString& path = "/", const QStringList& more = {}, const QString& host = "127.0.0.1") {
        auto page = site.url(host, path).toString(), profile = folder.path("browser");
        if (browser != "chromium") {
            start(browser, QStringList{"--profile", profile} + more + QStringList{page});
            return;
        }
        QStringList options{"--no-first-run", "--disable-gpu", "--password-store=basic",
                            "--user-data-dir=" + profile};
        options += more + QStringList{page};
        // It refuses to run as root otherwise.
        if (::geteuid() == 0) options.push_back("--no-sandbox");
        start(browser, options);
    }

    // What pages handed in, each as "name=Lan&text=Hello".
    std::vector<QString> handedIn() const {
        std::vector<QString> all;
        for (const auto& request : site.requests) {
            // The second word of "GET /?text=a+b HTTP/1.1" is the address. Plus signs become
            // spaces before the decoding, so a plus that was typed, sent as %2B, stays one.
            QUrl address(QString::fromLatin1(request.split(' ').value(1)).replace('+', ' '));
            if (address.hasQuery()) all.push_back(address.query(QUrl::FullyDecoded));
        }
        return all;
    }

    const QString browser = GetParam();
    SmallSite site{QHostAddress::LocalHost};
};

constexpr const char* chromium = "chromium";
constexpr const char* firefox = "firefox-esr";
// Test names may not hold the hyphen of "firefox-esr". The comparison goes through QString to
// compare the letters and not the pointers.
inline std::string nameOf(const testing::TestParamInfo<const char*>& browser) {
    return browser.param == QString(chromium) ? "Chromium" : "Firefox";
}

} // namespace orvane
