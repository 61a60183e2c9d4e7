// Reads what a request needs, by one short question to the model before the agent loop starts. The model may only leave
// things out: every value is held against the person's own words.
#pragma once

#include "inference/InferenceProvider.h"
#include "models/ModelCatalogue.h"
#include "request/Understanding.h"

namespace orvane::UnderstandingPass {

// `said`: the person's words for this request, one text for each message. Gathers no material: a second reader can take
// over where the first fails. `answered`: the earlier request that these words answer a question about; whom it names is meant
// now too.
Task<Understanding> read(std::vector<QString> said, QString answered, QString recentConversation,
                         InferenceProvider& provider, Clock& clock, RequestScope scope);
// What the model is asked.
GenerateRequest request(const std::vector<QString>& said, const QString& recentConversation);
Understanding parse(const QString& reply, const std::vector<QString>& said, const QString& answered = {});

// Whether the system's own model reads the requests: as the person chose, else where memory is scarce.
bool prefersSystemModel(ModelCatalogue::HardwareTier tier, std::optional<bool> preference, bool isAvailable);

} // namespace orvane::UnderstandingPass
