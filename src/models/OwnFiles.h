// What Orvane itself has put into a repository of the hub's shared cache, and for which of its models. Other programs keep
// their files in the same folders: those are never touched. Any thread.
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
    // The same file, which is ours already, serves another model too.
    void share(const QString& path, const QString& model);

    // The models that have files here, and how much room those take. What two share counts for both.
    std::map<QString, qint64> models() const;
    qint64 bytes() const;
    // Removes what no other model needs, and no other program has linked to. False when something could not be removed.
    bool remove(const QString& model);
    // Removes what downloads that were broken off have left.
    void removeIncomplete() const;

private:
    // Tells a file from one that somebody else has put in its place. The disk soon uses a number again.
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
