// Feeds a reader of outside input with millions of mutated inputs, under the sanitizers.
//
// A new target is a file fuzz/NAME.cpp that defines `fuzz`, and a line in fuzz/CMakeLists.txt. Words that its
// inputs are made of stand in fuzz/NAME.dict. `fuzz/run NAME` builds and runs it.
#pragma once

#include <QByteArrayView>

namespace orvane {

// Reads one input. Whatever it is, this must neither crash nor take more than 50 ms.
void fuzz(QByteArrayView input);

} // namespace orvane
