// Reads a person from a vCard, the text form in which address books exchange contacts.
#pragma once

#include "platform/Contacts.h"

namespace orvane {

ContactCard readVCard(const QString& text);

} // namespace orvane
