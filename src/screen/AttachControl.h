// Buttons that attach a file to a message: a paperclip, "Add files", "Send photo"; and whether one is attached.
//
//     const auto* button = AttachControl::find(*look, scope->part<ScreenTask>(), AttachControl::Wanted::file);
#pragma once

#include "screen/ComposeReader.h"

namespace orvane::AttachControl {

bool is(const ScreenSnapshot::Element& element);
// One for pictures alone.
bool isForPhotos(const ScreenSnapshot::Element& element);

// The message that is being written, where the window leaves no doubt.
std::optional<ComposeReader::ComposeArea> currentCompose(const ScreenSnapshot& look, const ScreenTask& task);
// The one that belongs to that message. Some apps have another one for pictures.
enum class Wanted { file, picture };
const ScreenSnapshot::Element* find(const ScreenSnapshot& look, const ScreenTask& task, Wanted wanted);

bool isPicture(const QString& fileName);
// Apps show a picture without its name.
bool showsNewPicture(const ScreenSnapshot& look, const ScreenSnapshot& before);

} // namespace orvane::AttachControl
