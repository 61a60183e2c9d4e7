#include "platform/linux/FileSecrets.h"

#include "base/Files.h"

#include <QFileInfo>
#include <QUrl>

namespace orvane {

std::optional<QByteArray> FileSecrets::read(const Item& item) {
    auto secret = Files::read(path(item));
    if (!secret && QFileInfo::exists(path(item))) {
        throw Failure(Failure::Kind::failed, "Could not read " + path(item));
    }
    return secret;
}

void FileSecrets::write(const Item& item, const QByteArray& secret) {
    try {
        Files::write(path(item), secret);
    } catch (const Error& error) {
        throw Failure(Failure::Kind::failed, error.description);
    }
}

void FileSecrets::remove(const Item& item) {
    if (!Files::remove(path(item))) throw Failure(Failure::Kind::failed, "Could not remove " + path(item));
}

QString FileSecrets::path(const Item& item) const {
    // A single file name, whatever the two contain.
    return m_folder + "/" + QString::fromLatin1(QUrl::toPercentEncoding(item.service + "." + item.account));
}

} // namespace orvane
