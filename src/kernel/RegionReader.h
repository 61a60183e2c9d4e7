// Describes the region of the screen that the person framed, for the model. Main thread.
#pragma once

#include "kernel/KernelServices.h"
#include "request/TaskOrigin.h"
#include "safety/AuditLedger.h"

namespace orvane::RegionReader {

// Throws an Error that tells the person why nothing could be read. Leaves no picture of the screen behind.
Task<QString> read(const KernelServices& kernel, AuditLedger* ledger, PhantomSelection region,
                   AppLanguage language, RequestScope scope);

} // namespace orvane::RegionReader
