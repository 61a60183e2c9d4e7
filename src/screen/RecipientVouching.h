// Checks that the person meant somebody, before a message goes to them or they are picked from a list: their name must be
// in the person's words or in what was read for the person.
//
//     RecipientVouching vouching(scope->context);
//     auto strangers = vouching.unnamedRecipients(draft);
#pragma once

#include "request/RequestScope.h"
#include "safety/OutboundDraft.h"
#include "screen/ScreenTask.h"

namespace orvane {

class RecipientVouching {
public:
    // `alsoRead`: more texts that may name people.
    explicit RecipientVouching(const RequestContext& context, const std::vector<QString>& alsoRead = {});

    // How well the words support a name: 0 not at all, 1 in part, 2 fully.
    int strength(const QString& name) const;
    // The draft's recipients that nothing vouches for.
    std::vector<QString> unnamedRecipients(const OutboundDraft& draft) const;
    // Others in the window's lists who fit the words just as well. Begins with `name` itself if two people have it.
    std::vector<QString> otherMatches(const QString& name, const ScreenSnapshot& look) const;

    // Texts of the window that show a named person with an address. Among a draft's recipients, addresses that Orvane typed
    // do not count, as they may come from anywhere; without `task`, none there count.
    static std::vector<QString> shownWithAddress(const std::vector<QString>& named,
                                                 const ScreenSnapshot& look, const ScreenTask* task);
    // Texts of cards and windows that show a recipient's address: "John Doyle, john@example.com".
    static std::vector<QString> shownWith(const QString& recipient, const RequestContext& context,
                                          const ScreenTask& task);
    // The people in the thread that the person asked to answer, found by its quoted subject.
    static std::vector<QString> openThreadSenders(const std::vector<QString>& said, int send,
                                                  const ScreenSnapshot& look);
    // Whether the request names who it is for. "Her" is no name.
    static bool namesSomebody(const RequestContext& context);
    // The recipients that the mail app put into an answer the person asked for; none once Orvane has typed an address.
    static std::vector<QString> answeredByApp(const OutboundDraft& draft, const ScreenSnapshot& look,
                                              const RequestScope& scope);

private:
    using Words = std::set<QString>;
    std::vector<Words> m_named;
    Words m_sources;
    std::set<QString> m_addresses;
};

} // namespace orvane
