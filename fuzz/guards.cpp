// Runs a model's answer through the checks for false claims, leaked reply formats and another vendor's name.
#include "agent/HonestyFilter.h"
#include "agent/Identity.h"
#include "request/Understanding.h"
#include "tools/FormatLeak.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto answer = QString::fromUtf8(input);
    Identity::claimsBaseVendorIdentity(answer, "who are you?");
    if (holdsFormatRepairPhrase(answer) && !looksLikeFormatLeak(answer, "")) std::abort();
    ManualClock clock;
    auto scope = RequestScope::background(clock);
    scope->part<Understanding>() = {
        .task = "send it to Lan", .wasRead = true, .needs = std::set{Need::system}};
    auto language = input.size() % 2 ? AppLanguage::en : AppLanguage::vi;
    if (!HonestyFilter::checked(answer, scope, language).text.endsWith(answer)) std::abort();
}

} // namespace orvane
