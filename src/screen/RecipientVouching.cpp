/*
 * Weighs names and addresses against the words of the request and the texts read for it. The
 * constructor gathers named people, source words and addresses once, and strength,
 * unnamedRecipients and otherMatches judge from these sets alone. The static methods work without
 * them: they search a look at the window, or the task's records, for texts and recipients that a
 * caller may count as further evidence. Names are compared as sets of words, so order and
 * repetition do not matter, while addresses are compared whole and without regard to case.
 */
#include "screen/RecipientVouching.h"

#include "base/Text.h"
#include "request/PersonNames.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"
#include "screen/ComposeReader.h"

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;

static std::set<QString> asSet(const std::vector<QString>& words) { return {words.begin(), words.end()}; }

static bool holdsAll(const std::set<QString>& words, const std::set<QString>& wanted) {
    // This needs both ranges sorted, which std::set ensures. Every set holds an empty one, so
    // empty word sets are dropped before they get here as `wanted`; otherwise one of them would
    // match everybody.
    return std::ranges::includes(words, wanted);
}

// Each name or alias keeps its own word set, because a match must cover one whole person. The
// source words of all texts go into one pool instead, so words from different texts can support a
// name together.
RecipientVouching::RecipientVouching(const RequestContext& context, const std::vector<QString>& alsoRead) {
    for (const auto* names : {&context.named, &context.aliases}) {
        for (const auto& name : *names) {
            if (auto words = asSet(PersonNames::personWords(name)); !words.empty()) m_named.push_back(words);
        }
    }
    for (const auto* texts : {&context.said(), &context.read(), &alsoRead}) {
        for (const auto& text : *texts) {
            for (auto& word : PersonNames::sourceWords(text)) m_sources.insert(word);
            for (const auto& address : RequestWords::emails(text)) m_addresses.insert(address.toLower());
            for (const auto& address : RequestWords::emailsInAnyScript(text))
                m_addresses.insert(address.toLower());
        }
    }
}

// An exact match with a named person comes first, then a name that contains all words of one, and
// only then the pooled source words. With {anna, berg} named, the words {anna, berg} give 2 and
// {anna, maria, berg} give 1. A name without usable words gives 0.
int RecipientVouching::strength(const QString& name) const {
    auto words = asSet(PersonNames::nameWords(name));
    if (words.empty()) return 0;
    if (std::ranges::count(m_named, words)) return 2;
    if (std::ranges::any_of(m_named, [&](const Words& named) { return holdsAll(words, named); })) return 1;
    auto found = size_t(std::ranges::count_if(words, [&](auto& word) { return m_sources.contains(word); }));
    // If the request names somebody, a name found only in the sources cannot rank as high as that
    // person, so it gets 1. Only when nobody is named can the sources give full support.
    if (found == words.size()) return m_named.empty() ? 2 : 1;
    // Half of the words are enough for 1: two of three found gives 4 >= 3, but one of three gives
    // 2 >= 3, which fails.
    return found * 2 >= words.size() ? 1 : 0;
}

std::vector<QString> RecipientVouching::unnamedRecipients(const OutboundDraft& draft) const {
    auto unnamed = draft.recipients;
    std::erase_if(unnamed, [&](const QString& recipient) {
        // An address must be known as a whole, since one differing letter is another mailbox. For
        // a name, support in part is enough.
        return recipient.contains('@') ? m_addresses.contains(recipient.toLower()) : strength(recipient) > 0;
    });
    return unnamed;
}

// ---- People in lists

static bool isSamePlace(const std::optional<QRectF>& one, const std::optional<QRectF>& other) {
    if (!one || !other || one->isEmpty() || other->isEmpty()) return false;
    auto area = [](const QRectF& frame) { return frame.width() * frame.height(); };
    auto common = *one & *other;
    // The overlap must cover half of the smaller frame. A 100 by 20 label inside a 300 by 40 row
    // shares 2000 with it, and half of the smaller area is 1000, so the two are one place.
    return !common.isEmpty() && area(common) >= std::min(area(*one), area(*other)) / 2;
}

// Rows with more than a name, such as a message and its time, can be told apart.
static bool isOnlyName(const QString& label) {
    auto words = PersonNames::nameWords(label).size();
    return words > 0 && words <= 5 && !Text::isLongerThan(label, 40);
}

std::vector<QString> RecipientVouching::otherMatches(const QString& name, const ScreenSnapshot& look) const {
    auto wanted = strength(name);
    // A name that nothing supports has no rivals to weigh, and without this test `wanted` would be
    // 0 and let unsupported labels through below.
    if (wanted < 1 || !isOnlyName(name)) return {};
    // "Budget: one more thing" shares words with "write Sarah about the budget", but is nobody called Sarah. Her bare
    // address is not another person either.
    auto mayBeMeant = [&](const QString& label) {
        auto words = PersonNames::nameWords(label);
        bool isCalledSo =
            m_named.empty() || std::ranges::any_of(m_named, [&](const Words& named) {
                return std::ranges::any_of(words, [&](auto& word) { return named.contains(word); });
            });
        bool isAddress = label.contains('@') && !label.contains(' ') && !name.contains('@');
        return isCalledSo && !isAddress;
    };
    struct Seen {
        const Element* element;
        QString folded;
    };
    std::vector<Seen> seen;
    std::vector<QString> others;
    int ofThatName = 0;
    for (const auto& one : look.elements) {
        auto label = one.label();
        if (ElementRoles::editable.contains(one.role) || !isOnlyName(label) || !look.isListed(one.index))
            continue;
        // A row and the elements in it are one entry.
        auto folded = Text::fold(label);
        // Equal text alone does not make two elements one entry: one must also lie in the other's
        // subtree, from index up to but not including end, or share its place. So two people with
        // the same name in separate rows stay two entries, and both are counted.
        bool isKnown = std::ranges::any_of(seen, [&](const Seen& entry) {
            bool isInside = one.index > entry.element->index && one.index < entry.element->end;
            return entry.folded == folded && (isInside || isSamePlace(entry.element->frame, one.frame));
        });
        if (isKnown) continue;
        seen.push_back({&one, folded});
        if (folded == Text::fold(name)) {
            ++ofThatName;
        } else if (mayBeMeant(label) && strength(label) >= wanted
                   && std::ranges::none_of(others,
                                           [&](auto& other) { return Text::fold(other) == folded; })) {
            others.push_back(label);
        }
    }
    // Two separate entries with the wanted name mean that the name itself does not tell which
    // person is meant, so it leads the list.
    if (ofThatName >= 2) others.insert(others.begin(), name);
    return others;
}

// ---- What the window says of people

// The rows of the recipient fields, where apps show each typed address.
static std::vector<std::pair<int, int>> recipientRows(const ScreenSnapshot& look) {
    std::vector<std::pair<int, int>> rows;
    for (const auto& area : ComposeReader::areas(look)) {
        for (int field : area.fields) {
            const auto* row = look.element(field);
            if (!ComposeReader::recipientWords.isIn(row->label())) continue;
            // Climbs from the field to the largest box that holds no second field of the area and
            // not its send button. The break keeps the last box that passed, so chips beside the
            // field belong to the row but other fields do not.
            for (const auto* around : look.ancestors(field)) {
                auto holds = [&](int one) { return one >= around->index && one < around->end; };
                if (std::ranges::count_if(area.fields, holds) > 1 || (area.send && holds(*area.send))) break;
                row = around;
            }
            rows.push_back({row->index, row->end});
        }
    }
    return rows;
}

static bool isIn(const std::vector<std::pair<int, int>>& parts, int index) {
    return std::ranges::any_of(parts, [&](auto& part) { return index >= part.first && index < part.second; });
}

std::vector<QString> RecipientVouching::shownWithAddress(const std::vector<QString>& named,
                                                         const ScreenSnapshot& look, const ScreenTask* task) {
    std::vector<Words> people;
    // Entries that are addresses already need no address found for them, and those without usable
    // words would match every text.
    for (const auto& name : named) {
        auto words = asSet(PersonNames::personWords(name));
        if (!name.contains('@') && !words.empty()) people.push_back(words);
    }
    std::vector<QString> texts;
    if (people.empty()) return texts;
    auto wasTyped = [&](const QString& text) {
        auto addresses = RequestWords::emails(text);
        // Without a task there is no record of the typing, so each address counts as typed and no
        // text from a recipient row is accepted.
        return !task || std::ranges::any_of(task->typed, [&](const ScreenTask::Typed& typed) {
            return std::ranges::any_of(addresses, [&](const QString& address) {
                return typed.text.contains(address, Qt::CaseInsensitive);
            });
        });
    };
    // The rows are worked out only once a text with an address and a person's full name turns up,
    // and then kept for the rest of the loop.
    std::optional<std::vector<std::pair<int, int>>> rows;
    for (const auto& one : look.elements) {
        bool isField = ElementRoles::editable.contains(one.role);
        auto text = isField ? one.value.value_or("") : one.name();
        if (Text::isLongerThan(text, 200) || RequestWords::emails(text).empty()) continue;
        auto words = asSet(PersonNames::nameWords(text));
        if (std::ranges::none_of(people, [&](const Words& person) { return holdsAll(words, person); }))
            continue;
        if (!rows) rows = recipientRows(look);
        // A mail program completes a name that was written in the field for recipients.
        if (isIn(*rows, one.index) ? !wasTyped(text) : !isField) texts.push_back(text);
    }
    return texts;
}

std::vector<QString> RecipientVouching::shownWith(const QString& recipient, const RequestContext& context,
                                                  const ScreenTask& task) {
    auto texts = context.read();
    texts.insert(texts.end(), task.shownWithAddress.begin(), task.shownWithAddress.end());
    std::erase_if(texts, [&](const QString& text) {
        return Text::isLongerThan(text, 200) || !text.contains(recipient, Qt::CaseInsensitive);
    });
    return texts;
}

// The start of the thread: its heading, or the whole window if that is named after the thread.
static std::optional<int> threadStart(const std::vector<QString>& subjects, const ScreenSnapshot& look) {
    auto names = [&](const QString& text) {
        return std::ranges::any_of(subjects,
                                   [&](auto& subject) { return Text::fold(text).contains(subject); });
    };
    for (const auto& one : look.elements) {
        if (one.role == Role::heading && names(one.name())) return one.index;
    }
    return names(look.windowTitle) ? std::optional(-1) : std::nullopt;
}

// "Lan Phạm <lan@example.com>", and not a sentence with an address in it.
static bool namesSender(const QString& text) {
    auto pieces = text.simplified().count(' ') + 1;
    return !text.isEmpty() && !Text::isLongerThan(text, 120)
           && (pieces <= 5 || (pieces <= 8 && text.contains('<')));
}

static const Phrases replies{"trả lời", "hồi âm", "phản hồi", "reply", "respond", "answer"};

bool RecipientVouching::namesSomebody(const RequestContext& context) {
    static const Phrases pronouns{"him", "her", "them", "it",     "he",     "she",   "they",
                                  "họ",  "nó",  "ấy",   "anh ấy", "chị ấy", "cô ấy", "ông ấy"};
    // An address in the words is enough by itself. Otherwise at least one entry of `named` must be
    // something other than a pronoun.
    return !RequestWords::emails(context.currentWords() + " " + context.asked).empty()
           || std::ranges::any_of(context.named,
                                  [](const QString& name) { return !pronouns.contains(name); });
}

// Returns all recipients of the draft or none. The words must show that an answer is wanted, by
// the subject, by a send request that names nobody, or by a word for replying, and no address may
// have been typed.
std::vector<QString> RecipientVouching::answeredByApp(const OutboundDraft& draft, const ScreenSnapshot& look,
                                                      const RequestScope& scope) {
    const auto& task = scope->part<ScreenTask>();
    auto words = scope->context.currentWords();
    // While the field is still in the window, its label decides whether it was for recipients.
    // Once it is gone, any typed text with an address counts, which errs towards vouching for
    // nobody.
    bool typedAddress = std::ranges::any_of(task.typed, [&](const ScreenTask::Typed& typed) {
        auto field = look.index(typed.field);
        return field ? ComposeReader::recipientWords.isIn(look.element(*field)->label())
                     : !RequestWords::emailsInAnyScript(typed.text).empty();
    });
    // "Tell everybody on the budget mail" names the letter that is answered: "Re: Budget".
    auto answered = draft.subject.value_or("").section(": ", 1).trimmed();
    // What stands before the first ": " has been cut off, so "Re: Budget" leaves "Budget". A
    // subject without such a prefix leaves nothing, and then only a word for replying can help.
    bool isNamed = Text::isLongerThan(answered, 2) && Text::hasWords(Text::fold(words), Text::fold(answered));
    // "Tell her yes" means whoever wrote the letter that is answered.
    bool isUnderstood =
        !answered.isEmpty() && scope->part<Understanding>().send && !namesSomebody(scope->context);
    bool isMeant = isNamed || isUnderstood || replies.isIn(words);
    return isMeant && !typedAddress ? draft.recipients : std::vector<QString>();
}

// Needs a word for replying and a quoted subject that the window shows as a heading or in its
// title. Senders are then gathered after that start, outside editable fields and the draft that
// belongs to `send`.
std::vector<QString> RecipientVouching::openThreadSenders(const std::vector<QString>& said, int send,
                                                          const ScreenSnapshot& look) {
    if (!replies.isIn(Text::joined(said, "\n"))) return {};
    std::vector<QString> subjects;
    for (const auto& text : said) {
        for (const auto& phrase : RequestWords::quotedPhrases(text)) subjects.push_back(Text::fold(phrase));
    }
    // The subjects are searched for inside longer texts, where one or two letters would match
    // almost anything.
    std::erase_if(subjects, [](const QString& subject) { return !Text::isLongerThan(subject, 2); });
    auto start = threadStart(subjects, look);
    if (!start) return {};

    // A draft cannot vouch for its own recipients.
    std::vector<std::pair<int, int>> draft;
    for (const auto& area : ComposeReader::areas(look)) {
        if (area.send != send) continue;
        for (int field : area.fields) draft.push_back({field, look.element(field)->end});
    }
    std::set<QString> known;
    std::vector<QString> senders;
    auto note = [&](const QString& text) {
        bool isNew = false;
        for (const auto& address : RequestWords::emails(text))
            isNew |= known.insert(address.toLower()).second;
        if (isNew) senders.push_back(text);
    };
    for (const auto& one : look.elements) {
        if (one.index <= *start || ElementRoles::editable.contains(one.role) || isIn(draft, one.index))
            continue;
        for (const auto& text : {one.label(), one.value.value_or(""), one.description}) {
            if (namesSender(text.trimmed())) note(text.trimmed());
        }
    }
    // Only the address is noted, not the title around it, which may hold other words.
    for (const auto& address : RequestWords::emails(look.windowTitle)) note(address);
    return senders;
}

} // namespace orvane
