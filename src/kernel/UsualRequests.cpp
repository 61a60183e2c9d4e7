#include "kernel/UsualRequests.h"

#include "agent/LoopPrompt.h"
#include "agent/UnderstandingPass.h"
#include "kernel/PromptPieces.h"

namespace orvane {

std::vector<GenerateRequest> usualRequests(const ToolRegistry& tools, AppLanguage language, Clock& clock) {
    std::vector<GenerateRequest> usual{UnderstandingPass::request({"Hello"}, {})};
    auto scope = RequestScope::background(clock);
    auto ceiling = SecurityTier::dangerous;
    using Needs = std::set<Need>;
    for (const auto& needs :
         {Needs(), Needs{Need::schedule}, Needs{Need::system}, Needs{Need::letter}, Needs{Need::files}}) {
        auto shown = ToolFocus::shownFor(needs, tools.tools(ceiling, {}, scope));
        auto prompt = LoopPrompt::write(tools, ceiling, shown, language, Creators::ofThisBuild(), scope);
        usual.push_back(
            {.messages = {Message::system(prompt.system), Message::user(PromptPieces::contextHeading)}});
    }
    return usual;
}

} // namespace orvane
