// Writes letters in the person's name, and checks them before the agent loop accepts an answer. Main thread.
#pragma once

#include "foundation/LanguageMode.h"
#include "letters/LetterRequest.h"
#include "letters/OpenEmail.h"
#include "tools/LetterDesk.h"
#include "tools/Tool.h"

namespace orvane {

class Letters : public LetterDesk {
public:
    // All references must outlive the `Letters`.
    struct Services {
        Clock& clock;
        const Settings& settings;
        const LanguageMode& language;
        ScreenSession& screen;
        FieldWriter& writer;
        InferenceProvider& provider;
        std::function<Task<std::optional<ContactCard>>()> ownCard;
        // Lines about the person.
        std::function<Task<std::vector<QString>>()> profile;
        // The text of a file; nothing when it cannot be read.
        std::function<Task<std::optional<Understanding::Material>>(QString path, std::stop_token stop)> read;
    };
    explicit Letters(Services services)
        : m_services(std::move(services)), m_email(m_services.clock, m_services.screen, m_services.writer) {}

    // `attachFile` runs the tool attach_file. Without it, a letter that needs a file is not written.
    using Run = std::function<Task<ToolResult>(JsonObject, RequestScope)>;
    Tool writeEmail(Run attachFile);

    Task<std::optional<ToolCall>> letterStillToWrite(RequestScope scope, bool sent) override;
    bool readyToShow(const RequestScope& scope, bool proposed, bool sent) override;
    std::optional<QString> unfinished(const RequestScope& scope, bool proposed, bool sent) override;
    Task<std::optional<JsonObject>> proposal(RequestScope scope) override;

private:
    Task<ToolResult> write(JsonObject arguments, Run attachFile, RequestScope scope);
    Task<LetterTools::Brief> brief(JsonObject arguments, QString about, RequestScope scope);
    Task<> readAttached(LetterTools::Brief& brief, RequestScope scope);
    Task<LetterTools::Letter> compose(LetterTools::Brief brief, RequestScope scope);

    const Services m_services;
    OpenEmail m_email;
};

} // namespace orvane
