#include "kernel/UsualRequests.h"

#include "agent/LoopPrompt.h"
#include "agent/UnderstandingPass.h"

namespace orvane {

std::vector<GenerateRequest> usualRequests(const ToolRegistry& tools, AppLanguage language, Clock& clock) {
    const QString anything = "Hello";
    std::vector<GenerateRequest> usual{UnderstandingPass::request({anything}, {})};
    auto scope = RequestScope::background(clock);
    auto ceiling = SecurityTier::dangerous;
    using Needs = std::set<Need>;
    for (const auto& needs :
         {Needs(), Needs{Need::schedule}, Needs{Need::system}, Needs{Need::letter}, Needs{Need::files}}) {
        auto shown = ToolFocus::shownFor(needs, tools.tools(ceiling, {}, scope));
        auto prompt = LoopPrompt::write(tools, ceiling, shown, language, Creators::ofThisBuild(), scope);
        usual.push_back({.messages = {Message::system(prompt.system), Message::user(anything)}});
    }
    return usual;
}

} // namespace orvane
