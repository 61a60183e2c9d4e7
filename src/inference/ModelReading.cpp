#include "inference/ModelReading.h"

#include "base/Deadline.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "tools/ReplyCleaner.h"
#include "tools/ToolCallParser.h"

namespace orvane::ModelReading {

// A model that writes does not hang: what it has begun it may complete.
static Task<QString> wholeReply(InferenceProvider& provider, GenerateRequest request, RequestScope scope) {
    QString reply;
    Subscription writing;
    try {
        auto events = provider.generate(std::move(request), scope);
        while (auto event = co_await events.next(scope.stop)) {
            if (event->kind == InferenceEvent::Kind::restart) reply.clear();
            if (event->kind != InferenceEvent::Kind::token) continue;
            if (!writing) writing = scope->waits.begin();
            reply += event->text;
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

std::optional<JsonObject> json(const QString& reply) {
    auto text = ReplyCleaner::withoutThinking(reply);
    auto first = text.indexOf('{'), last = text.lastIndexOf('}');
    if (first < 0 || last < first) return {};
    auto value = ToolCallParser::decode(text.sliced(first, last - first + 1));
    return value && value->object() ? std::optional(std::move(*value->object())) : std::nullopt;
}

} // namespace orvane::ModelReading
