// The former name of scripts/ConversationScript.h, for those who still include it.
#pragma once

#include "scripts/ConversationScript.h"
