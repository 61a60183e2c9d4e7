#include "kernel/UsualRequests.h"

#include "agent/LoopPrompt.h"
#include "agent/Understanding.h"

namespace orvane {

std::vector<GenerateRequest> usualRequests(const ToolRegistry& tools, AppLanguage language, Clock& clock) {
    const QString anything = "Hello";
    std::vector<GenerateRequest> usual{Understanding::request({anything}, {})};
    for (const char* need : {"none", "schedule", "system", "letter", "files"}) {
        auto prompt = LoopPrompt::write(tools, SecurityTier::dangerous, ToolFocus::shownFor({need}), language,
                                        Creators::ofThisBuild(), RequestScope::background(clock));
        usual.push_back({.messages = {Message::system(prompt.system), Message::user(anything)}});
    }
    return usual;
}

} // namespace orvane
