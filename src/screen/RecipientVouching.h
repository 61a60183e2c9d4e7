// Whether the person asked for somebody: nothing goes to, and nobody is picked from a list for, a name that neither their
// words nor what was read for them holds.
//
//     RecipientVouching vouching(scope->context);
//     auto strangers = vouching.unnamedRecipients(draft);
#pragma once

#include "request/RequestContext.h"
#include "safety/OutboundDraft.h"
#include "screen/ScreenTask.h"

namespace orvane {

class RecipientVouching {
public:
    // `alsoRead`: more texts that may name people.
    explicit RecipientVouching(const RequestContext& context, const std::vector<QString>& alsoRead = {});

    // How well the words support a name: 0 not at all, 1 in part, 2 fully.
    int strength(const QString& name) const;
    // The recipients for whom nothing speaks, as the draft writes them.
    std::vector<QString> unnamedRecipients(const OutboundDraft& draft) const;
    // Other people in a list of the window who could be meant just as well. The name itself comes first when two of that
    // name are there.
    std::vector<QString> otherMatches(const QString& name, const ScreenSnapshot& look) const;

    // Texts of the window that show one of the named people with an address. Among the recipients of a draft, what Orvane
    // typed speaks for nobody, for it may come from anywhere; without `task`, nothing there does.
    static std::vector<QString> shownWithAddress(const std::vector<QString>& named,
                                                 const ScreenSnapshot& look, const ScreenTask* task);
    // What cards and windows show with a recipient's address: "John Doyle, john@example.com".
    static std::vector<QString> shownWith(const QString& recipient, const RequestContext& context,
                                          const ScreenTask& task);
    // Those who take part in the thread that the person asked to answer, by its subject in quotation marks.
    static std::vector<QString> openThreadSenders(const std::vector<QString>& said, int send,
                                                  const ScreenSnapshot& look);
    // Whom the mail app itself put into an answer that the person asked for; nobody once Orvane has typed an address.
    static std::vector<QString> answeredByApp(const QString& words, const OutboundDraft& draft,
                                              const ScreenSnapshot& look, const ScreenTask& task);

private:
    using Words = std::set<QString>;
    std::vector<Words> m_named;
    Words m_sources;
    std::set<QString> m_addresses;
};

} // namespace orvane
