// Finds where messages are written: the fields of an e-mail, a chat or a comment, with the control that sends them.
#pragma once

#include "screen/ScreenSnapshot.h"

namespace orvane::ComposeReader {

struct ComposeArea {
    // Numbers of its fields, in reading order.
    std::vector<int> fields;
    // What sends or posts it, and what starts a call; at least one is there.
    std::optional<int> send;
    std::optional<int> call;
    bool operator==(const ComposeArea&) const = default;
};

// A field in which people write, as opposed to search, sign in or give an address.
bool isWritingField(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);
// The one to which a writing field belongs: what stands around it and can send. Never beyond its web page.
std::optional<ComposeArea> area(int field, const ScreenSnapshot& look);
// All of a window, each once.
std::vector<ComposeArea> areas(const ScreenSnapshot& look);

} // namespace orvane::ComposeReader
