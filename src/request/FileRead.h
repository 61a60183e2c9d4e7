// The files that the request has read, by path: a call may name them differently.
#pragma once

#include <QString>

#include <set>

namespace orvane {

struct FileRead {
    // The file that the running tool read. The agent loop takes it when it judges the result.
    QString path;
    std::set<QString> all;

    void note(const QString& file) {
        path = file;
        all.insert(file);
    }
};

} // namespace orvane
