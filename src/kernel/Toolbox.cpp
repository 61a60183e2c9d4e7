#include "kernel/Toolbox.h"

#include "calendar/AlarmTools.h"
#include "documents/AttachTool.h"
#include "people/ConversationTools.h"
#include "platform/Input.h"
#include "screen/VisionTools.h"
#include "system/MacControlTools.h"
#include "system/MediaTools.h"
#include "system/SystemTools.h"
#include "tools/TaskPlan.h"
#include "tools/ToolFocus.h"

#include <algorithm>

namespace orvane {

namespace {

Task<std::optional<DocumentText>> readDocument(Documents& documents, QString path, std::stop_token stop) {
    auto document = co_await documents.reader.read(path, stop);
    if (!document) co_return std::nullopt;
    co_return DocumentText{document->name, document->kind, document->text};
}

Task<FileReading::Located> locate(Documents& documents, QString name, RequestScope scope) {
    auto located = co_await documents.files.locate(name, scope);
    co_return FileReading::Located{located.path, located.refusal};
}

std::optional<FileReading::Material> alreadyRead(const QString& name, const RequestScope& scope) {
    auto material = PersonFiles::alreadyRead(name, scope);
    if (!material) return {};
    return FileReading::Material{
        {material->name, material->kind, material->text}, material->path.value_or(""), material->isWhole};
}

Task<std::optional<Understanding::Material>> readMaterial(Documents& documents, QString path,
                                                          std::stop_token stop) {
    try {
        auto document = co_await documents.reader.read(path, stop);
        if (document) {
            co_return Understanding::Material{
                .name = document->name, .kind = document->kind, .text = document->text};
        }
    } catch (const Error&) {
        // The letter is written without this file.
    }
    co_return std::nullopt;
}

Task<std::vector<QString>> aboutThePerson(MemoryStore& memory) {
    std::vector<QString> lines;
    try {
        auto profile = co_await memory.profile({}, 8);
        for (const auto& entry : profile) lines.push_back(entry.subject + ": " + entry.content);
    } catch (const Error&) {
        // The letter is written without the profile.
    }
    co_return lines;
}

// The functions of the documents that `read_file` uses. It does not know them itself.
FileReading reading(Documents& documents) {
    return {.document = [&documents](QString path,
                                     std::stop_token stop) { return readDocument(documents, path, stop); },
            .find = [&documents](QString name,
                                 RequestScope scope) { return locate(documents, name, std::move(scope)); },
            .alreadyRead = alreadyRead};
}

} // namespace

Toolbox::Toolbox(Shared shared)
    : m_shared(std::move(shared)),
      m_documents({.computer = m_shared.kernel.computer,
                   .processes = m_shared.kernel.computer.processes,
                   .sandbox = m_shared.kernel.computer.sandbox,
                   .clock = m_shared.kernel.clock,
                   .paths = m_shared.paths,
                   .folders = m_shared.kernel.folders,
                   .dataRoot = m_shared.kernel.paths.dataRoot}),
      m_calendar(m_shared.kernel.computer, m_shared.kernel.clock),
      m_alarms(m_shared.kernel.paths.dataRoot + "/alarms.json", m_shared.kernel.computer,
               m_shared.kernel.clock),
      m_people(m_shared.kernel.paths.dataRoot + "/people.json", m_shared.kernel.computer,
               m_shared.kernel.clock),
      m_personChoice(m_shared.kernel.clock),
      m_sendBook(m_shared.kernel.clock),
      m_writer(m_shared.kernel.computer, m_shared.kernel.clock, m_shared.kernel.screen),
      m_letters({.clock = m_shared.kernel.clock,
                 .settings = m_shared.kernel.settings,
                 .language = m_shared.language,
                 .screen = m_shared.kernel.screen,
                 .writer = m_writer,
                 .provider = m_shared.kernel.provider,
                 .ownCard = [this] { return m_people.me(); },
                 .profile = [&memory = m_shared.memory] { return aboutThePerson(memory); },
                 .read = [this](QString path,
                                std::stop_token stop) { return readMaterial(m_documents, path, stop); }}),
      m_web({.computer = m_shared.kernel.computer,
             .clock = m_shared.kernel.clock,
             .settings = m_shared.kernel.settings,
             .focus = m_shared.kernel.focus,
             .screen = {.awaitUserYield =
                            [&arbitrator = m_shared.kernel.screen.arbitrator](QString app, QString reason,
                                                                              RequestScope scope) {
                                return arbitrator.awaitUserYield(app, reason, scope);
                            },
                        .canPostGlobalInput =
                            [&arbitrator = m_shared.kernel.screen.arbitrator] {
                                return arbitrator.canPostGlobalInput();
                            }},
             .peers = m_shared.peers}) {}

// The model reads the tools in this order.
std::vector<Tool> Toolbox::tools() {
    const auto& kernel = m_shared.kernel;
    const auto& computer = kernel.computer;
    std::vector<Tool> tools;
    // Each family has a function `all`; some tools stand alone.
    auto add = [&tools](auto made) {
        if constexpr (std::is_same_v<decltype(made), Tool>) {
            tools.push_back(std::move(made));
        } else {
            std::ranges::move(made, std::back_inserter(tools));
        }
    };
    add(SystemTools::all(
        {.computer = computer,
         .clock = kernel.clock,
         .paths = m_shared.paths,
         .folders = kernel.folders,
         .gate = m_shared.airGap.gate(),
         .focus = kernel.focus,
         .shellPolicy = [&settings = kernel.settings] { return ShellPolicy::configured(settings); },
         .reading = reading(m_documents),
         .browserTabs = [this](RequestScope scope) { return m_web.tabs().inventory(scope); }}));
    add(m_web.all());
    add(ScreenAgentTools::all({.computer = computer,
                               .clock = kernel.clock,
                               .settings = kernel.settings,
                               .screen = kernel.screen,
                               .writer = m_writer,
                               .airGap = m_shared.airGap,
                               .sends = m_sendBook,
                               .people = m_people,
                               .choice = m_personChoice,
                               .paths = m_shared.paths}));
    auto attaching = AttachTool::attachFile({.dialog = {.computer = computer,
                                                        .clock = kernel.clock,
                                                        .screen = kernel.screen,
                                                        .inserter = m_writer.inserter},
                                             .finder = m_documents.finder,
                                             .choice = m_documents.choice});
    auto attach = attaching.run;
    add(std::move(attaching));
    add(m_documents.all());
    CalendarTools::Services calendar{m_calendar, kernel.clock, m_shared.language};
    add(CalendarTools::all(calendar));
    add(m_shared.jobs.all(m_shared.language));
    add(MacControlTools::all(computer, kernel.clock, kernel.folders));
    add(m_documents.tableTool());
    auto openUrl = [this](QUrl url, RequestScope scope) {
        return m_web.openPage(url.toString(QUrl::FullyEncoded), false, false, scope);
    };
    add(ConversationTools::startConversation(computer, kernel.clock, kernel.focus));
    add(MediaTools::all(kernel.settings, openUrl, computer.processes));
    add(ToolFocus::expandTool());
    add(AlarmTools::all(m_alarms, calendar));
    add(TaskPlan::markStepTool());
    add(m_shared.routines.saveTool(m_shared.lastPlan));
    add(VisionTools::lookClosely({.computer = computer,
                                  .screen = kernel.screen,
                                  .provider = kernel.provider,
                                  .catalogue = kernel.catalogue,
                                  .notifications = kernel.notifications}));
    add(MemoryStore::rememberProfileTool(m_shared.memory));
    add(m_letters.writeEmail(attach));
    return tools;
}

} // namespace orvane
