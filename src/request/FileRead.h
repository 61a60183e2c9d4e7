// Which files the request has read: a call may name them in another way, or by their names alone.
#pragma once

#include <QString>

#include <set>

namespace orvane {

struct FileRead {
    // By the tool that runs: taken by whoever judges what it gave.
    QString path;
    std::set<QString> all;

    void note(const QString& file) {
        path = file;
        all.insert(file);
    }
};

} // namespace orvane
