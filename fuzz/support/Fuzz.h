// Feeds a reader of outside input with millions of mutated inputs, under the sanitizers.
//
// A new target is a file fuzz/NAME.cpp that defines `fuzz`, and a line in fuzz/CMakeLists.txt. fuzz/NAME.dict may list
// typical words of its inputs. `fuzz/run NAME` builds and runs it.
#pragma once

#include <QByteArrayView>

namespace orvane {

// Reads one input. No input may make it crash or take more than 50 ms.
void fuzz(QByteArrayView input);

} // namespace orvane
