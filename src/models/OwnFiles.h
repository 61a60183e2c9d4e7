// The files that Orvane itself has put into a repository of the hub's shared cache, and the models that need them.
// Files of other programs in the same folders are never touched. Any thread.
//
//     OwnFiles own(cache.repositoryFolder("owner/model"));
//     own.add("blobs/90ce…", model);                       // once the file is there
//     own.remove(model);
#pragma once

#include <QString>

#include <map>
#include <set>
#include <vector>

namespace orvane {

class OwnFiles {
public:
    explicit OwnFiles(QString repositoryFolder);

    bool holds(const QString& path) const;
    // A file or link that was made just now; its path is relative to the folder.
    void add(const QString& path, const QString& model);
    // Another model needs a file that is already ours.
    void share(const QString& path, const QString& model);

    // The models that have files here, and how much space these take. A shared file counts for each model.
    std::map<QString, qint64> models() const;
    qint64 bytes() const;
    // Removes files that no other model needs and no other program has linked to. False when one could not be removed.
    bool remove(const QString& model);
    // Removes the leftovers of broken downloads.
    void removeIncomplete() const;

private:
    // Shows whether another program has replaced a file. The inode alone does not, as the disk soon reuses it.
    struct Identity {
        qint64 inode = 0, born = 0;
        static Identity of(const QString& path);
        explicit operator bool() const { return inode; }
        bool operator==(const Identity&) const = default;
    };
    struct File {
        Identity identity;
        std::set<QString> models;
    };
    // Where the file is now: whole, still arriving, or set aside. Empty when it is gone.
    QString place(const QString& path, const File& file) const;
    qint64 sizeOf(const QString& path, const File& file) const;
    bool isLinked(const QString& blob) const;
    void write() const;
    void tidy() const;

    const QString m_folder;
    std::map<QString, File> m_files;
};

} // namespace orvane
