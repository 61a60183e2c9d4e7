// Checks a model's reading of a request against the person's words, which are the first line of the input.
#include "agent/UnderstandingPass.h"
#include "base/Text.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto text = QString::fromUtf8(input);
    auto words = text.section('\n', 0, 0);
    auto read = UnderstandingPass::parse(text.section('\n', 1), {words});
    if (!read.wasRead && read != Understanding()) std::abort();
    // The model may leave words out, but not invent any.
    auto folded = Text::fold(words);
    for (const auto& recipient : read.recipients) {
        if (recipient.isEmpty() || !folded.contains(Text::fold(recipient))) std::abort();
    }
    for (const auto& exact : {read.exactSubject, read.exactText}) {
        if (!folded.contains(Text::fold(exact))) std::abort();
    }
}

} // namespace orvane
