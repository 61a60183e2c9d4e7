/*
 * Flattens a conversation into two texts, asks the system's model once and passes the whole reply
 * on as a single token event, followed by done. `generate` returns the reading end of the stream,
 * while `respond` runs as a separate task and writes to the sink. Failures travel through that
 * same sink.
 */
#include "inference/AppleFoundationProvider.h"

#include "base/Text.h"

namespace orvane {

EventStream<InferenceEvent> AppleFoundationProvider::generate(GenerateRequest request, RequestScope scope) {
    auto [events, sink] = makeEventStream<InferenceEvent>();
    spawn(respond(std::move(request), std::move(scope), sink), "AppleFoundationProvider");
    // A structured binding is not moved on return by itself.
    return std::move(events);
}

Task<> AppleFoundationProvider::respond(GenerateRequest request, RequestScope scope,
                                        EventSink<InferenceEvent> sink) {
    EitherStop stop(scope.stop, sink.stop());
    try {
        // Thrown inside the `try`, so the caller learns of it from the stream and not from
        // `generate`.
        if (auto why = m_model.unavailable())
            throw InferenceError(InferenceError::Kind::unavailable,
                                 "Apple Intelligence model unavailable: " + *why);
        SystemLanguageModel::Options options{request.temperature, request.maxTokens};
        QString reply = co_await m_model.respond(instructions(request.messages), transcript(request.messages),
                                                 options, stop.token());
        sink.send({InferenceEvent::Kind::token, reply});
        sink.send({InferenceEvent::Kind::done, "stop"});
        sink.finish();
    } catch (const InferenceError&) {
        // Passed on unchanged, so that its kind survives; the next handler turns other errors into
        // `failed`.
        sink.fail(std::current_exception());
    } catch (const Error& error) {
        sink.fail(std::make_exception_ptr(InferenceError(InferenceError::Kind::failed, error.description)));
    } catch (...) {
        sink.fail(std::current_exception());
    }
}

Task<QString> AppleFoundationProvider::describeImage(QString, QString, RequestScope) {
    throw InferenceError(InferenceError::Kind::unavailable, "Image input requires the macOS 27 SDK.");
    // Makes this a coroutine, so that the exception lands in the task instead of leaving the call
    // itself.
    co_return {};
}

QString AppleFoundationProvider::instructions(const std::vector<Message>& messages) {
    std::vector<QString> texts;
    for (const Message& message : messages) {
        if (message.role == Message::Role::system) texts.push_back(message.content);
    }
    return Text::joined(texts, "\n\n");
}

QString AppleFoundationProvider::transcript(const std::vector<Message>& messages) {
    std::vector<QString> blocks;
    const Message* only = nullptr;
    for (const Message& message : messages) {
        switch (message.role) {
        case Message::Role::system:
            continue;
        case Message::Role::user:
            blocks.push_back("User: " + message.content);
            break;
        case Message::Role::assistant:
            blocks.push_back("Assistant: " + message.content);
            break;
        case Message::Role::tool:
            blocks.push_back(message.asResult());
            break;
        }
        only = &message;
    }
    // With one block, `only` points to its message, since system messages skip the assignment
    // above. A lone question goes without a label, while "Hi", "Hello", "Bye" become "User: Hi",
    // "Assistant: Hello", "User: Bye" and a final "Assistant:".
    if (blocks.size() == 1 && only->role == Message::Role::user) return only->content;
    return Text::joined(blocks, "\n\n") + "\n\nAssistant:";
}

} // namespace orvane
