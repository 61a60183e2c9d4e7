#include "agent/AgentEvent.h"

#include "foundation/L10n.h"
#include "foundation/UserFacingError.h"

namespace orvane::AgentEvent {

// The text for a failure whose reason fits no category. Absent: use the reason.
static std::optional<QString> inShort(const Failed& failed, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    switch (failed.kind) {
    case Failed::Kind::noAnswer:
        return vietnamese ? "Mô hình không đưa ra được câu trả lời dùng được. Bạn thử lại nhé."
                          : "The model gave no answer that I can use. Please try again.";
    case Failed::Kind::noProgress:
        if (failed.stepWorked) {
            return vietnamese ? "Đã xong “" + failed.step + "”, nhưng sau đó mình không làm tiếp được."
                              : "“" + failed.step + "” is done, but then I got no further.";
        }
        if (!failed.step.isEmpty()) {
            return vietnamese ? "“" + failed.step + "” không làm được nên mình đã dừng."
                              : "“" + failed.step + "” did not work, so I stopped.";
        }
        return vietnamese ? "Mình không làm tiếp được nên đã dừng. Bạn thử chia nhỏ yêu cầu nhé."
                          : "I got no further and stopped. Try asking for it in smaller steps.";
    case Failed::Kind::broken:
        return UserFacingError::localizedMessage(UserFacingError::Category::generic, language);
    case Failed::Kind::other:
    case Failed::Kind::stopped:
        return {};
    }
    return {};
}

QString forPeople(const Failed& failed, AppLanguage language) {
    if (auto words = inShort(failed, language);
        words && UserFacingError::classify(failed.reason) == UserFacingError::Category::generic
        && !UserFacingError::everyday(failed.reason, language)) {
        return *words;
    }
    return UserFacingError::message(failed.reason, language);
}

QString chatLine(const Failed& failed, AppLanguage language) {
    auto end = failed.reason.indexOf("\n\n");
    auto reason = end < 0 ? failed.reason : failed.reason.first(end);
    auto plain = failed;
    plain.reason = reason;
    auto line = failed.kind == Failed::Kind::stopped ? L10n::text(L10n::Key::stopped, language)
                                                     : "⚠️ " + forPeople(plain, language);
    if (failed.pressedSend) line += ". " + L10n::text(L10n::Key::sendWasPressed, language);
    return end < 0 ? line : line + failed.reason.sliced(end);
}

} // namespace orvane::AgentEvent
