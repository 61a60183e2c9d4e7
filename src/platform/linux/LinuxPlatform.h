// All ports of this desktop. Needs a QGuiApplication; works without a display, a session bus or sound, whose
// ports then answer that nothing is there.
#pragma once

#include "base/Clock.h"
#include "platform/Platform.h"

#include <memory>

namespace orvane {

class LinuxPlatform {
public:
    // Must run before the QGuiApplication exists: without a display, Qt would end the program.
    static void doWithoutDisplay();

    // The caller chooses where secrets are kept, because not every program should use the keychain.
    LinuxPlatform(Clock& clock, Secrets& secrets);
    ~LinuxPlatform();

    Platform ports();

private:
    struct Parts;
    std::unique_ptr<Parts> m_parts;
    Secrets& m_secrets;
};

} // namespace orvane
