#include "memory/RoutineBook.h"

#include "base/StoredList.h"
#include "base/Text.h"
#include "memory/PlainCommand.h"
#include "tools/StepTexts.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

using Routine = RoutineBook::Routine;

static constexpr size_t mostSteps = 15;

static std::optional<Routine> readRoutine(const JsonValue& json) {
    Routine routine{json["name"].stringValue().value_or(""), {}, {}};
    routine.created = QDateTime::fromString(json["created"].stringValue().value_or(""), Qt::ISODate).toUTC();
    auto* steps = json["steps"].array();
    if (routine.name.isEmpty() || !routine.created.isValid() || !steps || steps->empty()) return {};
    for (const auto& step : *steps) {
        if (!step.isString()) return {};
        routine.steps.push_back(*step.stringValue());
    }
    return routine;
}

static JsonObject write(const Routine& routine) {
    return {
        {"created", routine.created.toString(Qt::ISODate)}, {"name", routine.name}, {"steps", routine.steps}};
}

RoutineBook::RoutineBook(QString file, Clock& clock)
    : m_file(std::move(file)), m_clock(clock), m_routines(StoredList::read(m_file, readRoutine, write)) {}

std::optional<Routine> RoutineBook::match(const QString& request) const {
    const Routine* longest = nullptr;
    for (const auto& routine : m_routines.get()) {
        if (asksToRun(request, routine.name)
            && (!longest || Text::length(routine.name) > Text::length(longest->name)))
            longest = &routine;
    }
    return longest ? std::optional(*longest) : std::nullopt;
}

// Trims the steps, and drops empty ones and those beyond the limit.
static std::vector<QString> cleaned(const std::vector<QString>& steps) {
    std::vector<QString> kept;
    for (const auto& step : steps) {
        auto text = step.trimmed();
        if (!text.isEmpty() && kept.size() < mostSteps) kept.push_back(text);
    }
    return kept;
}

std::optional<Routine> RoutineBook::save(const QString& name, const std::vector<QString>& steps) {
    Routine routine{name.trimmed(), cleaned(steps), m_clock.now()};
    if (routine.name.isEmpty() || routine.steps.empty()) return {};
    m_routines.update([&](std::vector<Routine>& routines) {
        std::erase_if(routines,
                      [&](const Routine& old) { return Text::fold(old.name) == Text::fold(routine.name); });
        routines.push_back(routine);
    });
    StoredList::save(m_file, m_routines.get(), write);
    return routine;
}

void RoutineBook::remove(const QString& name) {
    m_routines.update([&](std::vector<Routine>& routines) {
        std::erase_if(routines, [&](const Routine& routine) { return routine.name == name; });
    });
    StoredList::save(m_file, m_routines.get(), write);
}

static std::vector<QString> stepsIn(const QString& lines) {
    static const QRegularExpression lineBreak(R"(\R)");
    auto steps = lines.split(lineBreak);
    return cleaned(std::vector<QString>(steps.begin(), steps.end()));
}

static QString numbered(const std::vector<QString>& steps) {
    std::vector<QString> lines;
    for (const auto& step : steps) lines.push_back(QString::number(lines.size() + 1) + ". " + step);
    return Text::joined(lines, "\n");
}

// The person approves exactly what is saved: the name and every step, including those of the last plan.
static Task<Tool::Preparation> prepareSaving(JsonObject arguments, RequestScope scope,
                                             std::function<std::vector<QString>()> lastPlan) {
    auto name = arguments.text("name").trimmed();
    if (name.isEmpty()) co_return Tool::Preparation::refused("name is required.");
    if (scope->context.isTainted()) {
        co_return Tool::Preparation::refused(
            "Blocked: cannot save a routine from untrusted screen, file, or web content.");
    }
    auto steps = stepsIn(arguments.text("steps"));
    if (steps.empty()) steps = stepsIn(Text::joined(lastPlan(), "\n"));
    if (steps.empty()) {
        co_return Tool::Preparation::refused(
            "Nothing to save: no steps were given and no request had a plan. Ask the person for the steps.");
    }
    arguments.set("steps", Text::joined(steps, "\n"));
    arguments.set("summary", name + "\n" + numbered(steps));
    co_return Tool::Preparation::ready(arguments);
}

static Task<ToolResult> saveRoutine(RoutineBook& book, JsonObject arguments) {
    std::optional<Routine> saved;
    try {
        saved = book.save(arguments.text("name"), stepsIn(arguments.text("steps")));
    } catch (const Error& error) {
        co_return ToolResult::failed(
            "Not saved: the routine works until Orvane quits, but it could not be written. "
            + error.description);
    }
    if (!saved) co_return ToolResult::failed("Nothing to save: name and steps are required.");
    co_return ToolResult::ok("SAVED routine \"" + saved->name + "\" with "
                             + QString::number(saved->steps.size()) + " steps:\n" + numbered(saved->steps)
                             + "\nThe person runs it by saying “chạy quy trình " + saved->name + "”.");
}

Tool RoutineBook::saveTool(std::function<std::vector<QString>()> lastPlan) {
    return {
        .name = "save_routine",
        .description =
            "Saves a chain of actions as a routine with a name, to run again by that name: the steps "
            "the person gives, or else those of the last request with a plan. Say the steps back to "
            "them.",
        .parameters = {{"name", JsonSchema::string("The routine's name, as the person said it")},
                       {"steps",
                        JsonSchema::string("The actions in order, one per line; left out, the last plan's"),
                        false}},
        .tier = SecurityTier::sensitive,
        .prepare =
            [lastPlan](JsonObject arguments, RequestScope scope) {
                return prepareSaving(std::move(arguments), std::move(scope), lastPlan);
            },
        .preparedKeys = {"summary"},
        .run = [this](JsonObject arguments,
                      RequestScope) { return saveRoutine(*this, std::move(arguments)); },
        .nature = {.alwaysShown = true,
                   .proves = {Deed::memory},
                   .title = L10n::Key::stepRoutine,
                   .titleDetail = StepTexts::name,
                   .carriesOutInstructions = true},
    };
}

} // namespace orvane
