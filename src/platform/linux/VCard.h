// One person in the text form in which address books keep and exchange them.
#pragma once

#include "platform/Contacts.h"

namespace orvane {

ContactCard readVCard(const QString& text);

} // namespace orvane
