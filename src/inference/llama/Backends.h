// What computes for all models, those of language and of speech.
#pragma once

namespace orvane {

// Before the first model is loaded, and not sooner: the kernels for every kind of processor are opened to choose among
// them. Later calls do nothing. Any thread.
void loadBackends();

} // namespace orvane
