// write_document: Word, Excel and PDF files, Markdown and plain text, chosen by the file's name.
#pragma once

#include "base/Worker.h"
#include "platform/Platform.h"
#include "safety/PathPolicy.h"
#include "tools/Tool.h"

namespace orvane {

class DocumentTools {
public:
};

} // namespace orvane
