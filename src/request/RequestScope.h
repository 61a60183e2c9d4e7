// Says which request something belongs to. Everything that a request starts gets its scope: the trace record, the words
// said and read, the time spent waiting for the person, and the stop token.
//
//     Task<ToolResult> run(JsonObject arguments, RequestScope scope) {
//         throwIfStopped(scope.stop);
//         if (scope->context.isTainted()) co_return ToolResult::failed("Blocked: …");
//         scope->part<ScreenTask>().toldOfLogin = true;     // state of one part, gone with the request
//     }
#pragma once

#include "foundation/RequestTrace.h"
#include "request/PersonWaits.h"
#include "request/RequestContext.h"

#include <typeindex>
#include <unordered_map>

namespace orvane {

// One request, from the person's words to the answer. Main thread, except `note`.
class Request {
public:
    // The folders tell which files were downloaded and so may hold outside text.
    Request(Clock& clock, RequestTrace& trace, QString traceId, PersonFolders folders = {})
        : traceId(std::move(traceId)), context(std::move(folders)), waits(clock), m_trace(&trace) {}
    // For work without a request: the consolidator, a warm-up. Its notes go nowhere.
    explicit Request(Clock& clock) : waits(clock) {}

    const QString traceId;
    RequestContext context;
    PersonWaits waits;

    void note(const QString& text) const {
        if (m_trace) m_trace->note(traceId, text);
    }
    void model(RequestTrace::Model call) const {
        if (m_trace) m_trace->model(traceId, std::move(call));
    }

    // State of a higher floor that lives as long as the request. Created on first use, one object of each type.
    template <class Part>
    Part& part() {
        auto& slot = m_parts[typeid(Part)];
        if (!slot) slot = std::make_shared<Part>();
        return *static_cast<Part*>(slot.get());
    }

private:
    RequestTrace* m_trace = nullptr;
    std::unordered_map<std::type_index, std::shared_ptr<void>> m_parts;
};

struct RequestScope {
    std::shared_ptr<Request> request;
    std::stop_token stop;

    Request* operator->() const { return request.get(); }
    // The same request with a narrower stop token, for one tool run or one model step.
    RequestScope with(std::stop_token narrower) const { return {request, std::move(narrower)}; }

    static RequestScope background(Clock& clock, std::stop_token stop = {}) {
        return {std::make_shared<Request>(clock), std::move(stop)};
    }
};

} // namespace orvane
