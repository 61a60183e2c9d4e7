// The file that the running tool has read: its call may name it in another way, or by its name alone.
#pragma once

#include <QString>

namespace orvane {

// A part of the request, taken by whoever judges what the tool gave.
struct FileRead {
    QString path;
};

} // namespace orvane
