/*
 * Holds an answer against what the tools of the request did and gave, and returns the first
 * objection, or nothing when the answer may pass. Four checks run in a fixed order: untrue claims,
 * giving up untried, figures worked out by head, the wrong language. What the model was already
 * told is kept in flags of the object, so the same object has to see every answer to one request.
 * Those flags bound how often an answer can be sent back: a fault that was told often enough goes
 * through.
 */
#include "agent/AnswerReview.h"

#include "agent/AnswerReading.h"
#include "agent/LoopPrompt.h"
#include "agent/WorkflowCompletionValidator.h"
#include "base/Text.h"
#include "formats/FileKind.h"
#include "request/Understanding.h"
#include "tools/EarlierRuns.h"
#include "tools/StepTexts.h"
#include "voice/SpokenText.h"

namespace orvane {

// `m_deeds` has to come from `m_scope`, as the parameter is moved from by then. That works because
// `m_scope` is declared before it in the class.
AnswerReview::AnswerReview(RequestScope scope, const QString& request, std::optional<AppLanguage> language,
                           OfferTools offerTools)
    : m_scope(std::move(scope)),
      m_request(Wanted::saidIn(request)),
      m_language(language),
      m_offerTools(std::move(offerTools)),
      m_deeds(m_scope->part<Deeds>()) {}

// A check that objects ends the round, so the later ones keep their flags unspent and have their
// turn at the next answer. The first can also silence the second, through `m_toldToTry`.
std::optional<AnswerReview::Objection> AnswerReview::objection(const QString& answer) {
    if (auto objection = whatIsNotTrue(answer)) return objection;
    if (auto objection = whatWasNotTried(answer)) return objection;
    if (auto objection = whatWasAddedUpByHead(answer)) return objection;
    return whatCannotBeRead(answer);
}

// Claims that no tool of this request backs, each kind told once.
std::optional<AnswerReview::Objection> AnswerReview::whatIsNotTrue(const QString& answer) {
    const auto& ledger = m_deeds.ledger;
    auto wish = HonestyFilter::Wish::of(m_scope);
    auto claims = HonestyFilter::unconfirmedActions(answer, ledger, wish);
    // For a question about earlier work this branch always returns, so the checks below judge only
    // work of this request. `isTrue` stands first in the condition, so that a true answer does not
    // use up the objection.
    if (wish.earlier) {
        bool isTrue = claims.empty() && !HonestyFilter::claimsOutbound(answer, ledger, wish);
        if (isTrue || !isNew(m_toldOfUnproven)) return {};
        return Objection{"(an answer about earlier work did not fit what was done)",
                         "That is not what happened. This is all that was done before:\n"
                             + m_scope->part<EarlierRuns>().told() + "\nAnswer from that."};
    }
    // `isNew` sets its flag as it is asked, so it has to be the last operand: before the check, it
    // would spend the one objection on a harmless answer.
    if (HonestyFilter::claimsOutbound(answer, ledger, wish) && isNew(m_toldOfSendClaim)) {
        return Objection{
            "(an answer claimed a send that did not happen in this request)",
            "Nothing has been sent in this request — what earlier turns did does not count. Do what was "
            "asked now, with the tools, or answer that it was not sent."};
    }
    if (HonestyFilter::deniesWhatWasDone(answer, ledger, wish) && isNew(m_toldOfDenial)) {
        // Never in the words of a page that was read after it.
        auto isDeed = [](const ToolRun& run) {
            const auto& tool = run.nature();
            // Where the run itself does not say whether its result holds outside text, the tool's
            // own `taints` decides.
            return run.result.succeeded() && tool.changesSomething && tool.isAction
                   && !run.result.holdsOutsideText.value_or(tool.taints);
        };
        // Searched from the back, so the latest deed is the one quoted, with the first line of its
        // output.
        auto done = std::ranges::find_if(m_deeds.runs.rbegin(), m_deeds.runs.rend(), isDeed);
        auto what = done == m_deeds.runs.rend() ? QString() : done->result.output.section('\n', 0, 0) + " ";
        return Objection{"(an answer denied what was done)",
                         "It was done: " + what + "Tell the person that."};
    }
    if (claims.empty()) return {};
    // Who insists, though nothing at all was done, is told what to say: "your pizza is on its way" helps nobody.
    bool saysItActed = !wish.orders.empty() || std::ranges::any_of(claims, &Order::isVague);
    // When something was to be done or a claim is vague, only changes count: a tool that merely
    // read something still leaves this idle. Otherwise it takes a lookup for which nothing at all
    // was done.
    bool wasIdle = saysItActed ? ledger.changes.empty() : wish.isLookup && ledger.done.empty();
    // `m_toldOfUnproven` is still false at the first untrue claim, which therefore goes on to the
    // offer of tools below. Only a second one ends up here.
    if (m_toldOfUnproven && wasIdle && isNew(m_toldThatNothingWasDone)) {
        m_toldToTry = true;
        return Objection{
            "(an answer insisted on what was not done)",
            "That is not true: nothing was done. Tell the person, in one sentence, that you could "
            "not do it."};
    }
    if (!isNew(m_toldOfUnproven)) return {};
    // Offering also shows the tools to the model, so it waits until it is certain that an
    // objection follows.
    auto tools = m_offerTools(wish, claims);
    // "Undo that" names nothing.
    const auto& before = m_scope->part<EarlierRuns>();
    bool goesOn = tools.isEmpty() && !before.requests.empty();
    if (goesOn) tools = " This is what was done before:\n" + before.told();
    if (auto warning = WorkflowCompletionValidator::unverifiedSideEffectWarning(claims, m_deeds.runs))
        return Objection{"(blocked unverified side-effect claim)", *warning + tools};
    std::vector<QString> names;
    for (const auto& claim : claims) names.push_back(claim.name.en);
    return Objection{
        "(an answer claimed what no tool of this request showed)",
        "Nothing in this request shows that this happened: " + Text::joined(names, ", ")
            + ". Do it now with the tools and look at the screen to check, or answer that it could "
              "not be done."
            + tools};
}

// "I have no access to that", where a tool has it and was never called.
std::optional<AnswerReview::Objection> AnswerReview::whatWasNotTried(const QString& answer) {
    if (m_deeds.ledger.tried || !AnswerReading::saysItCannot(answer)) return {};
    auto wish = HonestyFilter::Wish::of(m_scope);
    if (wish.earlier) return {};
    bool wasRead = wish.orders.empty() && !m_scope->part<Understanding>().material.empty();
    // This shares its flag with the offer of tools below, so the model hears only one of the two.
    if (wasRead && isNew(m_toldToTry)) {
        return Objection{"(an answer said no to what was read already)",
                         "You can: what it says was read for you, and stands in the request above. Answer "
                         "from that."};
    }
    bool wantsText = wish.isText && wish.orders.empty();
    if (wantsText || SpokenText::asksBack(answer) || m_toldToTry) return {};
    auto tools = m_offerTools(wish, wish.orders);
    if (tools.isEmpty()) return {};
    // Set only now: where no tool fits, the "cannot" passes and the flag stays unspent.
    m_toldToTry = true;
    return Objection{"(an answer said no before anything was tried)",
                     "You can, and have not tried." + tools + " Call it now."};
}

// "The total is 2,115", of a table that gives 2,315.
std::optional<AnswerReview::Objection> AnswerReview::whatWasAddedUpByHead(const QString& answer) {
    auto wish = HonestyFilter::Wish::of(m_scope);
    if (!wish.orders.empty() || m_toldToCalculate) return {};
    auto isTable = [](const QString& file) {
        auto reader = FileKind::of(file).reader;
        return reader == FileKind::Reader::delimited || reader == FileKind::Reader::workbook;
    };
    // A copy, since the texts that were read for the person are added for this check alone.
    auto given = m_deeds.ledger.given;
    bool readTable = false;
    for (const auto& one : m_scope->part<Understanding>().material) {
        readTable |= isTable(one.name);
        given += one.text + "\n";
    }
    for (const auto& run : m_deeds.runs) {
        // One successful calculation ends the check, whatever figures the answer holds. A failed
        // one does not count, nor does a table that could not be read.
        if (run.nature().calculates && run.result.succeeded()) return {};
        readTable |= run.result.succeeded() && isTable(StepTexts::file(run.call));
    }
    AnswerReading::Asked asked{.request = Saying(wish.request), .isLookup = true, .sawTools = true};
    if (!readTable || !AnswerReading::isInvented(answer, asked, given)) return {};
    // Changed in the local wish only, so that the offer is made for a calculation.
    wish.isCalculation = true;
    auto tools = m_offerTools(wish, {});
    if (tools.isEmpty()) return {};
    m_toldToCalculate = true;
    return Objection{"(an answer held a figure that no tool worked out)",
                     "No tool gave that figure, and it is easily wrong." + tools + " Have it worked out."};
}

// Who wrote in another language than the usual one, or wants a text in it, may be answered in it.
std::optional<AnswerReview::Objection> AnswerReview::whatCannotBeRead(const QString& answer) {
    if (!m_language) return {};
    auto isOther = [&](const QString& text) { return AnswerReading::isInAnotherLanguage(text, *m_language); };
    static const Wording languages(
        "translat\\w+|in (?:english|vietnamese|french|german|spanish|italian|chinese|japanese|korean)|say .*",
        "dịch|tiếng (?:anh|việt|pháp|đức|nhật|hàn|trung|tây ban nha)|nói .*");
    // "Dịch sang tiếng Việt" wants their own.
    static const Wording intoEnglish("to english", "(?:sang|ra|qua) tiếng anh"),
        intoVietnamese("to vietnamese", "(?:sang|ra|qua) tiếng việt");
    // "Dịch sang tiếng Việt" also matches `languages`, which would let any language pass. For a
    // Vietnamese reader this takes that back, and an English answer is still objected to.
    bool wantsOwn = (*m_language == AppLanguage::vi ? intoVietnamese : intoEnglish).isIn(Saying(m_request));
    bool isWanted = !wantsOwn
                    && (isOther(m_request) || languages.isIn(Saying(m_request))
                        || m_scope->part<Understanding>().writesForPerson);
    // "Glad, joyful" and "git commit" may be just what was asked for; "not charging" is English.
    static const Wording english(
        "the|an?|is|are|was|not|no|and|of|in|on|at|for|with|has|have|you|your|it|off|up");
    // The second way catches short English for Vietnamese readers: "Battery: 64%, not charging"
    // has no accents and holds "not", while "git commit" holds no such word. It is off when the
    // request itself is plain, as from somebody who types without accents.
    bool isForeign = isOther(answer)
                     || (*m_language == AppLanguage::vi && AnswerReading::isPlain(answer)
                         && english.isIn(Saying(answer)) && !AnswerReading::isPlain(m_request));
    // Two objections at most: the count goes from 0 to 1 with the reminder, to 2 with the order to
    // translate, and then the answer passes as it is.
    if (isWanted || !isForeign || m_toldOfLanguage >= 2) return {};
    // Told in that language, most follow.
    if (m_toldOfLanguage++ == 1) {
        return Objection{
            "(an answer in the wrong language again)",
            *m_language == AppLanguage::vi
                ? "Hãy dịch câu trả lời vừa rồi sang tiếng Việt và gọi final_answer với bản dịch."
                : "Translate your last answer into English, and call final_answer with that."};
    }
    return Objection{"(an answer in the wrong language)",
                     "The person does not read that language. Say the same again. "
                         + replyReminder(*m_language)};
}

} // namespace orvane
