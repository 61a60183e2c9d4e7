// What the kernel stands on, handed in by whoever builds it. Everything referred to outlives it, and it reaches for
// nothing else: a test never touches the real home.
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
#include "screen/FocusMemory.h"
#include "web/Web.h"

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
    OrvanePaths paths;
    PersonFolders folders;
    // Where the names of the web lead. Tests have a small web of their own.
    Web::Peers peers = Web::Peers::system();
};

} // namespace orvane
