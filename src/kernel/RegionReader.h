// What stands in the region of the screen that the person framed, in words for the model. Main thread.
#pragma once

#include "kernel/KernelServices.h"
#include "request/TaskOrigin.h"
#include "safety/AuditLedger.h"

namespace orvane::RegionReader {

// Throws an Error whose description tells the person why there is nothing to read. No picture of the screen is left.
Task<QString> read(const KernelServices& kernel, AuditLedger* ledger, PhantomSelection region,
                   AppLanguage language, RequestScope scope);

} // namespace orvane::RegionReader
