// Every state of the island, and of the chat that opens from it.
#pragma once

#include "ui/chat/ChatModel.h"

namespace orvane {

struct IslandScene {
    const char* name;
    std::function<void(IslandModel&, bool vietnamese)> set;
    // The time that passes before the picture is taken.
    Duration after{0};
};
std::vector<IslandScene> islandScenes();

struct ChatScene {
    const char* name;
    std::function<void(IslandModel&, ChatModel&, bool vietnamese)> set;
};
std::vector<ChatScene> chatScenes();

} // namespace orvane
