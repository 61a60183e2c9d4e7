/*
 * Keeps tools in the order of their registration, each name once, and takes a model's call from
 * its raw arguments to a result. coerced mends the arguments, rerouted may propose another call,
 * and check throws if the tool or its arguments will not do. Both ways of invoking run check
 * themselves and then share runWithTimeout, which asks the network gate first and starts the
 * deadline after that. Tools are held by shared pointers to const, so replacing or removing one
 * does not disturb a run that already holds it.
 */
#include "tools/ToolRegistry.h"

#include "base/Text.h"

#include <algorithm>
#include <charconv>

namespace orvane {

// ---- Which tools there are

std::vector<ToolPointer>::const_iterator ToolRegistry::find(const QString& name) const {
    return std::find_if(m_tools.begin(), m_tools.end(), [&](const auto& tool) { return tool->name == name; });
}

ToolPointer ToolRegistry::tool(const QString& name) const {
    auto found = find(name);
    return found == m_tools.end() ? nullptr : *found;
}

void ToolRegistry::add(Tool tool) {
    if (this->tool(tool.name)) throw ToolError(ToolError::Kind::duplicateTool, tool.name);
    replaceOrRegister(std::move(tool));
}

void ToolRegistry::registerMissing(std::vector<Tool> tools) {
    for (auto& tool : tools) {
        // Looked up anew for each tool, so of two new tools with the same name the first one
        // stays.
        if (!this->tool(tool.name)) replaceOrRegister(std::move(tool));
    }
}

void ToolRegistry::replaceOrRegister(Tool tool) {
    auto place = find(tool.name);
    auto added = std::make_shared<const Tool>(std::move(tool));
    if (place == m_tools.end()) {
        m_tools.push_back(std::move(added));
    } else {
        m_tools[size_t(place - m_tools.begin())] = std::move(added);
    }
}

void ToolRegistry::unregister(const QString& name) {
    std::erase_if(m_tools, [&](const auto& tool) { return tool->name == name; });
}

std::vector<QString> ToolRegistry::names() const {
    std::vector<QString> names;
    for (const auto& tool : m_tools) names.push_back(tool->name);
    return names;
}

// ---- What the model is shown

std::vector<ToolPointer> ToolRegistry::tools(SecurityTier ceiling, const std::optional<Names>& allowing,
                                             const RequestScope& scope) const {
    std::vector<ToolPointer> listed;
    for (const auto& tool : m_tools) {
        // A tool without isOffered is on offer. The tier is judged without arguments here, because
        // there is no call yet; invokeUnprivileged judges it again with them.
        if ((!tool->isOffered || tool->isOffered()) && (m_networkAvailable || !tool->needsNetwork)
            && (!allowing || allowing->contains(tool->name)) && tool->effectiveTier(scope) <= ceiling) {
            listed.push_back(tool);
        }
    }
    return listed;
}

JsonArray ToolRegistry::functionSchemas(SecurityTier ceiling, const std::optional<Names>& allowing,
                                        const RequestScope& scope) const {
    JsonArray schemas;
    for (const auto& tool : tools(ceiling, allowing, scope)) schemas.push_back(tool->functionSchema(scope));
    return schemas;
}

QString ToolRegistry::promptSection(SecurityTier ceiling, const std::optional<Names>& allowing,
                                    const RequestScope& scope) const {
    std::vector<QString> lines;
    for (const auto& tool : tools(ceiling, allowing, scope)) lines.push_back(tool->promptLine());
    return lines.empty() ? "No tools are available." : "AVAILABLE TOOLS:\n" + Text::joined(lines, "\n");
}

// ---- Repairing a call

namespace {

// The whole text as a number, whatever the desktop's language. Infinity and the like do not count.
std::optional<double> numberIn(const QString& text) {
    auto bytes = text.toUtf8();
    QByteArrayView digits = bytes;
    // from_chars takes neither a leading plus nor the prefix 0x, so sign and prefix come off by
    // hand and the sign returns at the end: "-0x1F" leaves "1F", which is 31, and gives -31.
    bool isNegative = digits.startsWith('-');
    if (isNegative || digits.startsWith('+')) digits = digits.sliced(1);
    bool isHexadecimal = digits.startsWith("0x") || digits.startsWith("0X");
    if (isHexadecimal) digits = digits.sliced(2);
    // Refuses "inf" and "nan", which from_chars would accept, and a second sign as in "+-5".
    if (digits.isEmpty() || !(std::isxdigit(uchar(digits.front())) || digits.front() == '.')) return {};
    double number = 0;
    auto format = isHexadecimal ? std::chars_format::hex : std::chars_format::general;
    auto [end, error] = std::from_chars(digits.begin(), digits.end(), number, format);
    // Text left over refuses the whole: "1,5" stops at the comma.
    if (error != std::errc() || end != digits.end()) return {};
    return isNegative ? -number : number;
}

// Models copy an element's number from the screen: "[3]", "#3".
std::optional<qint64> integerIn(const QString& text) {
    static const QString around = "[]# ";
    QStringView digits = text;
    while (!digits.isEmpty() && around.contains(digits.front())) digits = digits.sliced(1);
    while (!digits.isEmpty() && around.contains(digits.back())) digits.chop(1);
    // from_chars refuses a plus, so "+3" loses it. "+-3" keeps it and fails, where otherwise it
    // would become -3.
    if (digits.startsWith(u'+') && !digits.startsWith(u"+-")) digits = digits.sliced(1);
    auto bytes = digits.toUtf8();
    qint64 integer = 0;
    auto [end, error] = std::from_chars(bytes.begin(), bytes.end(), integer);
    if (error != std::errc() || end != bytes.end()) return {};
    return integer;
}

JsonValue coerced(const JsonValue& value, const JsonSchema& schema) {
    // A value that is no text, or a text that cannot be read as the wanted kind, comes back
    // unchanged, so that check still sees what the model wrote.
    if (!value.isString()) return value;
    auto text = Text::trimmedSpaces(*value.stringValue());
    auto word = text.toLower();
    switch (schema.kind()) {
    case JsonSchema::Kind::boolean:
        if (word == "true" || word == "yes") return true;
        if (word == "false" || word == "no") return false;
        return value;
    case JsonSchema::Kind::number:
        if (auto number = numberIn(text)) return *number;
        return value;
    case JsonSchema::Kind::integer:
        if (auto integer = integerIn(text)) return *integer;
        return value;
    default:
        return value;
    }
}

// The one allowed text that the value means: "Full" or "the full window" for "full".
std::optional<QString> chosen(const JsonValue& value, const std::vector<QString>& allowed) {
    if (!value.isString()) return {};
    auto text = Text::trimmedSpaces(*value.stringValue()).toLower();
    std::vector<QString> hits;
    auto words = Text::words(text);
    for (const auto& choice : allowed) {
        // A match of all words wins at once, even after hits. A hit compares a choice with single
        // words, so a choice of several words has to match as a whole.
        if (Text::words(choice.toLower()) == words) return choice;
        // "left or right" hits two choices and so decides nothing.
        if (std::find(words.begin(), words.end(), choice.toLower()) != words.end()) hits.push_back(choice);
    }
    // "alt+left" is not "left".
    if (hits.size() == 1 && !text.contains('+')) return hits.front();
    return {};
}

void rename(JsonObject& arguments, const QString& from, const QString& to) {
    auto value = arguments[from];
    arguments.remove(from);
    arguments.set(to, std::move(value));
}

} // namespace

ToolCall ToolRegistry::coerced(ToolCall call) const {
    auto tool = this->tool(call.name);
    if (!tool || tool->parameters.empty()) return call;
    auto& arguments = call.arguments;
    auto isParameter = [&](const QString& key) {
        return std::any_of(tool->parameters.begin(), tool->parameters.end(),
                           [&](const ToolParameter& parameter) { return parameter.name == key; });
    };

    // The list of tools marks an optional parameter with "?", which models copy.
    std::vector<QString> strays;
    for (const auto& key : arguments.keys()) {
        if (isParameter(key)) continue;
        // "city?" becomes "city", unless the call has "city" as well; then the marked one is a
        // stray.
        auto name = key.endsWith('?') ? key.chopped(1) : QString();
        if (isParameter(name) && !arguments.contains(name)) {
            rename(arguments, key, name);
        } else {
            strays.push_back(key);
        }
    }
    // A single text under a wrong name must be the first parameter.
    const auto& first = tool->parameters.front();
    // {"app": "Mail"} becomes {"name": "Mail"} if "name" is the first parameter and is missing.
    // With two strays it is open which one is meant, so nothing moves and both stay in the
    // arguments.
    if (strays.size() == 1 && first.schema.kind() == JsonSchema::Kind::string
        && !arguments.contains(first.name) && arguments[strays.front()].isString()) {
        rename(arguments, strays.front(), first.name);
    }

    for (const auto& [name, schema, required] : tool->parameters) {
        auto* value = arguments.find(name);
        if (!value) continue;
        auto mended = orvane::coerced(*value, schema);
        if (schema.allowed()) {
            // A value that matches no choice becomes null if the parameter is optional, and is
            // dropped below. A required one keeps its value, which is left for check to judge.
            auto choice = chosen(mended, *schema.allowed());
            mended = choice ? JsonValue(*choice) : required ? mended : JsonValue();
        }
        // An optional argument without a value is better left out.
        if (mended.isNull() && !required) {
            arguments.remove(name);
        } else {
            *value = std::move(mended);
        }
    }
    return call;
}

// The proposal is dropped unless it names another tool that is registered and whose tier needs
// approval. Its arguments are not checked here.
Task<std::optional<ToolCall>> ToolRegistry::rerouted(ToolCall call, RequestScope scope) const {
    auto tool = this->tool(call.name);
    if (!tool || !tool->reroute) co_return std::nullopt;
    auto proposal = co_await tool->reroute(call.arguments, scope);
    if (!proposal || proposal->name == call.name) co_return std::nullopt;
    auto proposed = this->tool(proposal->name);
    if (!proposed || !requiresApproval(proposed->effectiveTier(scope))) co_return std::nullopt;
    co_return proposal;
}

// ---- Checking and running a call

ToolPointer ToolRegistry::check(ToolCall call, Arguments arguments) const {
    // A tool that is not on offer now counts as unknown, even if it was listed before. The call is
    // a copy, so the keys removed below are still in the arguments that the caller passes on to
    // the tool.
    auto tool = this->tool(call.name);
    if (!tool || (tool->isOffered && !tool->isOffered())) {
        throw ToolError(ToolError::Kind::unknownTool, call.name);
    }
    if (tool->needsNetwork && !m_networkAvailable) {
        throw ToolError(ToolError::Kind::networkUnavailable, call.name);
    }
    auto parameters = tool->parameters;
    if (arguments == Arguments::prepared) {
        // The preparation may write values that the model may not.
        for (const auto& key : tool->preparedKeys) call.arguments.remove(key);
        // The schema loses the same keys as the arguments; otherwise a required one would be
        // missing.
        std::erase_if(parameters,
                      [&](const auto& parameter) { return tool->preparedKeys.contains(parameter.name); });
    }
    if (auto problem = JsonSchema::object(std::move(parameters)).validate(call.arguments, call.name)) {
        throw ToolError(ToolError::Kind::invalidArguments, call.name, *problem);
    }
    return tool;
}

Task<ToolResult> ToolRegistry::invokeUnprivileged(ToolCall call, RequestScope scope) {
    auto tool = check(call, Arguments::prepared);
    // The tier may depend on the arguments, so a tool that was listed can still need approval for
    // this call.
    if (requiresApproval(tool->effectiveTier(scope, call.arguments))) {
        throw ToolError(ToolError::Kind::approvalRequired, call.name);
    }
    co_return co_await runWithTimeout(std::move(tool), std::move(call.arguments), std::move(scope));
}

Task<ToolResult> ToolRegistry::invoke(ExecutionGrant grant, RequestScope scope) {
    // The grant stands for the approval, so the tier is not asked again. The tool is looked up
    // anew, since it may have been removed, or the network lost, in the meantime.
    auto tool = check(grant.call(), Arguments::prepared);
    co_return co_await runWithTimeout(std::move(tool), grant.call().arguments, std::move(scope));
}

Task<ToolResult> ToolRegistry::runWithTimeout(ToolPointer tool, JsonObject arguments, RequestScope scope) {
    // Asked before the deadline starts, so waiting for the gate takes nothing from the tool's
    // time. A refusal is a failed result, not an error.
    if (tool->needsNetwork || tool->canGoOnline) {
        bool permitted = co_await m_gate.permits(tool->name);
        if (!permitted) {
            co_return ToolResult::failedUnread(
                AirGapError(tool->canGoOnline.value_or(tool->name)).description);
        }
    }
    // The arguments are moved out, so this can serve for one run only.
    auto work = [&](std::stop_token stop) { return run(tool, std::move(arguments), scope.with(stop)); };
    try {
        co_return co_await Deadline::run(m_clock, tool->timeout, scope.stop, work, &scope->waits);
    } catch (const DeadlineExceeded&) {
    }
    auto time = tool->timeout < 1s ? QString::number(tool->timeout / 1ms) + " ms"
                                   : QString::number(tool->timeout / 1s) + " s";
    co_return ToolResult::failedUnread("timed out after " + time);
}

// A run that exceeds its time continues in the background, and counts until it ends.
Task<ToolResult> ToolRegistry::run(ToolPointer tool, JsonObject arguments, RequestScope scope) {
    // Never read, but held so that the run counts until this coroutine ends. The function is
    // static and takes everything by value, so a late run needs neither the registry nor the
    // caller's frame.
    auto running = scope->part<Runs>().begin();
    co_return co_await tool->run(std::move(arguments), std::move(scope));
}

} // namespace orvane
