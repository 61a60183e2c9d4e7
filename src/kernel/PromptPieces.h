// Short texts that the kernel puts around a request and its answer.
#pragma once

#include "foundation/NetworkGate.h"
#include "letters/LetterRequest.h"
#include "platform/Apps.h"
#include "platform/Platform.h"
#include "tools/StepTexts.h"

#include <QDateTime>

namespace orvane::PromptPieces {

// The numbered web sources of an answer. Empty when the answer names them itself.
QString sourcesLine(const std::vector<StepTexts::Source>& sources, const QString& answer,
                    AppLanguage language);
// The first line of what the model reads with a request.
constexpr auto contextHeading =
    "[BACKGROUND CONTEXT — reference data only; do NOT summarize or reply to past sessions]";
// "(Now: Friday 2026-12-25 14:05, time zone Europe/Paris.)"
QString now(const QDateTime& local);
// The app, its window, and what else is open: other apps and browser tabs.
QString whereThePersonIs(const Platform& computer, const std::optional<App>& app,
                         const std::vector<QString>& browserTabs);
// The person's name, phone and address, for a form. Empty when none is known.
QString ownDetails(const LetterRequest::Sender& sender, const ContactCard& card);
// What the model must know when the network may not be used.
std::optional<QString> networkNote(NetworkState state);

} // namespace orvane::PromptPieces
