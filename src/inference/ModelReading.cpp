/*
 * Gets one whole reply from a model within a time limit and, separately, turns such a reply into a
 * JSON object. reply runs wholeReply under a deadline and reports the time and sizes; a timeout
 * and an Error from the provider both come back as an empty text. json works on the text alone and
 * also accepts an object that was cut off midway.
 */
#include "inference/ModelReading.h"

#include "base/Deadline.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "tools/ReplyCleaner.h"
#include "tools/ToolCallParser.h"

namespace orvane::ModelReading {

// The time limit pauses once the model writes, so that it can finish. A reply that repeats itself is cut off.
static Task<QString> wholeReply(InferenceProvider& provider, GenerateRequest request, RequestScope scope) {
    QString reply;
    Subscription writing;
    qsizetype looked = 0;
    try {
        auto events = provider.generate(std::move(request), scope);
        while (auto event = co_await events.next(scope.stop)) {
            if (event->kind == InferenceEvent::Kind::restart) reply.clear();
            if (event->kind != InferenceEvent::Kind::token) continue;
            if (!writing) writing = scope->waits.begin();
            reply += event->text;
            constexpr qsizetype betweenLooks = 100;
            // Looks for repetition after about 100 new characters, not at each token, since each
            // look is given the whole reply.
            if (reply.size() - looked < betweenLooks) continue;
            looked = reply.size();
            if (auto rut = ReplyCleaner::beforeRut(reply)) co_return reply.first(*rut);
        }
    } catch (const Error&) {
        co_return QString();
    }
    co_return reply;
}

Task<QString> reply(InferenceProvider& provider, Clock& clock, GenerateRequest request, Duration limit,
                    RequestScope scope) {
    auto started = clock.steady();
    request.reading = true;
    qint64 charsIn = 0;
    for (const auto& message : request.messages) charsIn += Text::length(message.content);

    auto read = [&provider, request, scope](std::stop_token stop) {
        return wholeReply(provider, request, scope.with(stop));
    };
    auto text = co_await Deadline::tryRun(clock, limit, scope.stop, read, &scope->waits);
    // Includes the time in which the limit was paused, so it can exceed the limit.
    double elapsed = seconds(clock.steady() - started);
    auto time = QString::number(elapsed, 'f', 1) + " s";
    if (!text) {
        OrvaneLog::kernel.warning(
            QString("[Understand] model read TIMED OUT after %1, %2 chars in").arg(time).arg(charsIn));
        scope->note("understanding timed out after " + time);
        co_return QString();
    }
    qint64 charsOut = Text::length(*text);
    OrvaneLog::kernel.info(
        QString("[Understand] model read in %1, %2 chars in, %3 out").arg(time).arg(charsIn).arg(charsOut));
    scope->model({.purpose = "understand", .seconds = elapsed, .charsIn = charsIn, .charsOut = charsOut});
    co_return *text;
}

// Closes all texts, lists and objects that are still open.
static QString closed(QString json) {
    // The closing characters still due, the innermost first. For {"a": ["b they are ]}, and as the
    // text is open too, a quotation mark goes before them: {"a": ["b"]}.
    QString ends;
    bool isText = false;
    for (qsizetype at = 0; at < json.size(); ++at) {
        auto c = json[at];
        if (isText && c == '\\')
            ++at;
        else if (c == '"')
            isText = !isText;
        else if (!isText && (c == '{' || c == '['))
            ends.prepend(c == '{' ? '}' : ']');
        else if (!isText && (c == '}' || c == ']'))
            ends.remove(0, 1);
    }
    return json + (isText ? "\"" : "") + ends;
}

std::optional<JsonObject> json(const QString& reply) {
    auto object = [](const QString& json) {
        auto value = ToolCallParser::decode(json);
        return value && value->object() ? std::optional(std::move(*value->object())) : std::nullopt;
    };
    auto text = ReplyCleaner::withoutThinking(reply);
    auto first = text.indexOf('{'), last = text.lastIndexOf('}');
    if (first < 0) return {};
    text = text.sliced(first);
    // Tries the span from the first { to the last }, which leaves out words around the object.
    // Without a } after the {, only the repair below is tried.
    auto found = last < first ? std::nullopt : object(text.first(last - first + 1));
    // An object that was cut off still gives all but its last values.
    while (!found && !text.isEmpty()) {
        found = object(closed(text));
        // A failed attempt drops everything from the last comma on: {"a": 1, "b": tr becomes {"a":
        // 1, which closes to {"a": 1}. Without a comma the index is -1, truncate empties the text,
        // and the loop ends.
        text.truncate(text.lastIndexOf(','));
    }
    return found;
}

} // namespace orvane::ModelReading
