// Answers of a model, as the checks read them that keep false claims, talk about the reply format and a stranger's
// name from the person.
#include "agent/HonestyFilter.h"
#include "agent/Identity.h"
#include "tools/FormatLeak.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto answer = QString::fromUtf8(input);
    Identity::claimsBaseVendorIdentity(answer, "who are you?");
    if (holdsFormatRepairPhrase(answer) && !looksLikeFormatLeak(answer, "")) std::abort();
    const HonestyFilter::Ledger nothingDone;
    auto language = input.size() % 2 ? AppLanguage::en : AppLanguage::vi;
    // Neither replacement may be taken for a claim in its turn.
    auto shown = HonestyFilter::sendAsked(answer, nothingDone, false, language);
    if (shown != answer && HonestyFilter::claimsOutbound(shown)) std::abort();
    auto checked = HonestyFilter::actionsChecked(shown, nothingDone, language);
    if (checked != shown && HonestyFilter::actionsChecked(checked, nothingDone, language) != checked)
        std::abort();
}

} // namespace orvane
