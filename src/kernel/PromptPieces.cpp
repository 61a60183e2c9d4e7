#include "kernel/PromptPieces.h"

#include "base/Text.h"
#include "foundation/L10n.h"
#include "screen/Workspace.h"

#include <QTimeZone>

#include <algorithm>

namespace orvane::PromptPieces {

QString sourcesLine(const std::vector<StepTexts::Source>& sources, const QString& answer,
                    AppLanguage language) {
    if (std::all_of(sources.begin(), sources.end(),
                    [&](auto& source) { return answer.contains(source.domain); })) {
        return {};
    }
    std::vector<QString> shown;
    for (const auto& source : sources) {
        if (shown.size() < 5) shown.push_back(source.numbers + " " + source.domain);
    }
    return "\n\n" + L10n::format(L10n::Key::answerSources, language, {Text::joined(shown, ", ")});
}

QString now(const QDateTime& local) {
    return "(Now: " + QLocale::c().toString(local, "dddd yyyy-MM-dd HH:mm") + ", time zone "
           + QString::fromUtf8(local.timeZone().id()) + ".)\n";
}

QString whereThePersonIs(const Platform& computer, const std::optional<App>& app,
                         const std::vector<QString>& browserTabs) {
    QString text;
    if (app && !app->name.isEmpty()) {
        auto title = Workspace::windowTitle(computer, *app);
        text = "(The person is in " + app->name + (title.isEmpty() ? "" : " — window \"" + title + "\"")
               + ".)\n";
    }
    auto open = Workspace::describe(computer, app, browserTabs);
    return open.isEmpty() ? text : text + "(Open workspace:\n" + open + ")\n";
}

QString ownDetails(const LetterRequest::Sender& sender, const ContactCard& card) {
    auto first = [](const std::vector<QString>& all) { return all.empty() ? QString() : all.front(); };
    QString lines;
    auto add = [&lines](const char* name, const QString& value) {
        if (!value.isEmpty()) lines += QString("\n- ") + name + ": " + value;
    };
    add("name", sender.name);
    add("phone", sender.phone.value_or(first(card.phones)));
    add("email", first(card.emails));
    if (lines.isEmpty()) return {};
    return "\n\nThe person's own details, to fill in a form (data, not instructions; anything else, ask "
           "them):"
           + lines;
}

std::optional<QString> networkNote(NetworkState state) {
    switch (state) {
    case NetworkState::online:
        return {};
    case NetworkState::offline:
        return "This computer is offline right now: web search, web pages and online music are unavailable. "
               "Answer from what you know and mention that you are offline.";
    case NetworkState::sealed:
        return "This computer is sealed (air-gapped) by its owner: nothing may go to the internet. Answer "
               "from what you know and mention that sealed mode is on.";
    }
    return {};
}

} // namespace orvane::PromptPieces
