// Finds the one file that the person means by a name. If several match, the person chooses on the screen.
#pragma once

#include "documents/FileFinder.h"
#include "request/Choice.h"
#include "request/Understanding.h"

namespace orvane {

using FileChoice = Choice<FileFinder::Candidate>;

// A part of the request: the files that the person picked among several before the work began.
struct PickedFiles {
    std::set<QString> paths;
};

class PersonFiles {
public:
    PersonFiles(FileFinder& finder, FileChoice& choice) : m_finder(finder), m_choice(choice) {}

    struct Located {
        QString path;
        // Tells the model why there is no path.
        QString refusal;
    };
    Task<Located> locate(QString name, RequestScope scope);

    // A file that the request has already read under such a name.
    static std::optional<Understanding::Material> alreadyRead(const QString& name, const RequestScope& scope);

private:
    FileFinder& m_finder;
    FileChoice& m_choice;
};

} // namespace orvane
