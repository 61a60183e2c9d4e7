// Lets a SmallSite speak https under one name. Nobody vouches for that name but those who are told to.
//
//     SmallCertificate certificate("news.example");
//     SmallSite secure(SmallSite::publicAddress(), certificate.server());
#pragma once

#include "support/TemporaryFolder.h"

#include <QFile>
#include <QProcess>
#include <QSslCertificate>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>

namespace orvane {

class SmallCertificate {
public:
    explicit SmallCertificate(const QString& name) {
        TemporaryFolder folder;
        QProcess openssl;
        openssl.start("openssl",
                      {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes",
                       "-days", "2", "-subj", "/CN=" + name, "-addext", "subjectAltName=DNS:" + name,
                       "-keyout", folder.path("key"), "-out", folder.path("certificate")});
        openssl.waitForFinished(-1);
        QFile key(folder.path("key")), certificate(folder.path("certificate"));
        if (!key.open(QFile::ReadOnly) || !certificate.open(QFile::ReadOnly))
            qFatal("openssl made no certificate");
        m_certificate = QSslCertificate(&certificate);
        m_key = QSslKey(&key, QSsl::Ec);
    }
    ~SmallCertificate() { QSslConfiguration::setDefaultConfiguration(m_usual); }

    QSslServer* server() const {
        auto serving = m_usual;
        serving.setLocalCertificate(m_certificate);
        serving.setPrivateKey(m_key);
        auto* server = new QSslServer;
        server->setSslConfiguration(serving);
        return server;
    }
    // Everybody in this program who connects from now on vouches for it.
    void trust() const {
        auto trusting = m_usual;
        trusting.addCaCertificate(m_certificate);
        QSslConfiguration::setDefaultConfiguration(trusting);
    }

private:
    const QSslConfiguration m_usual = QSslConfiguration::defaultConfiguration();
    QSslCertificate m_certificate;
    QSslKey m_key;
};

} // namespace orvane
