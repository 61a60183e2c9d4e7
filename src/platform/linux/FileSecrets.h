// For desktops without a keychain: a private file for each secret, in a folder apart from the data that it protects.
#pragma once

#include "platform/Secrets.h"

namespace orvane {

class FileSecrets : public Secrets {
public:
    explicit FileSecrets(QString folder) : m_folder(std::move(folder)) {}

    std::optional<QByteArray> read(const Item& item) override;
    void write(const Item& item, const QByteArray& secret) override;
    void remove(const Item& item) override;
    void unlock() override {}

private:
    QString path(const Item& item) const;

    QString m_folder;
};

} // namespace orvane
