// For tools outside of this repository, which know the script by its old place.
#pragma once

#include "scripts/ConversationScript.h"
