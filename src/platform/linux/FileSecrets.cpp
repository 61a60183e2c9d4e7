#include "platform/linux/FileSecrets.h"

#include "base/Files.h"

#include <QDir>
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
    removeLeftovers(item);
}

void FileSecrets::remove(const Item& item) {
    removeLeftovers(item);
    if (!Files::remove(path(item))) throw Failure(Failure::Kind::failed, "Could not remove " + path(item));
}

// A crash in the midst of writing leaves a copy under a temporary name.
void FileSecrets::removeLeftovers(const Item& item) {
    QFileInfo file(path(item));
    for (const auto& name : file.dir().entryList({file.fileName() + ".*.tmp"}, QDir::Files | QDir::Hidden)) {
        Files::remove(file.dir().filePath(name));
    }
}

QString FileSecrets::path(const Item& item) const {
    // One file name, whatever the two hold.
    return m_folder + "/" + QString::fromLatin1(QUrl::toPercentEncoding(item.service + "." + item.account));
}

} // namespace orvane
