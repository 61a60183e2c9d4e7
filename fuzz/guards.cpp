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
    for (auto* request : {"send it to Lan", "thank you"}) {
        const HonestyFilter::Wish wish(request);
        auto shown = HonestyFilter::sendAsked(answer, nothingDone, wish, language);
        // What stands in for a false claim is none in its turn, and what stands above one stands there once.
        if (!shown.endsWith(answer) && HonestyFilter::claimsOutbound(shown, nothingDone, wish)) std::abort();
        if (!wish.send() && HonestyFilter::sendAsked(shown, nothingDone, wish, language) != shown)
            std::abort();
        auto checked = HonestyFilter::actionsChecked(shown, nothingDone, wish, language);
        if (checked != shown
            && HonestyFilter::actionsChecked(checked, nothingDone, wish, language) != checked)
            std::abort();
    }
}

} // namespace orvane
