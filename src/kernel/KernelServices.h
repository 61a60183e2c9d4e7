// All services that the kernel uses. Its creator passes them in, and they must outlive it. The kernel uses nothing else, so
// a test never touches the real home.
#pragma once

#include "base/NotificationCenter.h"
#include "base/Settings.h"
#include "foundation/OrvanePaths.h"
#include "foundation/RequestTrace.h"
#include "inference/InferenceProvider.h"
#include "models/ModelCatalogue.h"
#include "platform/PersonFolders.h"
#include "platform/Platform.h"
#include "safety/SecretVault.h"
#include "screen/ScreenSession.h"

namespace orvane {

struct KernelServices {
    Platform computer;
    Clock& clock;
    Settings& settings;
    NotificationCenter& notifications;
    RequestTrace& trace;
    SecretVault& vault;
    ModelCatalogue& catalogue;
    InferenceProvider& provider;
    const FocusMemory& focus;
    ScreenSession& screen;
    OrvanePaths paths;
    PersonFolders folders;
};

} // namespace orvane
