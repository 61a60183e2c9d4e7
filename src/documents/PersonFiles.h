// The one file that the person means by a name. Where several fit, they are asked on the screen.
#pragma once

#include "documents/FileFinder.h"
#include "request/Choice.h"
#include "request/Understanding.h"

namespace orvane {

using FileChoice = Choice<FileFinder::Candidate>;

// What the person picked among several, before the work on their request began: a part of it.
struct PickedFiles {
    std::set<QString> paths;
};

class PersonFiles {
public:
    PersonFiles(FileFinder& finder, FileChoice& choice) : m_finder(finder), m_choice(choice) {}

    struct Located {
        QString path;
        // Why there is none, for the model.
        QString refusal;
    };
    Task<Located> locate(QString name, RequestScope scope);

    // What the request has read already under such a name.
    static std::optional<Understanding::Material> alreadyRead(const QString& name, const RequestScope& scope);

private:
    FileFinder& m_finder;
    FileChoice& m_choice;
};

} // namespace orvane
