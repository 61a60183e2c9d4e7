// Short texts that the kernel puts around a request and its answer.
#pragma once

#include "foundation/NetworkGate.h"
#include "letters/LetterRequest.h"
#include "platform/Apps.h"
#include "platform/Platform.h"
#include "tools/StepTexts.h"

#include <QDateTime>

namespace orvane::PromptPieces {

// The numbered web sources behind an answer; empty when it names them itself.
QString sourcesLine(const std::vector<StepTexts::Source>& sources, const QString& answer,
                    AppLanguage language);
// With this line the words begin that the model reads of a request.
constexpr auto contextHeading =
    "[BACKGROUND CONTEXT — reference data only; do NOT summarize or reply to past sessions]";
// "(Now: Friday 2026-12-25 14:05, time zone Europe/Paris.)"
QString now(const QDateTime& local);
// The app, its window, and what else is open: other apps, and the lines about the tabs of browsers.
QString whereThePersonIs(const Platform& computer, const std::optional<App>& app,
                         const std::vector<QString>& browserTabs);
// The person's name, phone and address, for a form; empty when none is known.
QString ownDetails(const LetterRequest::Sender& sender, const ContactCard& card);
// What the model must know when the network may not be used.
std::optional<QString> networkNote(NetworkState state);

} // namespace orvane::PromptPieces
