// Reads what a request names, before the work on it begins: a text pasted into it, files, pages. For a text that is to be
// written in the person's name it also lists what that must say, and asks once for what nobody knows.
//
//     co_await material.gather(understanding, said, scope);
//     goal += NamedMaterial::briefing(understanding, 20'000);
#pragma once

#include "documents/Documents.h"
#include "foundation/NetworkGate.h"
#include "inference/InferenceProvider.h"
#include "request/Understanding.h"
#include "web/Web.h"

namespace orvane {

class NamedMaterial {
public:
    struct Services {
        Documents& documents;
        // Reads the pages that the person gave, where the gate permits it.
        Web& web;
        NetworkGate gate;
        InferenceProvider& provider;
        Clock& clock;
        // What is being done now: "Report.pdf" is read, or, with no name, the details are checked.
        std::function<void(const QString& reading)> onProgress;
    };
    explicit NamedMaterial(Services services) : m_services(std::move(services)) {}

    // Fills in `material`, `facts` and `missing`, and mends `files` and `writesForPerson`. What cannot be read is left out.
    // `said`: the person's words, one text for each message.
    Task<> gather(Understanding& understanding, std::vector<QString> said, RequestScope scope);

    // What was read, for the agent loop to answer from, as far as it has room. Empty when there is nothing.
    static QString briefing(const Understanding& understanding, const ReadingRoom& room,
                            const QString& request);

private:
    Task<> findMentioned(Understanding& understanding, std::vector<QString> said, RequestScope scope);
    Task<> readFile(Understanding& understanding, Understanding::FileUse use, RequestScope scope);
    Task<> readLink(Understanding& understanding, QUrl link, RequestScope scope);
    Task<> listFacts(Understanding& understanding, std::vector<QString> said, RequestScope scope);

    const Services m_services;
};

} // namespace orvane
