/*
 * Starts a request as a spawned coroutine that feeds the returned event stream, under one stop
 * made of the scope's and the stream's.
 */
#include "agent/Orchestrator.h"

#include "agent/AgentLoop.h"

namespace orvane {

Orchestrator::Budget Orchestrator::Budget::forPlan(const std::optional<TaskPlan::Plan>& plan) {
    int steps = plan ? int(plan->steps.size()) : 0;
    if (steps < 2) return {};
    // A plan of 2 steps gets 24 steps and 480 s. The time reaches its cap at 10 steps, the count
    // at 11.
    return {std::min(16 + 4 * steps, 60), std::min<Duration>(300s + 90s * steps, 1200s)};
}

EventStream<AgentEvent::Event> Orchestrator::run(Goal goal, RequestScope scope) {
    auto [stream, sink] = makeEventStream<AgentEvent::Event>();
    spawn(work(m_services, std::move(goal), std::move(scope), sink, m_requests), "Orchestrator");
    return std::move(stream);
}

Task<> Orchestrator::work(Services services, Goal goal, RequestScope scope, EventSink<AgentEvent::Event> sink,
                          Activity requests) {
    auto running = requests.begin();
    EitherStop stop(scope.stop, sink.stop());
    AgentLoop loop(std::move(services), std::move(goal), scope.with(stop.token()), sink);
    co_await loop.run();
    sink.finish();
}

} // namespace orvane
