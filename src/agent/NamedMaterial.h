// Reads what a request names before the work begins: a pasted text, files, pages. For a text in the person's name it also
// lists what the text must say, and asks once for what nobody knows.
//
//     co_await material.gather(understanding, said, scope);
//     goal += NamedMaterial::briefing(understanding, room, request);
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
        // Reads the pages that the person gave, if the gate permits it.
        Web& web;
        NetworkGate gate;
        InferenceProvider& provider;
        Clock& clock;
        // Called with the name of what is being read ("Report.pdf"), or with no name while details are checked.
        std::function<void(const QString& reading)> onProgress;
        // The conversation so far, as the understanding pass reads it.
        QString earlier{};
    };
    explicit NamedMaterial(Services services) : m_services(std::move(services)) {}

    // Fills in `material`, `facts` and `missing`, and corrects `files` and `writesForPerson`. Skips what cannot be read.
    // `said`: the person's words, one text for each message.
    Task<> gather(Understanding& understanding, std::vector<QString> said, RequestScope scope);

    // The texts that were read, for the agent loop, as far as they fit. Empty when there are none.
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
