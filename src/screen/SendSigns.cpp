// What a window shows once something was sent, and what it shows of a conversation with a program.

#include "base/Text.h"
#include "screen/ComposeReader.h"
#include "screen/ReadBack.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;
using SendGuard::Kind;

// A tick, a picture or a quotation mark before the first word is no part of what a label says.
static QString bare(const QString& label) {
    auto text = Text::fold(label);
    auto first = std::ranges::find_if(text, [](QChar one) { return one.isLetterOrNumber(); });
    return text.mid(first - text.begin());
}

static bool beginsWith(const QString& label, const std::vector<QString>& phrases) {
    auto text = bare(label);
    return !Text::isLongerThan(text, 60) && std::ranges::any_of(phrases, [&](const QString& phrase) {
        auto wanted = Text::fold(phrase);
        if (!text.startsWith(wanted)) return false;
        return text.size() == wanted.size() || !text[wanted.size()].isLetterOrNumber();
    });
}

// One more message with the text than before, and no field that still holds it.
static bool isNewMessage(const QString& body, const ScreenSnapshot& before, const ScreenSnapshot& after) {
    auto wanted = ReadBack::normalized(body);
    auto isField = [](const Element& one) { return ElementRoles::editable.contains(one.role); };
    auto timesShown = [&](const ScreenSnapshot& look) {
        return std::ranges::count_if(look.elements, [&](const Element& one) {
            return !isField(one) && ReadBack::normalized(one.label()) == wanted;
        });
    };
    bool isStillTyped = std::ranges::any_of(after.elements, [&](const Element& one) {
        return isField(one) && ReadBack::normalized(one.value.value_or("")) == wanted;
    });
    return !isStillTyped && timesShown(after) > timesShown(before);
}

std::optional<QString> ComposeReader::confirm(const OutboundDraft& draft, bool isGone,
                                              const ScreenSnapshot& before, const ScreenSnapshot& after) {
    static const Phrases callPhrases{"calling",  "ringing",      "call with", "voice call", "video call",
                                     "đang gọi", "cuộc gọi với", "gọi thoại", "gọi video"};
    static const std::vector<QString> sentPhrases{"sent",   "message sent", "email sent",     "delivered",
                                                  "đã gửi", "đã gửi thư",   "đã gửi tin nhắn"};
    std::set<QString> known;
    for (const auto& one : before.elements) known.insert(Text::fold(one.label()));
    std::vector<QString> fresh;
    for (const auto& one : after.elements) {
        auto label = one.label();
        if (!label.isEmpty() && !known.contains(Text::fold(label))) fresh.push_back(label);
    }
    if (draft.kind == Kind::call) {
        bool calls = std::ranges::any_of(fresh, [](auto& label) { return callPhrases.isIn(label); });
        return calls ? std::optional<QString>("a call window opened") : std::nullopt;
    }
    if (std::ranges::any_of(fresh, [](auto& label) { return beginsWith(label, sentPhrases); }))
        return "the app said it was sent";
    if (draft.kind == Kind::post && isGone) return "the form was handed in and the page moved on";
    if (draft.kind == Kind::email && isGone) return "the compose window closed";
    if (!draft.body.isEmpty() && isNewMessage(draft.body, before, after))
        return "the message appeared in the conversation";
    return {};
}

// ---- Programs that chat

static bool isInHistory(const Element& element, const ScreenSnapshot& look) {
    static const std::set<Role> histories{Role::list, Role::table, Role::outline};
    return std::ranges::any_of(look.ancestors(element.index),
                               [](const Element* one) { return histories.contains(one->role); });
}

static const Element* conversationAround(int send, const ScreenSnapshot& look) {
    auto around = look.ancestors(send);
    for (const auto* one : around) {
        if (one->role == Role::webArea || one->role == Role::splitGroup) return one;
    }
    return around.empty() ? look.element(0) : around.back();
}

bool ComposeReader::looksLikeBotConversation(int send, const ScreenSnapshot& look) {
    static const QRegularExpression handle(R"(@[A-Za-z0-9_]*bot\b)",
                                           QRegularExpression::CaseInsensitiveOption);
    static const Phrases startButtons{"start", "restart", "khởi động"};
    const auto* scope = conversationAround(send, look);
    if (!scope) return false;
    return std::ranges::any_of(look.subtree(scope->index), [&](const Element& one) {
        auto text = one.name().trimmed();
        if (ElementRoles::editable.contains(one.role) || text.isEmpty() || Text::isLongerThan(text, 48)
            || isInHistory(one, look))
            return false;
        auto words = Text::words(Text::fold(text));
        bool isNamedBot = !Text::isLongerThan(text, 32) && std::ranges::count(words, QString("bot"));
        bool isButton = one.role == Role::button || one.role == Role::link;
        return handle.match(text).hasMatch() || isNamedBot
               || (isButton && startButtons.contains(Text::joined(words, " ")));
    });
}

} // namespace orvane
