// All ports of this desktop. Needs a QGuiApplication; works without a display, a session bus or sound, whose
// ports then answer that nothing is there.
#pragma once

#include "base/Clock.h"
#include "platform/Platform.h"

#include <memory>

namespace orvane {

class LinuxPlatform {
public:
    // Before the QGuiApplication: where no display answers, Qt would end the program.
    static void doWithoutDisplay();

    // The secrets are kept where the caller says: a keychain is not for every program.
    LinuxPlatform(Clock& clock, Secrets& secrets);
    ~LinuxPlatform();

    Platform ports();

private:
    struct Parts;
    std::unique_ptr<Parts> m_parts;
    Secrets& m_secrets;
};

} // namespace orvane
