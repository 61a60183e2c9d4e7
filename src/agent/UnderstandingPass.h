// Understands a request with one short question to the model before the agent loop starts. Every value is checked against
// the person's own words, so the model may only leave things out.
#pragma once

#include "inference/InferenceProvider.h"
#include "models/ModelCatalogue.h"
#include "request/Understanding.h"

namespace orvane::UnderstandingPass {

// `said`: the person's words for this request, one text for each message. `answered`: the earlier request that these words
// answer a question about; its recipients count too. Reads no material, so that a second model can take over if the first
// fails.
Task<Understanding> read(std::vector<QString> said, QString answered, QString recentConversation,
                         InferenceProvider& provider, Clock& clock, RequestScope scope);
// The question to the model.
GenerateRequest request(const std::vector<QString>& said, const QString& recentConversation);
Understanding parse(const QString& reply, const std::vector<QString>& said, const QString& answered = {});

// Whether the system's own model reads requests: the person's choice, or else only if memory is scarce.
bool prefersSystemModel(ModelCatalogue::HardwareTier tier, std::optional<bool> preference, bool isAvailable);

} // namespace orvane::UnderstandingPass
